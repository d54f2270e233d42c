/*
 * Lets the operator choose an export through the converter's wizard and shows the choice in words.
 * The parameter string is the page's only state: load() puts it in, the wizard may replace it, and
 * store() hands it back unread. Whether it is complete depends on whether a description can be
 * made of it.
 */
#include "exportpage.h"

#include "converter/transmute.h"
#include "platform/forms/messages.h"
#include "platform/system/component.h"
#include "scheduler/core/exportdescription.h"
#include "texts/scheduler/editor.h"

#include <QPlainTextEdit>

namespace scheduler {

ExportPage::ExportPage(const Files &files) : m_files(files) {
    setContent(
        group("fraExport", text(Text::ExportFrame),
              {notesField("txtExportParams", {}).readOnly().to(m_description),
               buttons({button("cmdExportWizard", text(Text::ExportWizard), [this] { runWizard(); })})}));
    m_description->setTabStopDistance(24);
    show({});
}

void ExportPage::show(const QString &parameters) {
    // Has to be set first, because IsSelectionComplete() judges the member and not the argument.
    m_parameters = parameters;
    m_description->setPlainText(IsSelectionComplete() ? DescribeExportParams(parameters)
                                                      : text(Text::PressExportWizard));
}

bool ExportPage::IsSelectionComplete() const {
    return !DescribeExportParams(m_parameters).isEmpty();
}

void ExportPage::runWizard() {
    const auto tell = [this](int number, const QString &description) {
        showMessage(this, QString::number(number) + ": " + description, QMessageBox::Critical);
    };
    try {
        const auto converter = createComponent<Transmute>();
        converter->ReturnParamsOnly = true;
        converter->HFWDBPath = m_files.MainDBFolder;
        converter->HFWDBName = m_files.MainDBName;
        converter->ExportParameters = m_parameters;
        // Anything but 0 means that no new parameters came back. Cancelling is one such case and
        // passes without a message.
        if (converter->ExportTransactions() != 0) {
            if (converter->ErrorNumber != Transmute::Cancelled)
                tell(converter->ErrorNumber, converter->ErrorText);
        } else if (converter->ExportParameters != m_parameters) {
            // The page is up to date before changed() makes its listeners ask for completeness.
            show(converter->ExportParameters);
            emit changed();
        }
    } catch (const Error &error) {
        tell(error.number(), error.text() + " ('Transmute.DLL')");
    }
}

}  // namespace scheduler
