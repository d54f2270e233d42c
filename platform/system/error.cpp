/*
 * Keeps the text twice, as QString and as UTF-8.
 */
#include "error.h"

Error::Error(int number, const QString &text) : m_number(number), m_text(text), m_utf8(text.toUtf8()) {}
