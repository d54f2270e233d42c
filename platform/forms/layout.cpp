/*
 * Builds a page of controls from a tree of LayoutItems. The functions at the end create the
 * widgets and wrap them in items, the LayoutItem methods adjust them, and layOut() has Layouter
 * turn the tree into Qt layouts while it hands controls and buttons to the page's Fields. Widgets
 * are created without a parent and get one when their layout is set on a page or frame. Copies of
 * an item share the same widget, so each item belongs in one place of one tree.
 */
#include "layout.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QShortcut>
#include <QTabWidget>

namespace {
class Notes : public QPlainTextEdit {
public:
    // Tab leaves the field, as it does in the others, instead of typing a tab.
    Notes() { setTabChangesFocus(true); }
    QSize minimumSizeHint() const override { return {fontMetrics().horizontalAdvance('0') * 20, lines(3)}; }
    QSize sizeHint() const override { return {fontMetrics().horizontalAdvance('0') * 30, lines(4)}; }

protected:
    void keyPressEvent(QKeyEvent *event) override {
        // An ignored key event goes on to the parent widget; the editor would otherwise take the
        // key for itself.
        if (isMenuShortcut(*event)) return event->ignore();
        QPlainTextEdit::keyPressEvent(event);
    }

private:
    int lines(int count) const { return fontMetrics().lineSpacing() * count + 12; }
};

LayoutItem named(const QString &name, QWidget *widget, const QString &label = {}) {
    widget->setObjectName(name);
    LayoutItem item(widget);
    return label.isEmpty() ? item : item.labelled(label);
}

void addEntries(QComboBox *list, const std::vector<ListEntry> &entries) {
    for (const ListEntry &entry : entries) list->addItem(entry.text, entry.data);
    // Qt selects the first entry that is added to an empty list. This takes the choice back, so
    // that the list starts without one.
    list->setCurrentIndex(-1);
}

// Whether an item can use spare room in a direction. Rows, columns and group boxes grow if
// something inside them does; other widgets go by their size policy.
bool grows(const LayoutItem &item, Qt::Orientation orientation) {
    const auto inner = [&] {
        return std::any_of(item.items.begin(), item.items.end(),
                           [&](const LayoutItem &i) { return grows(i, orientation); });
    };
    if (!item.control.widget || qobject_cast<QGroupBox *>(item.control.widget)) return inner();
    const QWidget &widget = *item.control.widget;
    // A width fixed by width() counts more than the policy, which still says that a text field
    // expands.
    if (orientation == Qt::Horizontal && widget.minimumWidth() == widget.maximumWidth()) return false;
    const QSizePolicy policy = widget.sizePolicy();
    return (orientation == Qt::Vertical ? policy.verticalPolicy() : policy.horizontalPolicy()) &
           QSizePolicy::ExpandFlag;
}

constexpr int gap = 12;  // between what stands apart, on top of the style's own spacing

/// Turns items into layouts and hands their controls to the fields of the page.
class Layouter {
public:
    explicit Layouter(Fields &fields) : m_fields(fields) {}

    // Gives a new layout that the caller must install. An item that is neither a row nor a column
    // is treated as a column with one entry. placed is a label that the caller has put into its
    // grid already.
    QLayout *arrange(const LayoutItem &item, const QLabel *placed = nullptr) {
        if (item.kind == LayoutItem::Row || item.kind == LayoutItem::Buttons) return row(item, placed);
        return column(item.kind == LayoutItem::Column ? item.items : LayoutItems{item});
    }

private:
    QWidget *widget(const LayoutItem &item) {
        QWidget *widget = item.control.widget;
        // holdsClicks() withholds just this mark; a button's own press still reaches Fields with
        // item.free.
        if (item.free && item.clicksAreFree) widget->setProperty("skipsChecks", true);
        // The order of the cases matters: a tab widget has items too, but they are its pages and
        // not its content. Frames and tab widgets with items aren't handed to Fields, just what
        // stands in them.
        if (item.kind == LayoutItem::Button)
            m_fields.add(qobject_cast<QAbstractButton *>(widget), item.pressed, item.free);
        else if (auto *tabs = qobject_cast<QTabWidget *>(widget))
            for (const LayoutItem &page : item.items) tabs->addTab(pageOf(page), page.title);
        else if (!item.items.empty())
            widget->setLayout(column(item.items));
        else
            m_fields.add(item.control);
        return widget;
    }

