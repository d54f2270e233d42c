#pragma once

#include <functional>
#include <QDialog>
#include <QElapsedTimer>

class QLabel;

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

/// Tells the operator, for as long as it lives, what takes a while. No other window takes input then.
class MsgSplash : public QDialog {
    Q_OBJECT
public:
    explicit MsgSplash(const QString &work, bool AppGoingToExit = false);

    /// Does the work while the windows go on showing what they hold. Fails as the work does.
    void run(const std::function<void()> &work);

    void AppChangeText(const QString &text);  // in place of "Please Wait ..."

    void reject() override {}  // the operator can't close it

private:
    QLabel *m_lowerLine;
};

}  // namespace console
