/*
 * Fills a dialog with a row for each entry that programFiles() returns for the program folder, all
 * in the constructor, so a later change on the disk does not show in an open window.
 */
#include "moduleinfo.h"

#include "common.h"
#include "platform/forms/grid.h"
#include "platform/system/files.h"
#include "programfiles.h"
#include "texts/console/shell.h"

#include <QHeaderView>
#include <QTreeWidget>

namespace console {

frmModuleInfo::frmModuleInfo(QWidget *parent) : Form("frmModuleInfo", text(Text::ModuleInfoTitle), parent) {
    auto *list = new QTreeWidget;
    list->setObjectName("lstModules");
    list->setRootIsDecorated(false);
    list->setHeaderLabels({"Whole Name", "File Name", "Version", "Date Created", "Type"});
    for (const ProgramFile &file : programFiles(programFolder())) {
        // An empty version stands for a missing file; its row gets two cells and the rest stay
        // blank.
        const bool isMissing = file.version.isEmpty();
        list->addTopLevelItem(new QTreeWidgetItem(
            isMissing
                ? QStringList{"File Missing", file.fileName}
                : QStringList{file.wholeName, file.fileName, file.version, shownText(file.date), file.type}));
    }
    list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    // Measured after the rows are in, as both the column widths and the height of ten rows depend
    // on them.
    list->setMinimumSize(list->header()->length() + 20, list->sizeHintForRow(0) * 10);
    setContent(column({list, buttons({cancelButton("cmdOK", text(Text::OK))})}));
}

}  // namespace console
