#pragma once

#include <QObject>

namespace console {

/// Tells all tabs of the record editor about records that one of them, or another window, has changed.
class RecordNews : public QObject {
    Q_OBJECT
signals:
    void accountsChanged();  // some were added, removed or changed
    void cardsChanged();     // likewise
    void transactionsChanged();
    void accountRenumbered(const QString &before, const QString &now);
    void codeTablesChanged();
    void fuelProvidersChanged();
};

}  // namespace console
