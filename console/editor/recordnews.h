#pragma once

#include <QObject>

namespace console {

/// What the tabs of the record editor, and others, tell them all about records that they have changed.
class RecordNews : public QObject {
    Q_OBJECT
signals:
    void siteAdded(const QString &id, const QString &name);
    void siteChanged();
    void siteDeleted(const QString &id);
    void accountsChanged();  // there are others, or they hold other values
    void cardsChanged();     // likewise
    void transactionsChanged();
    void accountRenumbered(const QString &before, const QString &now);
    void codeTablesChanged();
    void controllersChanged();  // the sites have others now; SystemSettingsFlags tells which
    void fuelProvidersChanged();
};

}  // namespace console
