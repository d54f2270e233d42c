/*
 * Asks in two pages for an old installation and the files to take from it, then has them imported.
 * The first page collects the variant, the folder and, where needed, the network number; leaving
 * it fills the list of files for the second. chosen() turns the state of the controls into an
 * OldHalcyonDB, which serves both the checks between the pages and the final import.
 * MigrateFromDOS() runs the dialog and starts the work only after it was accepted.
 */
#include "frmmigration.h"

#include "converter/core/messages.h"
#include "converter/core/numbers.h"
#include "texts/converter/migration.h"

#include <QAbstractButton>
#include <QApplication>
#include <QFileDialog>
#include <QListWidget>

namespace converter {

namespace {
constexpr int networkDigits = 4;
}

frmMigration::frmMigration(const Transmute &settings, QWidget *parent)
    : Wizard("frmMigration", text(Text::MigrationWizard), parent), m_files(new QListWidget) {
    m_files->setObjectName("lstFiles");
    setPages(
        {sourcePage(!settings.R410SystemVersion),
         group("fraFiles", text(Text::OldFiles), {paragraph("lblFiles", text(Text::OldFilesHint)), m_files})},
        text(Text::Migrate), [this] { finish(); });

    // The order must follow OldHalcyonDB::Variant, because the same index selects the radio
    // button.
    const bool offered[] = {settings.ImportFromR410Enabled, settings.ImportFromHalcyonEnabled,
                            settings.ImportFromPlusEnabled};
    // Running backwards leaves the first offered variant checked: with R410 off and the others on,
    // Plus is checked first and then Basic, which replaces it.
    for (size_t variant = m_variants.size(); variant-- > 0;) {
        m_variants[variant]->setEnabled(offered[variant]);
        if (offered[variant]) m_variants[variant]->setChecked(true);
    }
    m_folder->setFocus();
}

LayoutItem frmMigration::sourcePage(bool asksForNetwork) {
    LayoutItems items = {
        group("fraVariant", text(Text::OldVariant),
              {radioButton("optR410", text(Text::VariantR410)).to(m_variants[OldHalcyonDB::R410]),
               radioButton("optBasic", text(Text::VariantBasic)).to(m_variants[OldHalcyonDB::Basic]),
               radioButton("optPlus", text(Text::VariantPlus)).to(m_variants[OldHalcyonDB::Plus])}),
        group("fraFolder", text(Text::OldInstallation),
              {row({textField("txtFolder", text(Text::OldFolder)).to(m_folder),
                    button("cmdBrowse", text(Text::BrowseOldFolder), [this] { browse(); })})}),
    };
    // Without the question m_network and m_tenDigits stay null, so their users test m_network
    // first.
    if (!asksForNetwork) return page(items);

    QWidget *frame;
    items.push_back(group("fraNetwork", text(Text::ChipKeyNumbers),
                          {textField("txtNetwork", text(Text::NetworkNumber), networkDigits)
                               .keys(Keys::Digits)
                               .to(m_network),
                           radioButton("optTenDigits", text(Text::TenDigits)).to(m_tenDigits),
                           radioButton("optEightDigits", text(Text::EightDigits))})
                        .to(frame)
                        .disabled());
    m_tenDigits->setChecked(true);
    // The frame starts disabled and follows the R410 button. The connection has to exist before
    // the constructor checks a variant, or a preselected R410 would leave the frame disabled.
    connect(m_variants[OldHalcyonDB::R410], &QAbstractButton::toggled, frame, &QWidget::setEnabled);
    return page(items);
}

// Can be called at any time while the dialog exists; until the first page has been passed, the
// list of files is empty.
OldHalcyonDB frmMigration::chosen() const {
    OldHalcyonDB old{.folder = m_folder->text().trimmed()};
    for (size_t variant = 0; variant < m_variants.size(); ++variant)
        if (m_variants[variant]->isChecked()) old.variant = OldHalcyonDB::Variant(variant);
    for (int i = 0; i < m_files->count(); ++i)
        if (m_files->item(i)->checkState() == Qt::Checked) old.files += m_files->item(i)->text();
    if (m_network) {
        old.networkNumber = m_network->text();
        old.tenDigits = m_tenDigits->isChecked();
    }
    return old;
}

void frmMigration::browse() {
    const QString folder =
        QFileDialog::getExistingDirectory(this, text(Text::OldInstallation), m_folder->text());
    // A cancelled folder dialog returns an empty string, and what was typed before then stays.
    if (!folder.isEmpty()) m_folder->setText(folder);
}

// The empty folder is tested before the empty list, since availableFiles() returns nothing for it
// either and the operator would get the wrong message.
bool frmMigration::mayGoOn(int) {
    const auto refuse = [this](TextField *field, const QString &why) {
        showMessage(this, why, QMessageBox::Warning);
        returnTo(field);
        return false;
    };
    const OldHalcyonDB old = chosen();
    const QStringList files = old.availableFiles();
    if (old.folder.isEmpty()) return refuse(m_folder, text(Text::NameOldFolder));
    if (files.isEmpty()) return refuse(m_folder, text(Text::NothingToMigrate) + old.folder);
    // A field in a disabled frame counts as disabled, so the number is demanded for an R410 only.
    if (m_network && m_network->isEnabled() &&
        (old.networkNumber.size() != networkDigits || digits(old.networkNumber) < 0))
        return refuse(m_network, text(Text::NetworkNumberDigits));

    // The list is rebuilt at each pass, as folder or variant may have changed; ticks set earlier
    // are lost.
    m_files->clear();
    for (const QString &file : files) {
        // A numeric suffix such as "001" marks a generation that was already processed, so it
        // starts unticked, while "dta" starts ticked.
        const bool isOlderGeneration = digits(QFileInfo(file).suffix()) >= 0;
        (new QListWidgetItem(file, m_files))->setCheckState(isOlderGeneration ? Qt::Unchecked : Qt::Checked);
    }
    return true;
}

void frmMigration::finish() {
    if (chosen().files.isEmpty()) return showMessage(this, text(Text::SelectAFile));
    accept();
}

ImportResult MigrateFromDOS(const Transmute &settings, const ImportJob &job, const RunWork &run) {
    if (!settings.ImportFromR410Enabled && !settings.ImportFromHalcyonEnabled &&
        !settings.ImportFromPlusEnabled)
        return failed(failure(Text::NoVariantOffered));
    frmMigration wizard(settings, QApplication::activeWindow());
    if (wizard.exec() != QDialog::Accepted) return failed(failure(Text::Cancelled));
    // The choice is copied out of the wizard before the work begins.
    return run(Text::Migrating, true,
               [&, old = wizard.chosen()](Progress &progress) { return old.ImportOldDB(job, progress); });
}

}  // namespace converter
