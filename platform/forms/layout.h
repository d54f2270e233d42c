#pragma once

#include "controls.h"
#include "fields.h"

class LayoutItem;
using LayoutItems = std::vector<LayoutItem>;

struct ListEntry {  // of a list
    QString text;
    QVariant data = {};
};

/// What stands on a page, written down as it stands there:
///
///     Fields *layOutAddress(QWidget *page, std::function<void()> save) {
///         return layOut(page, column({
///             textField("txtName", text(Text::SiteName), 100).bind("Name"),
///             row({textField("txtCity", text(Text::SiteCity), 50).bind("City"),
///                  textField("txtState", text(Text::SiteState), 20).bind("State")}),
///             buttons({okButton("cmdOK", text(Text::OK), save),
///                      cancelButton("cmdCancel", text(Text::Cancel))}),
///         }));
///     }
///
/// Every control has its name as its object name, and a label whose access key leads to it.
Fields *layOut(QWidget *page, const LayoutItem &content);

LayoutItem textField(const QString &name, const QString &label, int limit = 0);
LayoutItem passwordField(const QString &name, const QString &label, int limit = 0);
LayoutItem notesField(const QString &name, const QString &label);
LayoutItem numberField(const QString &name, const QString &label, int lowest, int highest);
LayoutItem dateField(const QString &name, const QString &label, DateField::Kind kind = DateField::Date);
LayoutItem dropDown(const QString &name, const QString &label, const std::vector<ListEntry> &entries = {});
LayoutItem comboBox(const QString &name, const QString &label, int limit = 0,
                    const std::vector<ListEntry> &entries = {});
LayoutItem checkBox(const QString &name, const QString &text);
LayoutItem radioButton(const QString &name, const QString &text);  // one of those in the same group
LayoutItem plainText(const QString &name, const QString &text);

LayoutItem button(const QString &name, const QString &text, std::function<void()> pressed);
LayoutItem okButton(const QString &name, const QString &text, std::function<void()> pressed);  // also Enter
LayoutItem cancelButton(const QString &name, const QString &text,
                        std::function<void()> pressed = {});  // also Esc

LayoutItem column(const LayoutItems &items);  // one below the other, with their labels in line
LayoutItem row(const LayoutItems &items);
LayoutItem buttons(const LayoutItems &items);  // along the right edge
LayoutItem group(const QString &name, const QString &title, const LayoutItems &items);  // a column in a frame
LayoutItem tabs(const QString &name, const std::vector<std::pair<QString, LayoutItem>> &pages);

class LayoutItem {
public:
    LayoutItem(QWidget *widget);  // any other control

    template <class T>
    LayoutItem &to(T *&pointer);  // keeps the control in a member
    LayoutItem &labelled(const QString &text);
    LayoutItem &width(int characters);
    LayoutItem &tip(const QString &text);
    LayoutItem &disabled();
    LayoutItem &hidden();

    LayoutItem &bind(const QString &column);            // shows this field of a row and stores it
    LayoutItem &keepEmpty();                            // stores an empty text as such, not as Null
    LayoutItem &check(std::function<bool()> mayLeave);  // False holds the operator in the control

    LayoutItem &keys(const QString &characterClass);  // takes only these characters when they are typed
    LayoutItem &wholeNumber();                        // refuses any other entry, typed or pasted
    LayoutItem &decimalNumber();
    LayoutItem &secret();  // masked, except while the operator is in it
    LayoutItem &readOnly();
    LayoutItem &optional();     // a date that can be Null
    LayoutItem &skipsChecks();  // a button or box that works whatever a field's check says
    LayoutItem &holdsClicks();  // only Esc skips them then, and no click

    // What layOut() works with.
    enum Kind { Control, Button, Column, Row, Buttons };
    LayoutItem(Kind kind, const LayoutItems &items, QWidget *frame = nullptr);
    Kind kind = Control;
    Fields::Control control;
    LayoutItems items;  // inside of it
    QString title;      // as a page of tabs
    std::function<void()> pressed;
    bool free = false;  // of checks
    bool clicksAreFree = true;
};

template <class T>
LayoutItem &LayoutItem::to(T *&pointer) {
    pointer = qobject_cast<T *>(control.widget);
    Q_ASSERT(pointer);
    return *this;
}