    QWidget *pageOf(const LayoutItem &item) {
        // The widget becomes the page itself, without a layout around it, and isn't handed to
        // m_fields.
        if (item.kind == LayoutItem::Control && item.items.empty())
            return item.control.widget;  // lays out itself
        auto *page = new QWidget;
        page->setLayout(arrange(item));
        return page;
    }

    // Labels stand in grid column 0 and fields in column 1, which takes the spare width. Given a
    // labelled text field, a check box and a group, the first two align in column 1 and the group
    // spans both. Without any label, everything starts at column 0.
    QLayout *column(const LayoutItems &items) {
        auto *grid = new QGridLayout;
        grid->setColumnStretch(1, 1);
        const bool isLabelled =
            std::any_of(items.begin(), items.end(), [](const LayoutItem &item) { return firstLabel(item); });
        int line = 0;
        for (const LayoutItem &item : items) {
            const bool isTall = grows(item, Qt::Vertical);
            QLabel *label = firstLabel(item);
            // Beside a tall field such as notes the label stays at its first line instead of the
            // middle.
            if (label) grid->addWidget(label, line, 0, isTall ? Qt::AlignTop : Qt::AlignVCenter);

            const bool isField = label || (isLabelled && isInline(item));
            const int from = isField ? 1 : 0, span = isField ? 1 : 2;
            if (!item.control.widget) {
                // The label of the row's first field is in the grid by now, so it is passed along
                // to keep row() from placing it again.
                QLayout *inner = arrange(item, label);
                if (line > 0 && isOfButtons(item)) inner->setContentsMargins(0, gap / 2, 0, 0);
                grid->addLayout(inner, line, from, 1, span);
            } else
                grid->addWidget(widget(item), line, from, 1, span,
                                isField && !grows(item, Qt::Horizontal) ? Qt::AlignLeft : Qt::Alignment());
            grid->setRowStretch(line++, isTall);
        }
        // If no item takes the spare height, an empty line below them does, so that they stay
        // together at the top.
        if (!std::any_of(items.begin(), items.end(),
                         [](const LayoutItem &item) { return grows(item, Qt::Vertical); }))
            grid->setRowStretch(line, 1);
        return grid;
    }

    /// The first label may stand in a column already, in line with those above and below it.
    QLayout *row(const LayoutItem &item, const QLabel *placed) {
        auto *box = new QHBoxLayout;
        // Buttons are pushed to the right by a stretch in front. Other rows get theirs at the end,
        // unless something in them can fill the width.
        if (item.kind == LayoutItem::Buttons) box->addStretch();
        bool isWide = item.kind == LayoutItem::Buttons;
        for (const LayoutItem &part : item.items) {
            // A frame here is a nested layout or a widget with content of its own. It gets a gap
            // before it, except at the start of the row.
            const bool isFrame = !part.control.widget || !part.items.empty();
            if (isFrame && &part != &item.items.front()) box->addSpacing(gap);
            isWide |= isFrame || grows(part, Qt::Horizontal);
            if (part.control.label && part.control.label != placed) box->addWidget(part.control.label);
            if (part.control.widget)
                box->addWidget(widget(part));
            else
                box->addLayout(arrange(part));
        }
        if (!isWide) box->addStretch();
        return box;
    }

    static bool isOfButtons(const LayoutItem &item) {
        return !item.items.empty() && item.items.front().kind == LayoutItem::Button;
    }

    // For a row this is the label of its first part, so that the row lines up with single fields
    // above and below it.
    static QLabel *firstLabel(const LayoutItem &item) {
        return item.kind == LayoutItem::Row && !item.items.empty() ? item.items.front().control.label
                                                                   : item.control.label;
    }

    /// Stands among fields, such as a check box, and not across the whole column.
    static bool isInline(const LayoutItem &item) {
        // A row is judged by its first part: a row that begins with a button stands among the
        // fields, while buttons() and groups span the column.
        const LayoutItem &first =
            item.kind == LayoutItem::Row && !item.items.empty() ? item.items.front() : item;
        return first.control.widget && first.items.empty() && !grows(first, Qt::Vertical);
    }

