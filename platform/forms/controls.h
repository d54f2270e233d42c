#pragma once

#include "platform/database/value.h"

#include <functional>
#include <QClipboard>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QLineEdit>
#include <QSpinBox>

class QCheckBox;

/// The characters that a field takes when they are typed, as a character class.
namespace Keys {
inline constexpr const char *Digits = "[0-9]";
inline constexpr const char *Decimal = "[0-9.]";
inline constexpr const char *Phone = "[-0-9. ()]";
inline constexpr const char *Letters = "[ A-Za-z]";
inline constexpr const char *AlphaNum = "[- ,./0-9@A-Za-z]";
inline constexpr const char *Printable = "[ -~]";
}  // namespace Keys

/// A line of text that can restrict what the operator types, never what he pastes or the program sets. Its
/// whole text is selected when the operator comes to it, and its beginning in sight when he has left.
class TextField : public QLineEdit {
    Q_OBJECT
public:
    explicit TextField(int limit = 0, QWidget *parent = nullptr);

    void setLimit(int characters);  // 0: none
    void setKeys(const QString &characterClass);
    void setKeys(std::function<bool(QChar)> accepts);
    void setSecret();  // masked, except while the operator is in it

    QSize sizeHint() const override;  // follows the limit
    QSize minimumSizeHint() const override;

public slots:
    void paste();  // in place of the base's, also from the field's own menu

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QSize sizeFor(int characters) const;
    QString accepted(const QString &entry) const;
    QString fitting(const QString &entry) const;
    void paste(QClipboard::Mode mode);

    int m_limit = 0;
    bool m_secret = false;
    bool m_clickedInto = false;
    std::function<bool(QChar)> m_accepts;
};

/// A drop-down list, and one that also takes typed text.
class DropDown : public QComboBox {
    Q_OBJECT
public:
    explicit DropDown(QWidget *parent = nullptr);

    void setTyping(TextField *text);  // the operator can type too, into this field
    bool select(const Value &data);   // the entry with this data; False: none has it, none is chosen

    void showPopup() override;

signals:
    void edited();  // the operator chose another entry, or typed

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    int m_before = -1;
};

/// A whole number with a spinner.
class NumberField : public QSpinBox {
    Q_OBJECT
public:
    NumberField(int lowest, int highest, QWidget *parent = nullptr);
    void stepBy(int steps) override;

signals:
    void edited();  // by the operator

private:
    bool m_byOperator = false;
};

/// A date, a time or both. An optional one has a check box; while that is clear it holds Null.
class DateField : public QDateTimeEdit {
    Q_OBJECT
public:
    enum Kind { Date, Time, DateAndTime };

    explicit DateField(Kind kind = Date, QWidget *parent = nullptr);
    void setOptional();

    Value value() const;
    void setValue(const Value &value);  // Null in one that is not optional: now

    void stepBy(int steps) override;
    QSize sizeHint() const override;

signals:
    void edited();  // by the operator

protected:
    void resizeEvent(QResizeEvent *event) override;

    void keyPressEvent(QKeyEvent *event) override;  // Space ticks and clears the box
    bool focusNextPrevChild(bool next) override {
        return QWidget::focusNextPrevChild(next);
    }  // not its parts

private:
    void setChosen(bool chosen);

    Kind m_kind;
    QCheckBox *m_chosen = nullptr;
    bool m_byOperator = false;
};

/// What a control of any kind holds. A list holds its entry's data, or the text where there is none.
Value controlValue(const QWidget *control);
void setControlValue(QWidget *control, const Value &value);

/// Calls back when the operator, not the program, has changed what a control holds.
void whenEdited(QWidget *control, std::function<void()> then);

/// The system's short date and time, with the whole year.
QString dateFormat();
QString timeFormat();
