#pragma once

#include "schema.h"

/// A relation stands in the database as four triggers, "Relation.insert" and so on, which keep it for
/// whoever writes. Unlike SQLite's foreign keys they come and go without touching the tables, leave a
/// table's rows alone while the table is rebuilt, and say which table refuses a change.

/// Takes the triggers of a table's relations away, so that the table or its fields can be renamed.
std::vector<RelationDef> releaseRelations(Database &db, const QString &table);
void keepRelation(Database &db, const RelationDef &relation);
