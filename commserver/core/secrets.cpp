#include "secrets.h"

#include <algorithm>

namespace commserver {

void Secrets::set(QByteArrayList secrets) {
    secrets.removeAll(QByteArray());
    std::sort(secrets.begin(), secrets.end(),
              [](const QByteArray &a, const QByteArray &b) { return a.size() > b.size(); });
    const std::lock_guard lock(m_mutex);
    m_secrets = secrets;
}

QByteArray Secrets::mask(QByteArray text) const {
    const std::lock_guard lock(m_mutex);
    for (const QByteArray &secret : m_secrets) text.replace(secret, QByteArray(secret.size(), '*'));
    return text;
}

}  // namespace commserver