    Fields &m_fields;
};

/// Gives each frame's radio buttons a group: without one, Qt makes those of inner frames exclusive with them.
void groupRadioButtons(const QWidget &page) {
    QHash<QWidget *, QButtonGroup *> groups;
    for (QRadioButton *option : page.findChildren<QRadioButton *>()) {
        if (option->group()) continue;
        // Grouped by the direct parent widget, which nested rows and columns don't change. Two
        // independent choices therefore need a group() each. The hash gives null for a parent that
        // is new to it.
        QButtonGroup *&group = groups[option->parentWidget()];
        if (!group) group = new QButtonGroup(option->parentWidget());
        group->addButton(option);
    }
}
}  // namespace

Fields *layOut(QWidget *page, const LayoutItem &content) {
    auto *fields = new Fields(page);
    // Setting the layout gives the widgets their parents, which groupRadioButtons() needs to find
    // and sort them. Qt doesn't replace a layout that a page already has, so this works once per
    // page.
    page->setLayout(Layouter(*fields).arrange(content));
    groupRadioButtons(*page);
    return fields;
}

LayoutItem::LayoutItem(QWidget *widget) {
    control.widget = widget;
}

LayoutItem::LayoutItem(Kind kind, const LayoutItems &items, QWidget *frame) : kind(kind), items(items) {
    control.widget = frame;
}

LayoutItem &LayoutItem::labelled(const QString &text) {
    control.label = new QLabel(text);
    // A mnemonic in the label's text then leads to the control.
    control.label->setBuddy(control.widget);
    return *this;
}

LayoutItem &LayoutItem::width(int characters) {
    const QFontMetrics font = control.widget->fontMetrics();
    // The font's height is added as room for the frame: 30 characters with digits 7 pixels wide
    // and a height of 16 give 226 pixels.
    control.widget->setFixedWidth(font.horizontalAdvance('0') * characters + font.height());
    return *this;
}

LayoutItem &LayoutItem::tip(const QString &text) {
    control.widget->setToolTip(text);
    return *this;
}

LayoutItem &LayoutItem::disabled() {
    // The label is a widget of its own beside the control and doesn't follow it by itself. It must
    // exist by now, so labelled() comes before this.
    control.widget->setEnabled(false);
    if (control.label) control.label->setEnabled(false);
    return *this;
}

LayoutItem &LayoutItem::hidden() {
    // A widget hidden explicitly stays so when its page is shown, and the layout keeps no room for
    // it.
    control.widget->hide();
    if (control.label) control.label->hide();
    return *this;
}

LayoutItem &LayoutItem::bind(const QString &column) {
    // Just noted here, like keepEmpty() and check(). Fields receives the control during layOut(),
    // so a later change of the item has no effect there.
    control.column = column;
    return *this;
}

LayoutItem &LayoutItem::keepEmpty() {
    control.keepsEmpty = true;
    return *this;
}

LayoutItem &LayoutItem::check(std::function<bool()> mayLeave) {
    control.mayLeave = std::move(mayLeave);
    return *this;
}

LayoutItem &LayoutItem::keys(const QString &characterClass) {
    textFieldOf(control.widget)->setKeys(characterClass);
    return *this;
}

LayoutItem &LayoutItem::wholeNumber() {
    textFieldOf(control.widget)->setNumber(TextField::Whole);
    return *this;
}

LayoutItem &LayoutItem::decimalNumber() {
    textFieldOf(control.widget)->setNumber(TextField::Decimal);
    return *this;
}

LayoutItem &LayoutItem::secret() {
    textFieldOf(control.widget)->setSecret();
    return *this;
}

LayoutItem &LayoutItem::readOnly() {
    // Set by name, so that it works for the different editors that have this Qt property without a
    // common base class for it.
    control.widget->setProperty("readOnly", true);
    return *this;
}

LayoutItem &LayoutItem::optional() {
    // For items from dateField() only, as the cast gives null for other widgets.
    qobject_cast<DateField *>(control.widget)->setOptional();
    return *this;
}

LayoutItem &LayoutItem::skipsChecks() {
    free = true;
    return *this;
}

LayoutItem &LayoutItem::holdsClicks() {
    clicksAreFree = false;
    return *this;
}

