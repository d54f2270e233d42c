#pragma once

#include "platform/database/value.h"

#include <functional>
#include <QAbstractSpinBox>
#include <QClipboard>
#include <QComboBox>
#include <QElapsedTimer>
#include <QLineEdit>

class QCheckBox;
class QToolButton;

/// The characters that a field takes when they are typed, as a character class.
namespace Keys {
inline constexpr const char *Digits = "[0-9]";
inline constexpr const char *Phone = "[-0-9. ()]";
inline constexpr const char *Letters = "[ A-Za-z]";
inline constexpr const char *AlphaNum = "[- ,./0-9@A-Za-z]";
inline constexpr const char *Printable = "[ -~]";
}  // namespace Keys

/// A line of text that can restrict what the operator types. What he pastes is only trimmed and cut to the
/// limit, and what the program sets stays as it is. Its whole text is selected when the operator comes to it,
/// and its beginning in sight when he has left.
class TextField : public QLineEdit {
    Q_OBJECT
public:
    explicit TextField(int limit = 0, QWidget *parent = nullptr);

    void setLimit(int characters);  // 0: none
    void setKeys(const QString &characterClass);
    void setKeys(std::function<bool(QChar)> accepts);
    void setSecret();  // masked, except while the operator is in it

    /// It holds a number without a sign, or nothing. The locale's and the keypad's separator type the point.
    enum Number { Whole, Decimal };
    void setNumber(Number kind);

    /// A rule tells why the text is refused, calling the field by the name given; nothing where it is good.
    using Rule = std::function<QString(const QString &name)>;
    void setRule(Rule rule);
    QString complaint(const QString &name) const;  // never about what the program has set

    QSize sizeHint() const override;  // follows the limit
    QSize minimumSizeHint() const override;

public slots:
    void paste();  // in place of the base's, also from the field's own menu

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void childEvent(QChildEvent *event) override;  // its menu opens
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QSize sizeFor(int characters) const;
    QString accepted(const QString &entry) const;
    QString withPoint(QString entry, bool fromKeypad = false) const;
    QString fitting(const QString &entry) const;
    void paste(QClipboard::Mode mode);

    int m_limit = 0;
    bool m_secret = false;
    bool m_isNumber = false;
    bool m_clickedInto = false;
    bool m_leftWithWindow = false;  // the operator is in another window, and will go on here
    Rule m_rule;
    std::function<bool(QChar)> m_accepts;
};

/// A drop-down list, and one that also takes typed text. In any other one, open or not, what is typed chooses
/// the entry that begins with it.
class DropDown : public QComboBox {
    Q_OBJECT
public:
    explicit DropDown(QWidget *parent = nullptr);

    void setTyping(TextField *text);  // the operator can type too, into this field
    bool select(const Value &data);   // the entry with this data; False: none has it, none is chosen
    /// While an entry is being chosen: whether the word that is typed has chosen another one on its way.
    bool isWithinWord() const { return m_isWithinWord; }

    void showPopup() override;

signals:
    void edited();  // the operator chose another entry, or typed

protected:
    virtual void fill() {}  // the operator begins to choose: a long list needs its entries only now

    bool eventFilter(QObject *watched, QEvent *event) override;  // an open list gets the keys itself
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;

private:
    void scrollWithBar();
    bool seek(const QKeyEvent &key);
    int entryAsTyped(int here) const;

    int m_before = -1;
    bool m_scrollsWithBar = false;
    QString m_typed;  // the beginning of the entry that is sought
    int m_beforeTyping = -1;
    bool m_isWithinWord = false;
    QElapsedTimer m_lastKey;
};

/// A value that is typed as plain text, or stepped with the arrows. Nothing is corrected while the operator
/// types: the finished text is taken, or refused by confirmEntry().
class SpinField : public QAbstractSpinBox {
    Q_OBJECT
public:
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

signals:
    void edited();  // by the operator

protected:
    explicit SpinField(QWidget *parent);

    TextField &entry() const { return *m_entry; }
    virtual QString widestText() const = 0;
    StepEnabled stepEnabled() const override;

private:
    TextField *m_entry;
};

/// A whole number with a spinner.
class NumberField : public SpinField {
    Q_OBJECT
    Q_PROPERTY(int value READ value WRITE setValue USER true)
public:
    NumberField(int lowest, int highest, QWidget *parent = nullptr);

    int value() const;
    void setValue(int value);
    void stepBy(int steps) override;

private:
    QString widestText() const override { return QString::number(m_highest); }

    const int m_lowest, m_highest;
};

/// A date or a time of the wall clock, in no zone; typeddates.h tells how it may be typed. An optional date
/// has a check box; while that is clear it holds Null.
class DateField : public SpinField {
    Q_OBJECT
public:
    enum Kind { Date, Time };

    explicit DateField(Kind kind = Date, QWidget *parent = nullptr);
    void setOptional();
    void setDisplayFormat(const QString &format);  // in place of the system's
    /// Shows the nearest to the date that was given, unless the operator has entered one.
    void setDateRange(QDate first, QDate last);

    Value value() const { return m_held; }  // a date keeps the time of day that it was given
    QDate date() const { return m_held.date; }
    QTime time() const { return m_held.time; }
    void setValue(const Value &value);  // Null in one that is not optional: now
    void setDate(QDate date);
    void setTime(QTime time);
    void clear() override;  // holds Null, and may be left so

    void stepBy(int steps) override;

signals:
    void dateChanged(QDate date);
    void timeChanged(QTime time);

protected:
    void keyPressEvent(QKeyEvent *event) override;  // F4 opens the calendar, Space ticks and clears the box
    void focusOutEvent(QFocusEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void give(const Moment &moment);
    void hold(const Moment &moment);
    void choose(const Moment &moment);

    QString textOf(const Moment &moment) const;
    QString widestText() const override;
    void showHeld();
    std::optional<Moment> typed() const;
    QString complaint(const QString &name) const;

    void addCalendarButton();
    void showCalendar();

    const Kind m_kind;
    QString m_format;
    QDate m_first{1900, 1, 1}, m_last{9999, 12, 31};
    Moment m_given;  // by the program
    Moment m_held;   // what the text stands for, or else what was given
    QCheckBox *m_chosen = nullptr;
    QToolButton *m_calendarButton = nullptr;
};

/// The field that a control's text is typed into, also that of a combo box or a spin field; else none.
TextField *textFieldOf(QWidget *control);

/// Ctrl+E belongs to the menus, although X11 lets it move the cursor of a text.
bool isMenuShortcut(const QKeyEvent &key);

/// What a control of any kind holds. A list holds its entry's data, or the text where there is none.
Value controlValue(const QWidget *control);
void setControlValue(QWidget *control, const Value &value);

/// Calls back when the operator, not the program, has changed what a control holds.
void whenEdited(QWidget *control, std::function<void()> then);

/// The system's short date and time, with the whole year.
QString dateFormat();
QString timeFormat();
