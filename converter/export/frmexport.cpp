#include "frmexport.h"

#include "domain/exportformats.h"
#include "domain/targetfile.h"
#include "platform/system/files.h"
#include "platform/system/stagedfile.h"
#include "texts/converter/export.h"

#include <QAbstractButton>
#include <QFileDialog>
#include <QRegularExpression>

namespace converter {

frmExport::frmExport(const ExportParameters &preset, bool NoNetworkOption, SaveAs saveAs, QWidget *parent)
    : Wizard("frmExport", text(Text::ExportWizard), parent), m_preset(preset) {
    setPages(pages(), text(Text::SaveAs), [this, saveAs] {
        if (ExportParameters parameters = chosen(); saveAs(parameters, this)) accept();
    });

    connect(m_all, &QAbstractButton::toggled, this, [this](bool all) { m_period.setEnabled(!all); });
    m_period.show({preset.begin, preset.end});
    m_all->setChecked(preset.all);
    if (preset.markExported)
        m_mark->setChecked(true);
    else
        m_dontMark->setChecked(true);
    m_manual->setChecked(!preset.skipManual);
    m_network->setChecked(!preset.skipNetwork);
    m_flagged->setChecked(!preset.skipFlagged);
    m_network->setVisible(!NoNetworkOption);
}

LayoutItems frmExport::pages() {
    return {
        group("fraDateRange", text(Text::SelectDateRange),
              {paragraph("lblDateRange", text(Text::DateRangeHint)),
               checkBox("chkAll", text(Text::ExportAll)).to(m_all), m_period.layout()}),
        group("fraFleetOptions", text(Text::FleetOptions),
              {paragraph("lblFleetOptions", text(Text::FleetHint)),
               radioButton("optMarkFleet0", text(Text::MarkYes)).to(m_mark),
               radioButton("optMarkFleet1", text(Text::MarkNo)).to(m_dontMark)}),
        group("fraOptionalTypes", text(Text::OptionalTypes),
              {paragraph("lblOptional", text(Text::OptionalHint)),
               checkBox("chkOptionalRecords0", text(Text::ManualTransactions)).to(m_manual),
               checkBox("chkOptionalRecords1", text(Text::NetworkTransactions)).to(m_network),
               checkBox("chkOptionalRecords2", text(Text::FlaggedTransactions)).to(m_flagged)}),
    };
}

ExportParameters frmExport::chosen() const {
    ExportParameters parameters = m_preset;
    parameters.all = m_all->isChecked();
    parameters.begin = m_period.period().begin;
    parameters.end = m_period.period().end;
    parameters.markExported = m_mark->isChecked();
    parameters.skipManual = !m_manual->isChecked();
    parameters.skipNetwork = !m_network->isChecked();
    parameters.skipFlagged = !m_flagged->isChecked();
    return parameters;
}

/// Names match without case, so the file that gets replaced may be one that the dialog did not ask about.
static bool mayWrite(const QString &file, bool confirmReplacing, QWidget *parent) {
    const QString title = "Save As";
    try {
        const QFileInfo target(targetPath(file));
        StagedFile(target.filePath());  // an Error where none can be written
        if (!confirmReplacing || !target.exists()) return true;
        return confirm(parent, text(Text::ReplaceQuestion).arg(target.fileName()), QMessageBox::Warning,
                       title);
    } catch (const Error &error) {
        showMessage(parent, error.text(), QMessageBox::Warning, title);
        return false;
    }
}

/// The first that its name tells, as ".csv"; empty where it has none.
static QString endingOf(const ExportFormat &format) {
    static const QRegularExpression firstPattern(R"(\(\*(\.\w+))");
    return firstPattern.match(format.name).captured(1);
}

bool chooseExportFile(ExportParameters &parameters, const QString &folder, bool confirmReplacing,
                      QWidget *parent) {
    QStringList types;
    for (const ExportFormat &format : ExportFormats)
        types += QString(format.name).replace(';', ' ');  // as Qt lists patterns

    // Without its folder, the dialog would offer the stored file in another one.
    const bool offersStored = !parameters.file.isEmpty() && mayWrite(parameters.file, false, parent);
    const QFileInfo stored(actualPath(parameters.file));
    QFileDialog dialog(parent, "Save As", offersStored ? stored.path() : folder);
    dialog.setOption(QFileDialog::DontUseNativeDialog);  // some forget the chosen type and add an ending
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.setNameFilters(types);
    dialog.selectNameFilter(types[parameters.type - 1]);
    // Enter on the name of a folder opens that.
    const bool isFolder = QFileInfo(stored.dir(), stored.completeBaseName()).isDir();
    if (offersStored) dialog.selectFile(isFolder ? stored.fileName() : stored.completeBaseName());
    while (dialog.exec() == QDialog::Accepted) {
        // The stored name is shown without its ending. It keeps that, or gets the one of its new type.
        const int type = std::max(0, int(types.indexOf(dialog.selectedNameFilter()))) + 1;
        const QFileInfo chosen(dialog.selectedFiles().value(0));
        QString name = chosen.fileName().trimmed();  // a pasted one can end with a line break
        if (name.isEmpty()) continue;
        if (name == stored.completeBaseName())
            name = type == parameters.type ? stored.fileName() : name + endingOf(*findExportFormat(type));
        const QString file = chosen.dir().filePath(name);
        if (!mayWrite(file, confirmReplacing, parent)) continue;

        parameters.file = actualPath(file);
        parameters.type = type;
        return true;
    }
    return false;
}

}  // namespace converter
