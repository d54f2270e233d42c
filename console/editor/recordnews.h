#pragma once

#include <QObject>

namespace console {

/// What the tabs of the record editor, and others, tell them all about records that they have changed.
class RecordNews : public QObject {
    Q_OBJECT
signals:
    void accountsChanged();  // there are others, or they hold other values
    void cardsChanged();     // likewise
    void transactionsChanged();
    void accountRenumbered(const QString &before, const QString &now);
    void codeTablesChanged();
    void fuelProvidersChanged();
};

}  // namespace console
