/*
 * Translates field types to the type names in table declarations and back, and brings values into
 * the form that a field of a given type holds. Both translations read the same table of
 * declarations. converted() lets Null through for each type, then leaves the work to a helper for
 * numbers, yes/no or dates; a value that doesn't fit ends in a thrown Error. Binary values pass
 * unchanged.
 */
#include "fieldtype.h"

#include "platform/system/error.h"

#include <cmath>

namespace {
struct Declaration {
    FieldType type;
    QByteArrayView declared;
};

// Each FieldType needs a row here, or declaredType() runs into Q_UNREACHABLE. INT and INTEGER must
// stay apart: SQLite makes a primary key the row's id only when it is declared INTEGER.
constexpr Declaration declarations[] = {
    {FieldType::YesNo, "BOOLEAN"}, {FieldType::Byte, "TINYINT"},      {FieldType::Integer, "SMALLINT"},
    {FieldType::Long, "INT"},      {FieldType::Counter, "INTEGER"},   {FieldType::Double, "DOUBLE"},
    {FieldType::Text, "TEXT"},     {FieldType::DateTime, "DATETIME"}, {FieldType::Memo, "LONGTEXT"},
    {FieldType::Binary, "BLOB"},
};

[[noreturn]] void refuse(const Value &value, const char *what) {
    throw Error(ErrorNumber::WrongType,
                QStringLiteral("\"%1\" is not %2.").arg(value.toString(), QLatin1String(what)));
}

double numberIn(const Value &value) {
    const auto *text = std::get_if<QString>(&value.data());
    if (!text) {
        if (std::holds_alternative<Moment>(value.data()) || std::holds_alternative<QByteArray>(value.data()))
            refuse(value, "a number");
        return value.toDouble();
    }
    bool ok;
    const double number = text->toDouble(&ok);
    if (!ok || !std::isfinite(number)) refuse(value, "a number");
    return number;
}

/// A whole number; halves go to the even neighbour.
Value whole(const Value &value, double least, double greatest) {
    // Rounding comes before the range check: for a Byte 255.4 becomes 255 and fits, while 255.5
    // becomes 256 and overflows. 2.5 gives 2, 3.5 gives 4.
    const double number = std::nearbyint(numberIn(value));
    if (number < least || number > greatest)
        throw Error(ErrorNumber::Overflow,
                    QStringLiteral("%1 is too large for this field.").arg(value.toString()));
    return qint64(number);
}

Value yesOrNo(const Value &value) {
    if (const auto *text = std::get_if<QString>(&value.data())) {
        if (text->compare(u"True", Qt::CaseInsensitive) == 0 ||
            text->compare(u"Yes", Qt::CaseInsensitive) == 0)
            return true;
        if (text->compare(u"False", Qt::CaseInsensitive) == 0 ||
            text->compare(u"No", Qt::CaseInsensitive) == 0)
            return false;
    }
    // Other texts must be numbers: "-1" is true, "0" is false, "maybe" throws WrongType.
    return numberIn(value) != 0;
}

Value dateOrTime(const Value &value) {
    if (std::holds_alternative<Moment>(value.data())) return value;
    const auto *text = std::get_if<QString>(&value.data());
    // Only a text is parsed; a number has no moment here and is refused.
    const auto moment = text ? Moment::fromText(*text) : std::nullopt;
    if (!moment) refuse(value, "a date or time");
    return *moment;
}
}  // namespace

QString declaredType(FieldType type, int size) {
    for (const Declaration &declaration : declarations) {
        if (declaration.type != type) continue;
        const QString name = QString::fromLatin1(declaration.declared);
        // The size counts for Text alone; 0 gives "TEXT(255)".
        return type == FieldType::Text ? QStringLiteral("%1(%2)").arg(name).arg(size ? size : 255) : name;
    }
    Q_UNREACHABLE();
}

FieldType fieldType(QByteArrayView declaredType) {
    const qsizetype bracket = declaredType.indexOf('(');
    // "TEXT(20)" is looked up as "TEXT". The name must match in full, so "INT" is not taken for
    // "INTEGER".
    const QByteArrayView name = bracket < 0 ? declaredType : declaredType.first(bracket);
    for (const Declaration &declaration : declarations)
        if (name.compare(declaration.declared, Qt::CaseInsensitive) == 0) return declaration.type;
    return FieldType::Memo;
}

Value converted(const Value &value, FieldType type) {
    if (value.isNull()) return value;
    switch (type) {
        case FieldType::YesNo:
            return yesOrNo(value);
        case FieldType::Byte:
            return whole(value, 0, 255);
        case FieldType::Integer:
            return whole(value, -32768, 32767);
        case FieldType::Long:
        case FieldType::Counter:
            return whole(value, -2147483648.0, 2147483647.0);
        case FieldType::Double:
            return numberIn(value);
        case FieldType::DateTime:
            return dateOrTime(value);
        case FieldType::Text:
        case FieldType::Memo:
            // The length is not checked here.
            if (std::holds_alternative<QString>(value.data())) return value;
            return value.toString();
        case FieldType::Binary:
            break;
    }
    return value;
}
