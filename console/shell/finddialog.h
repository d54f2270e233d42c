#pragma once

#include "platform/forms/form.h"
#include "search.h"

#include <optional>

class DataSource;
struct GridColumn;

namespace console {

class RecordEditor;

/// Finds records on the record editor's current tab: frmFind(editor).exec().
class frmFind : public Form {
public:
    explicit frmFind(RecordEditor &editor);

private:
    void findFirst();
    void findNext();
    bool ExecuteFindProc(bool goesOn);  // from the current record. True: it shows a record that was found
    Search entered() const;

    DataSource &m_source;
    const std::vector<GridColumn> &m_columns;
    std::optional<Search> m_search;  // of the last Find First

    TextField *m_findWhat;
    DropDown *m_field, *m_match;
    QPushButton *m_first, *m_next;
};

}  // namespace console
