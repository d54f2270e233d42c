/*
 * Filters what enters a line of text, and reads, writes and watches form controls of several
 * kinds. Typed keys and input method commits run through withPoint() and accepted(); pasted text
 * skips the key filter and is cut by fitting() alone, so a rule set on the field judges the
 * finished text in complaint(). The focus and mouse handlers share two flags that decide when the
 * whole text gets selected. The free functions at the end try the special control types first and
 * fall back on Qt's user property, so the order of their casts matters.
 */
#include "controls.h"

#include "texts/shared/entries.h"

#include <QAbstractButton>
#include <QApplication>
#include <QLocale>
#include <QMetaProperty>
#include <QPlainTextEdit>
#include <QRegularExpression>

TextField::TextField(int limit, QWidget *parent) : QLineEdit(parent), m_limit(limit) {
    // Dropped text would go in without passing through paste() or accepted().
    setAcceptDrops(false);
    setLimit(limit);
    // The text that it holds already moves the cursor too, but gives no textChanged().
    connect(this, &QLineEdit::cursorPositionChanged, this, [this] {
        // setText() leaves the cursor at the end, which would show the tail of a long text. The
        // call emits this signal once more, but then the position stays 0 and it ends there.
        if (!hasFocus() && !isModified() && !hasSelectedText()) setCursorPosition(0);
    });
}

void TextField::setLimit(int characters) {
    // Kept here and not as QLineEdit's maxLength, which would also cut what the program sets.
    m_limit = characters;
    const bool isShort = characters > 0 && characters <= 12;
    setSizePolicy(isShort ? QSizePolicy::Fixed : QSizePolicy::Expanding, QSizePolicy::Fixed);
    updateGeometry();
}

void TextField::setKeys(const QString &characterClass) {
    const QRegularExpression characters(characterClass);
    setKeys([characters](QChar c) { return characters.match(c).hasMatch(); });
}

void TextField::setKeys(std::function<bool(QChar)> accepts) {
    // An empty function lifts the restriction, because accepted() asks it only where one is set.
    m_accepts = std::move(accepts);
}

void TextField::setSecret() {
    m_secret = true;
    setEchoMode(Password);
}

// Takes the place of any keys and rule set before.
void TextField::setNumber(Number kind) {
    m_isNumber = true;
    // Signs and separators go in and are refused later: dropping them would leave another number.
    setKeys([this](QChar c) {
        // A minus is let in at the very beginning, or where it replaces a selection that starts
        // there.
        const bool isSign = c == '-' && (cursorPosition() == 0 || selectionStart() == 0);
        return (c >= '0' && c <= '9') || c == '.' || c == ',' || isSign;
    });
    setRule([this, kind](const QString &name) {
        // The decimal form takes "", "12", "12." and ".5" but not a lone point. With a point as
        // the locale's separator, "1,234" keeps its comma and is refused instead of being read as
        // another number.
        static const QRegularExpression whole(R"(^\d*$)"), decimal(R"(^(\d*|\d+\.\d*|\.\d+)$)");
        // fitting() doesn't shorten numbers, so their limit is enforced here.
        if (m_limit > 0 && text().size() > m_limit)
            return ::text(shared::Text::TakesShorterNumber).arg(name).arg(m_limit);
        if (text().trimmed().contains(kind == Whole ? whole : decimal)) return QString();
        return ::text(kind == Whole ? shared::Text::TakesWholeNumber : shared::Text::TakesNumber).arg(name);
    });
}

void TextField::setRule(Rule rule) {
    m_rule = std::move(rule);
}

QString TextField::complaint(const QString &name) const {
    // setText() resets the modified flag, which keeps the program's own text out of the rule's
    // reach.
    return m_rule && isModified() ? m_rule(name) : QString();
}

QSize TextField::sizeHint() const {
    return sizeFor(m_limit > 0 ? std::clamp(m_limit, 3, 28) : 20);
}

QSize TextField::minimumSizeHint() const {
    // Up to a limit of 12 this equals sizeHint(), in step with the fixed width that setLimit()
    // gives such fields.
    return sizeFor(m_limit > 0 ? std::clamp(m_limit, 3, 12) : 12);
}

// Exchanges the base's 17 "x" for the wanted number of digits and so keeps its frame and margins.
// With digits 8 and an "x" 7 pixels wide, 10 characters change the width by 80 - 119 = -39.
QSize TextField::sizeFor(int characters) const {
    QSize size = QLineEdit::sizeHint();  // for 17 times "x"
    size.rwidth() +=
        fontMetrics().horizontalAdvance('0') * characters - fontMetrics().horizontalAdvance('x') * 17;
    return size;
}

/// What of the typed keys may go in at the cursor.
QString TextField::accepted(const QString &entry) const {
    // Half of a surrogate pair isn't printable by itself, so it is let through explicitly;
    // otherwise characters such as emoji could not be typed.
    QString text;
    for (const QChar c : entry)
        if ((c.isPrint() || c.isSurrogate()) && (!m_accepts || m_accepts(c))) text += c;
    return fitting(text);
}

