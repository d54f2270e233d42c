#pragma once

#include "platform/forms/datasource.h"
#include "platform/forms/form.h"

namespace console {

/// How the operations on the sites ended, the newest day first: frmPollStatus(window).exec().
class frmPollStatus : public Form {
public:
    explicit frmPollStatus(QWidget *parent);

private:
    void DeleteAllRecords();

    Database m_db;
    DataSource m_log;
};

}  // namespace console