LayoutItem textField(const QString &name, const QString &label, int limit) {
    return named(name, new TextField(limit), label);
}

LayoutItem passwordField(const QString &name, const QString &label, int limit) {
    auto *field = new TextField(limit);
    field->setEchoMode(QLineEdit::Password);
    return named(name, field, label);
}

LayoutItem notesField(const QString &name, const QString &label) {
    return named(name, new Notes, label);
}

LayoutItem numberField(const QString &name, const QString &label, int lowest, int highest) {
    return named(name, new NumberField(lowest, highest), label);
}

LayoutItem dateField(const QString &name, const QString &label, DateField::Kind kind) {
    return named(name, new DateField(kind), label);
}

LayoutItem dropDown(const QString &name, const QString &label, const std::vector<ListEntry> &entries) {
    auto *list = new DropDown;
    addEntries(list, entries);
    return named(name, list, label);
}

LayoutItem comboBox(const QString &name, const QString &label, int limit,
                    const std::vector<ListEntry> &entries) {
    auto *list = new DropDown;
    list->setTyping(new TextField(limit));
    addEntries(list, entries);
    return named(name, list, label);
}

LayoutItem checkBox(const QString &name, const QString &text) {
    return named(name, new QCheckBox(text));
}

LayoutItem radioButton(const QString &name, const QString &text) {
    return named(name, new QRadioButton(text));
}

LayoutItem plainText(const QString &name, const QString &text) {
    return named(name, new QLabel(text));
}

LayoutItem button(const QString &name, const QString &text, std::function<void()> pressed) {
    auto *button = new QPushButton(text);
    // In a dialog Qt lets Enter press a push button that is an automatic default. Without this, it
    // could be another one than that of okButton().
    button->setAutoDefault(false);
    button->setMinimumWidth(button->fontMetrics().horizontalAdvance('0') * 11);
    LayoutItem item = named(name, button);
    item.kind = LayoutItem::Button;
    // Not connected here: Layouter gives the function to Fields, together with whether the button
    // skips the checks.
    item.pressed = std::move(pressed);
    return item;
}

LayoutItem okButton(const QString &name, const QString &text, std::function<void()> pressed) {
    LayoutItem item = button(name, text, std::move(pressed));
    qobject_cast<QPushButton *>(item.control.widget)->setDefault(true);
    return item;
}

LayoutItem cancelButton(const QString &name, const QString &text, std::function<void()> pressed) {
    LayoutItem item = button(name, text, std::move(pressed)).skipsChecks();
    auto *widget = qobject_cast<QPushButton *>(item.control.widget);
    // The window is looked up at the click, since the button stands in none yet. The function is
    // set before the item reaches Fields, which takes it from there.
    if (!item.pressed) item.pressed = [widget] { widget->window()->close(); };
    // Form leaves Esc to this shortcut. Two such buttons in one window would make the key
    // ambiguous, and Qt then activates neither.
    QObject::connect(new QShortcut(Qt::Key_Escape, widget), &QShortcut::activated, widget, [widget] {
        widget->setFocus();  // skips the check of the field that is left
        widget->click();
    });
    return item;
}

LayoutItem column(const LayoutItems &items) {
    return LayoutItem(LayoutItem::Column, items);
}

LayoutItem row(const LayoutItems &items) {
    return LayoutItem(LayoutItem::Row, items);
}

LayoutItem buttons(const LayoutItems &items) {
    return LayoutItem(LayoutItem::Buttons, items);
}

LayoutItem group(const QString &name, const QString &title, const LayoutItems &items) {
    auto *frame = new QGroupBox(title);
    frame->setObjectName(name);
    // The frame carries the items along, and Layouter sets them into it as a column. A frame can
    // thus stand wherever a single control can.
    return LayoutItem(LayoutItem::Control, items, frame);
}

LayoutItem tabs(const QString &name, const std::vector<std::pair<QString, LayoutItem>> &pages) {
    LayoutItems items;
    for (const auto &[title, content] : pages) {
        items.push_back(content);
        // The title is written to the copy in the list, and Layouter reads it when it adds the
        // page.
        items.back().title = title;
    }
    auto *widget = new QTabWidget;
    widget->setObjectName(name);
    return LayoutItem(LayoutItem::Control, items, widget);
}