QString TextField::withPoint(QString entry, bool fromKeypad) const {
    if (!m_isNumber) return entry;
    // A keypad may type a comma where the locale's separator is a point, so its comma is taken as
    // the point in any locale.
    if (fromKeypad) entry.replace(',', '.');
    return entry.trimmed().replace(QLocale().decimalPoint(), ".");
}

QString TextField::fitting(const QString &entry) const {
    if (m_isNumber) return entry;  // cut off it would be another number; its rule refuses it
    // The selection is about to be replaced and counts as room: with a limit of 10 and 3 of 8
    // characters selected, 10 - (8 - 3) = 5 may go in. Room is negative where the program has set
    // a longer text.
    const qsizetype room = m_limit - (text().size() - selectedText().size());
    return m_limit > 0 ? entry.left(std::max<qsizetype>(room, 0)) : entry;
}

void TextField::paste() {
    paste(QClipboard::Clipboard);
}

void TextField::paste(QClipboard::Mode mode) {
    if (isReadOnly()) return;
    static const QRegularExpression invisible("\\p{Cf}"), breaks("\\p{Cc}+"), space("\\p{Z}");
    QString line = QApplication::clipboard()->text(mode).remove(invisible);
    // Runs of line breaks, tabs and other control characters become one blank and vanish at the
    // ends: "12\r\n34" gives "12 34".
    line = withPoint(line.split(breaks, Qt::SkipEmptyParts).join(' ').replace(space, " "));
    // True also in an empty field. Where the paste makes up the whole text, blanks at its ends
    // mean nothing; in the middle of a text they may separate words.
    if (selectedText() == text()) line = line.trimmed();
    const QString text = fitting(line);
    if (text.size() < line.size()) QApplication::beep();
    // Inserting an empty text would still delete the selection.
    if (!text.isEmpty()) insert(text);
}

void TextField::keyPressEvent(QKeyEvent *event) {
    // The base would call its own paste(), which isn't virtual.
    if (event->matches(QKeySequence::Paste)) return paste();
    if (isMenuShortcut(*event)) return event->ignore();

    const QString typed = event->text();
    // Windows reports AltGr as Ctrl and Alt together, and AltGr types characters.
    const bool isCommand =
        event->modifiers().testFlag(Qt::ControlModifier) && !event->modifiers().testFlag(Qt::AltModifier);
    // Backspace, Enter and the arrows have no printable text and keep the base's handling.
    if (isReadOnly() || isCommand || typed.isEmpty() || !typed.front().isPrint())
        return QLineEdit::keyPressEvent(event);

    const QString text = accepted(withPoint(typed, event->modifiers().testFlag(Qt::KeypadModifier)));
    // The base handles an unchanged key itself. A changed one, such as a comma that became a
    // point, is inserted in its place, and a key of which nothing is left beeps.
    if (text == typed)
        QLineEdit::keyPressEvent(event);
    else if (!text.isEmpty())
        insert(text);
    else
        QApplication::beep();
}

void TextField::inputMethodEvent(QInputMethodEvent *event) {
    QInputMethodEvent checked(event->preeditString(), event->attributes());
    // Only the committed text is filtered. What is still being composed is shown as it is and
    // passes through here when it is committed.
    checked.setCommitString(accepted(withPoint(event->commitString())), event->replacementStart(),
                            event->replacementLength());
    QLineEdit::inputMethodEvent(&checked);
}

void TextField::childEvent(QChildEvent *event) {
    QLineEdit::childEvent(event);
    // Qt 6.8 connects the menu's Paste, also that of a spin box, to the base's paste().
    auto *paste = event->polished() ? event->child()->findChild<QAction *>("edit-paste") : nullptr;
    if (!paste) return;
    // Must come before the new connection, which has the same receiver and would be cut as well.
    paste->disconnect(this);
    connect(paste, &QAction::triggered, this, [this] { this->paste(); });
}

void TextField::focusInEvent(QFocusEvent *event) {
    if (m_secret) setEchoMode(Normal);
    QLineEdit::focusInEvent(event);
    // Selecting now would be undone by the mouse press that follows, so mouseReleaseEvent() does
    // it.
    m_clickedInto = event->reason() == Qt::MouseFocusReason;
    // Tab and access keys select by themselves. A focus that is set behind a message box comes with the
    // window.
    const bool wasSetMeanwhile = event->reason() == Qt::ActiveWindowFocusReason && !m_leftWithWindow;
    if (event->reason() == Qt::OtherFocusReason || wasSetMeanwhile) selectAll();
}

void TextField::focusOutEvent(QFocusEvent *event) {
    QLineEdit::focusOutEvent(event);
    m_leftWithWindow =
        event->reason() == Qt::ActiveWindowFocusReason || event->reason() == Qt::PopupFocusReason;
    // The field's own menu works on the selection and the cursor, so both stay, and a secret stays
    // readable.
    if (event->reason() == Qt::PopupFocusReason) return;
    if (m_secret) setEchoMode(Password);
    // With another window in front a secret is masked, but the cursor waits for the operator's
    // return.
    if (event->reason() != Qt::ActiveWindowFocusReason) setCursorPosition(0);
}

