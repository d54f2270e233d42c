#pragma once

#include <mutex>
#include <QByteArrayList>

namespace commserver {

/// The credentials of the link in use. Whatever a log shows of the traffic goes through mask().
class Secrets {
public:
    void set(QByteArrayList secrets);
    QByteArray mask(QByteArray text) const;  // each secret turns into as many asterisks

private:
    mutable std::mutex m_mutex;
    QByteArrayList m_secrets;  // the longest first, as a shorter one may stand inside it
};

}  // namespace commserver
