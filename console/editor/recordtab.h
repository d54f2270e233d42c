#pragma once

#include "captionedfields.h"
#include "console/shell/recordeditor.h"
#include "platform/forms/datasource.h"
#include "platform/forms/grid.h"
#include "platform/forms/layout.h"
#include "platform/system/texts.h"
#include "tabcontext.h"

class QMenu;
class QPushButton;

namespace console {

/// One tab of the record editor: the records of a table in a grid, the fields of the current one, and
/// the three buttons that every tab has. The first of them begins a new record, or saves the one that
/// the operator has changed. The editor treats all its tabs alike, through this class.
class RecordTab : public QWidget {
    Q_OBJECT
public:
    /// The texts that name the tab and tell its state.
    struct Texts {
        TextEntry caption;
        TextEntry name;  // in a question
        TextEntry browsing;
        TextEntry changed;
        TextEntry adding = {};  // none: as while browsing
        TextEntry saving = {};
        const char *helpPage = "records";
    };
    const Texts &texts() const { return m_texts; }

    DataSource &source() { return m_source; }
    const DataSource &source() const { return m_source; }
    Grid &grid() const { return *m_grid; }

    bool isNew() const;      // a record is being added
    bool isChanged() const;  // the record has unsaved edits

    // What can be done now; the buttons and the Records menu follow these.
    bool canAddOrSave() const;
    bool canCancel() const { return isNew() || isChanged(); }
    bool canDelete() const;

    void addOrSave();
    bool save();
    void cancel();  // drops the edits and moves the focus
    void remove();
    /// Lets the operator save or drop what he has changed. False: he did neither, or it could not be saved.
    bool offerToSave(const QString &question);

    /// Reads the records again and stays on the current one: once no operation is under way, and while
    /// the operator edits one, when he has finished.
    void refresh();
    void showAgain();  // only the current record, as it is stored now, unless the operator is editing it
    void sort(Qt::SortOrder order);  // by the column whose header was clicked last

    virtual QString statusText() const;
    virtual void describe(EditorState &) const {}  // adds what only this tab knows; asked at every change
    virtual void followSettings() {}               // when the editor loads and when the options have changed
    virtual void fillLists() {}                    // anew, when records were imported
    virtual void addCaptioned(CaptionedFields &) const {}
    virtual void toggleCardDefaults() {}

signals:
    void stateChanged();  // what can be done, the number of records, the status text

protected:
    /// The names of the buttons begin with the prefix: "Site" makes SiteCmdAdd.
    RecordTab(const TabContext &context, const Texts &texts, const QString &prefix,
              const QString &gridName = {}, std::vector<GridColumn> columns = {});

    const TabContext &context() const { return m_context; }
    Database db() const { return m_context.db; }
    RecordNews &news() const { return m_context.news; }

    LayoutItems recordButtons();
    void setContent(const LayoutItem &content);
    Fields &fields() const { return *m_fields; }
    Value stored(const char *field) const;  // of the current record; Null for a new one, and without one
    QMenu &menu() { return *m_menu; }       // of the grid's header
    void updateState();
    void showSorted(const QString &field, Qt::SortOrder order = Qt::AscendingOrder);  // through load()
    /// Logs a failure. The operator is told when he comes to the tab, and the status bar keeps saying so.
    void readRecords(const QString &procedure, const std::function<void()> &read);

    /// Opens the records that the tab lists, in the order of a field.
    virtual void load(const QString &field, Qt::SortOrder order) = 0;
    /// Checks the fields and stores them. False: the operator has been told what is wrong.
    virtual bool store() = 0;
    /// What nobody else may have changed meanwhile: the fields that the operator has changed, and what
    /// belongs to them.
    virtual QStringList claimedFields() const { return m_fields->changedFields(); }
    virtual bool confirmRemoval();
    virtual void removeRecord() { m_source.remove(); }
    virtual void tellWhyNotRemoved(const Error &error);
    virtual bool mayAdd() const { return true; }
    virtual bool mayDelete() const { return true; }
    virtual void focusAfterCancel() {}
    virtual void recordShown() {}  // after a move, an add or a reload

private:
    void showRecord();
    void readAgain();
    void takeOverOthersChanges();
    void tellWhyNotSaved(const Error &error);
    void tellThatRecordIsGone();
    void addMenu();
    void showMenu(const QString &field, Qt::MouseButton button);

    const TabContext m_context;
    const Texts m_texts;
    const QString m_prefix;
    DataSource m_source;
    Grid *m_grid;
    Fields *m_fields = nullptr;
    QPushButton *m_addButton = nullptr, *m_deleteButton = nullptr, *m_cancelButton = nullptr;
    QMenu *m_menu;
    QString m_sortField;
    bool m_outdated = false;
};

/// The order of a query by a field of a table that the tabs show.
QString orderBy(const QString &field, Qt::SortOrder order);

/// After a save that failed with RecordChanged.
void tellThatRecordIsChanged(QWidget *window);

}  // namespace console
