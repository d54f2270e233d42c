#pragma once

#include "console/editor/tabcontext.h"
#include "platform/forms/layout.h"

#include <optional>

namespace console {

/// Single, driver and vehicle, with their letters as data.
std::vector<ListEntry> cardTypes();

/// Chooses a code in a list. One that the list doesn't offer gets an entry for as long as it is the stored
/// one, so that it is seen and stays as it is.
void showCode(DropDown &list, const Value &code);

/// The lists of a card's codes, each with the button that opens its table. They follow the tables.
class CodeLists : public QObject {
public:
    enum Code { Status, Products, Quantity, Reasonability };

    CodeLists(const TabContext &context, QWidget *page);

    LayoutItem line(Code code, const QString &label);  // bound to the field that a card has for it
    DropDown *list(Code code) const { return m_lists[code]; }
    void show(const Recordset &row);  // call it after Fields::show()
    void setEnabled(bool enabled);
    void LoadListBoxes();

private:
    const TabContext m_context;
    QWidget *m_page;
    DropDown *m_lists[4] = {};
    std::vector<QWidget *> m_buttons;
};

/// Chooses all accounts, the maintenance cards or one account. There may be many: it reads them when the
/// operator opens it or presses a key in it.
class AccountList : public DropDown {
    Q_OBJECT
public:
    explicit AccountList(const Database &db);

    std::optional<QString> account() const;  // as a CardFilter has it
    /// Shows an account as it is stored now; all accounts where it is gone.
    void setAccount(const std::optional<QString> &account);

protected:
    void fill() override;

private:
    void list(const std::optional<QString> &account, bool wholly);

    Database m_db;
    bool m_isWhole = false;
};

}  // namespace console
