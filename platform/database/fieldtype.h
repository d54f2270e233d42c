#pragma once

#include "value.h"

/// The types of database fields, and how tables declare them.
enum class FieldType { YesNo, Byte, Integer, Long, Counter, Double, DateTime, Text, Memo, Binary };

/// Such as "TEXT(20)". A Text field without a size has 255 characters.
QString declaredType(FieldType type, int size = 0);
/// Of a declared type, whatever its letter case and size; Memo where it is none of ours.
FieldType fieldType(QByteArrayView declaredType);

/// The value as a field of this type holds it: a number for the text of a number, a date for the text
/// of a date. WrongType where there is no such value, Overflow where it is too large for the field.
Value converted(const Value &value, FieldType type);
