#pragma once

#include "platform/database/database.h"
#include "platform/forms/form.h"

namespace console {

class WorkPanel;

/// Asks up to which day old data is to move into the archive, and shows how that goes.
class frmArchive : public Form {
    Q_OBJECT
public:
    frmArchive(const Database &db, const QString &mainPath, QWidget *parent);

protected:
    bool mayClose(Closing) override;

private:
    void cmdOK_Click();
    void archive(QDate through);

    const QString m_mainPath;
    DateField *m_through;
    WorkPanel *m_work;
    QPushButton *m_ok;
};

/// A long path without its first folders.
QString shortenedPath(const QString &path);

}  // namespace console