void TextField::mouseReleaseEvent(QMouseEvent *event) {
    // The base would insert the X11 selection without the cleaning and the limit.
    if (event->button() == Qt::MiddleButton && QApplication::clipboard()->supportsSelection())
        return paste(QClipboard::Selection);
    QLineEdit::mouseReleaseEvent(event);
    // Clearing the flag lets a second click place the cursor. Text selected by dragging with the
    // first click stays selected.
    if (std::exchange(m_clickedInto, false) && !hasSelectedText()) selectAll();
}

TextField *textFieldOf(QWidget *control) {
    // The editor of a list or spin field is its direct child. A list without one, or with a plain
    // QLineEdit, gives null.
    if (qobject_cast<QComboBox *>(control) || qobject_cast<SpinField *>(control))
        return control->findChild<TextField *>(QString(), Qt::FindDirectChildrenOnly);
    return qobject_cast<TextField *>(control);
}

bool isMenuShortcut(const QKeyEvent &key) {
    // Compares the whole combination, so Ctrl+Shift+E is not meant.
    return key.keyCombination() == (Qt::CTRL | Qt::Key_E);
}

Value controlValue(const QWidget *control) {
    if (const auto *list = qobject_cast<const QComboBox *>(control)) {
        const QVariant data = list->currentData();
        // In an editable list the current index can stay on an entry while other text is typed.
        // The entry's data counts only as long as the text still matches.
        const bool isEntry =
            list->currentIndex() >= 0 && list->currentText() == list->itemText(list->currentIndex());
        if (isEntry && data.isValid()) return Value(data);
        // A list that takes no typing and has nothing chosen holds Null; an editable one gives its
        // text, even an empty one.
        return list->isEditable() || isEntry ? Value(list->currentText()) : Value();
    }
    // DateField declares no user property, and its Value can be Null.
    if (const auto *date = qobject_cast<const DateField *>(control)) return date->value();
    return Value(control->metaObject()->userProperty().read(control));
}

void setControlValue(QWidget *control, const Value &value) {
    if (auto *list = qobject_cast<DropDown *>(control)) {
        if (!list->select(value) && list->isEditable()) list->setEditText(value.toString());
        return;
    }
    if (auto *date = qobject_cast<DateField *>(control)) return date->setValue(value);
    const auto *text = qobject_cast<TextField *>(control);
    // A modified field is written even if the text is the same, because setText() also clears the
    // flag that complaint() asks.
    if (text && !text->isModified() && text->text() == value.toString()) return;  // keeps what is selected
    const auto *notes = qobject_cast<QPlainTextEdit *>(control);
    // The document holds its line ends without "\r", so a stored "\r\n" must not count as a
    // difference.
    if (notes && notes->toPlainText() == value.toString().remove('\r'))
        return notes->document()->clearUndoRedoStacks();  // like setPlainText(), but the cursor stays

    const QMetaProperty property = control->metaObject()->userProperty();
    // The property's type picks the conversion: for a check box the text "True" ticks it and Null
    // clears it.
    switch (property.typeId()) {
        case QMetaType::Bool:
            property.write(control, value.toBool());
            break;
        case QMetaType::Int:
            property.write(control, value.toInt());
            break;
        default:
            property.write(control, value.toString());
    }
}

// Connects to signals that the program's own changes don't give, such as clicked() and not
// toggled() for a check box. A button that is unchecked because another in its group was clicked
// gives no call. The control is the context, so the connection ends with it.
void whenEdited(QWidget *control, std::function<void()> then) {
    if (auto *text = qobject_cast<QLineEdit *>(control))
        QObject::connect(text, &QLineEdit::textEdited, control, then);
    else if (auto *notes = qobject_cast<QPlainTextEdit *>(control))
        QObject::connect(notes, &QPlainTextEdit::textChanged, control, [notes, then] {
            // setPlainText() leaves nothing to undo.
            if (notes->document()->isUndoAvailable() || notes->document()->isRedoAvailable()) then();
        });
    else if (auto *list = qobject_cast<DropDown *>(control))
        QObject::connect(list, &DropDown::edited, control, then);
    else if (auto *spinner = qobject_cast<SpinField *>(control))
        QObject::connect(spinner, &SpinField::edited, control, then);
    else if (auto *box = qobject_cast<QAbstractButton *>(control); box && box->isCheckable())
        QObject::connect(box, &QAbstractButton::clicked, control, then);
}

QString dateFormat() {
    // Matches exactly two "y": "M/d/yy" becomes "M/d/yyyy", and a format that already has four
    // stays as it is.
    static const QRegularExpression shortYear("(?<!y)yy(?!y)");
    QString format = QLocale().dateFormat(QLocale::ShortFormat);
    if (format.contains("MMM")) return "yyyy-MM-dd";  // dates are typed in digits
    return format.replace(shortYear, "yyyy");
}

QString timeFormat() {
    return QLocale().timeFormat(QLocale::ShortFormat);
}
