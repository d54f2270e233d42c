#pragma once

#include "platform/forms/datasource.h"
#include "platform/forms/form.h"

namespace console {

/// How the operations on the sites ended, the newest day first: frmPollStatus(db, window).exec().
class frmPollStatus : public Form {
public:
    frmPollStatus(const Database &db, QWidget *parent);

private:
    void DeleteAllRecords();

    Database m_db;
    DataSource m_log;
};

}  // namespace console
