#pragma once

#include "formattributes.h"
#include "shared/windows/errorlogviewer.h"

namespace console {

/// Opens a window on the errors and messages that a program has logged beside the main database, unless
/// the file is missing. Without a file name the caption tells whose log it is, such as "Halcyon".
void openErrorLog(const QString &caption, const QString &fileName = {});

class frmErrLog : public ErrorLogViewer {
public:
    frmErrLog(const QString &caption, const QString &fileName);

    FrmAttributes My;

    void done(int result) override;

private:
    void print();
    void exit();

    QString m_caption;  // without "Error Logs"
    const QString m_fileName;
};

}  // namespace console
