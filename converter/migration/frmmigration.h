#pragma once

#include "converter/forms/wizard.h"
#include "converter/transmute.h"
#include "oldhalcyondb.h"

#include <array>

class QAbstractButton;
class QListWidget;

namespace converter {

/// The migration wizard: it asks for the variant, the folder and the files, and migrates nothing itself.
class frmMigration : public Wizard {
public:
    frmMigration(const Transmute &settings, QWidget *parent);

    OldHalcyonDB chosen() const;

private:
    LayoutItem sourcePage(bool asksForNetwork);
    bool mayGoOn(int fromPage) override;
    void browse();
    void finish();

    std::array<QAbstractButton *, 3> m_variants;
    TextField *m_folder, *m_network = nullptr;
    QAbstractButton *m_tenDigits = nullptr;
    QListWidget *m_files;
};

/// The component's migration: the wizard, then the work.
ImportResult MigrateFromDOS(const Transmute &settings, const ImportJob &job, const RunWork &run);

}  // namespace converter
