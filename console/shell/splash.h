#pragma once

#include "platform/forms/waitwindow.h"

#include <functional>
#include <QElapsedTimer>

namespace console {

/// The product's picture while the console starts. It shows from the beginning:
///
///     frmSplash splash("HFW");
///     …
///     splash.staySeen();
class frmSplash : public QWidget {
public:
    explicit frmSplash(const QString &TheVersionCaption);

    void staySeen();  // until three seconds have passed since it appeared

private:
    QElapsedTimer m_shown;
};

/// The console's wait window. It shows from the beginning.
class MsgSplash : public WaitWindow {
public:
    explicit MsgSplash(const QString &work, bool AppGoingToExit = false);

    /// Does the work while the windows go on showing what they hold. Fails as the work does.
    void run(const std::function<void()> &work);

    void AppChangeText(const QString &text);  // in place of "Please Wait ..."

private:
    QString m_work;
};

}  // namespace console
