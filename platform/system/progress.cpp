/*
 * Guards the text with a mutex, since a QString can't be atomic.
 */
#include "progress.h"

void Progress::setFromTo(const QString &text) {
    const std::lock_guard lock(m_mutex);
    m_fromTo = text;
}

QString Progress::fromTo() const {
    const std::lock_guard lock(m_mutex);
    return m_fromTo;
}
