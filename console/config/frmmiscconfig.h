#pragma once

#include "codetables.h"
#include "platform/forms/form.h"

class QCheckBox;
class QGridLayout;
class QListWidget;

namespace console {

/// The editor of the code tables. It never adds or deletes a row, and never changes a code.
class frmMiscConfig : public Form {
    Q_OBJECT
public:
    frmMiscConfig(const Database &db, bool any6100s, int table, QWidget *parent);

    bool hasSaved() const { return m_saved; }

protected:
    bool mayClose(Closing) override { return offerToSave(); }

private:
    struct Line {
        TextField *code, *code61, *description, *shortName;
        QCheckBox *affectsMpg;
    };
    enum Column { Code, Code61, Description, ShortName, AffectsMpg, Columns };

    void addLines(QWidget *page);
    void listTables_Click(int table);
    void showTable();
    void setUnsaved(bool changed);
    bool offerToSave();
    bool refuseCode61(TextField *box);
    bool SaveTheForm();
    void cmdClose_Click();

    Database m_db;
    const bool m_any6100s;
    int m_table;      // that is shown
    CodeRows m_rows;  // as they were read
    bool m_saved = false;

    QListWidget *m_tables;
    QGridLayout *m_grid;
    std::vector<Line> m_lines;
    QPushButton *m_save, *m_close;
};

}  // namespace console
