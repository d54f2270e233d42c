#pragma once

#include "platform/forms/form.h"

class QProgressDialog;

namespace runner {

/// The runner's small windows.

void tell(QWidget *parent, const QString &failure, QMessageBox::Icon icon = QMessageBox::Critical);
void tellFailedRun(QWidget *parent, const Error &failure);

std::unique_ptr<QProgressDialog> printingNotice(const QString &report, QWidget *parent = nullptr);

void showAbout(QWidget *parent);

/// Stays for some seconds, or until the operator has closed it.
void ShowTimedNotice(int seconds, const QString &caption, const QStringList &lines);

}  // namespace runner
