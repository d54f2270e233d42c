#pragma once

#include "platform/database/database.h"

/// Old transactions, deliveries and tank readings move from a main database into its archive, beside it.

QString archivePath(const QString &mainDatabase);
QDate lastArchiveDate(const Database &main);  // the last day that has moved; none before the first time
void setLastArchiveDate(const Database &main, QDate day);
