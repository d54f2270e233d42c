#pragma once

#include "schema.h"

/// The text form of database definitions, in which the shipped databases are written:
///
///     # a comment
///     table Account
///         AcctNum   Text 20 required
///         Name      Text 50 nonempty default "new account"
///         Deleted   YesNo description "Kept for restoring"
///         primary PrimaryKey AcctNum
///         unique ByName Name, AcctNum
///         index ByState Deleted
///     table AccountDeleted
///         like Account
///     rows Account AcctNum | Name
///         0001 | City of Mill Valley
///     relation AccountCard Account AcctNum -> Card AcctNum cascade
///     query Accounts
///         SELECT * FROM Account WHERE Deleted = FALSE
///     property DBVersion Integer 0
///
/// Field types are those of FieldType; "like" takes over the fields of another table. In rows an empty
/// cell is Null and "" an empty text. A relation cascades deletions and key changes, or only one kind
/// with "cascade delete" or "cascade update". A name or text with spaces or signs stands in double
/// quotes; inside them two make one.

/// Makes everything that the definition names, or nothing. An Error's text begins with "line 12: ".
void build(const Database &db, const QString &definition);

/// What follows "relation" in a definition.
QString toText(const RelationDef &relation);
RelationDef relationFromText(const QString &text);
