#pragma once

#include "platform/database/database.h"

#include <optional>

class QComboBox;
class QWidget;

namespace console {

/// What the tabs of the record editor do alike: lists that offer the records and codes of other tables,
/// captions that the operator has chosen, and the question whether a number is taken.
class TWUtility {
public:
    explicit TWUtility(const Database &db) : m_db(db) {}

    /// The records of one tab that a list on another one offers. Its entries' data are the records' keys.
    enum class Offer { Sites, DriverCards, VehicleCards, Accounts };  // single cards count as drivers'
    void LoadMyListBox(QComboBox &list, Offer offer) const;           // what was chosen stays chosen
    static void AddItemToListBox(QComboBox &list, Offer offer, const QString &key, const QString &name = {});
    static void RemoveItemFromListBox(QComboBox &list, const QString &key);

    /// The descriptions of a code table, with their codes as data; the given code gets chosen.
    void LoadListBoxes(QComboBox &list, const QString &code, const QString &table) const;
    /// The card types, with their letters as data; "A" are all of them.
    static void LoadCardTypeListBox(QComboBox &list, bool omitAll, int index);

    /// The button that shows what was answered at a pump is of use for a transaction with answers.
    static void SetTransCmdButtons(const Recordset &transactions, QWidget &userPrompts);

    struct Query {
        QString sql;
        std::vector<Value> args = {};
    };
    enum class Cards { All, WithoutAccount, OfAccount };
    static Query GetCardTabSQL(Cards cards, const QString &cardType, const QString &account = {});

    bool DoesItExistInCardTable(const QString &number) const;
    bool CheckNetWorkNumber(const QString &number) const;  // of an R410 site
    struct AccountInUse {
        QString message;
        int deletionType = 0;
    };
    std::optional<AccountInUse> IsItExisted(const QString &number, bool isSystemNumber) const;

    /// What the card record of a new account begins with, by its fields.
    std::vector<std::pair<QString, Value>> AcctLoadDefaultInfo() const;

    /// Puts the operator's own words into the labels of the editor and the caption of the main window.
    void UpdateSomeCaptions(const QWidget &editor, QWidget &mainWindow) const;

private:
    Database m_db;
};

}  // namespace console
