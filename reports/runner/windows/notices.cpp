#include "notices.h"

#include "reports/runner/run.h"
#include "shared/windows/aboutbox.h"
#include "shared/windows/help.h"
#include "texts/runner/windows.h"

#include <QApplication>
#include <QLabel>
#include <QProgressDialog>
#include <QStyle>

namespace runner {

void tell(QWidget *parent, const QString &failure, QMessageBox::Icon icon) {
    showMessage(parent, failure, icon, text(Text::ErrorTitle));
}

void tellFailedRun(QWidget *parent, const Error &failure) {
    switch (failure.number()) {
        case Run::Aborted:
            return;
        case ERR_NO_REPORT_DATA:
            return tell(parent, text(Text::NoReportData), QMessageBox::Warning);
        case ERR_NO_LAYOUT:
        case ERR_REPORT_LINK:
        case ERR_RECONCILE:
            return tell(parent, failure.text(), QMessageBox::Warning);
        default:
            return showFailureWithHelp(parent,
                                       text(Text::GeneratingFailed) + "\n\n" +
                                           text(Text::ErrorNumberLabel).arg(failure.number()) + '\n' +
                                           failure.text(),
                                       "reporter", text(Text::ErrorTitle));
    }
}

std::unique_ptr<QProgressDialog> printingNotice(const QString &report, QWidget *parent) {
    auto notice = std::make_unique<QProgressDialog>(text(Text::Printing), text(Text::Cancel), 0, 0, parent);
    notice->setWindowTitle(report);
    return notice;
}

void showAbout(QWidget *parent) {
    const QString name = text(Text::ProgramName);
    QWidget *box = parent->findChild<QWidget *>("frmAbout");
    if (!box)
        box = new AboutBox(
            {.title = text(Text::AboutTitle),
             .lines = {{"lblTitle", text(Text::AboutName).arg(name)},
                       {"lblVersion", text(Text::AboutVersion).arg(QApplication::applicationVersion())},
                       {"lblCompany", text(Text::AboutCompany)},
                       {"lblDescription", text(Text::AboutDescription).arg(name)}},
             .failureTitle = text(Text::ErrorTitle)},
            parent);
    box->show();
}

void ShowTimedNotice(int seconds, const QString &caption, const QStringList &lines) {
    Form notice("frmMsg", caption);
    auto *picture = new QLabel;
    picture->setPixmap(notice.style()->standardIcon(QStyle::SP_MessageBoxWarning).pixmap(32));
    layOut(&notice, column({row({picture, plainText("lblWarning", lines.join('\n'))}),
                            buttons({cancelButton("cmdOK", text(Text::OK))})}));
    notice.show();
    waitUntil([&] { return !notice.isVisible(); }, seconds * 1000);
}

}  // namespace runner
