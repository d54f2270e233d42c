#pragma once

#include "converter/forms/wizard.h"
#include "domain/exportparameters.h"
#include "periodfields.h"

class QAbstractButton;

namespace converter {

/// The export wizard: it asks which transactions are meant and whether to flag them, and exports nothing
/// itself.
class frmExport : public Wizard {
public:
    /// Called by Save As with the choices of the pages; True ends the wizard.
    using SaveAs = std::function<bool(ExportParameters &parameters, QWidget *wizard)>;

    frmExport(const ExportParameters &preset, bool NoNetworkOption, SaveAs saveAs, QWidget *parent);

private:
    LayoutItems pages();
    ExportParameters chosen() const;

    const ExportParameters m_preset;
    PeriodFields m_period;
    QAbstractButton *m_all, *m_mark, *m_dontMark, *m_manual, *m_network, *m_flagged;
};

/// The Save As dialog, for the file and its type. False: the operator chose none.
bool chooseExportFile(ExportParameters &parameters, const QString &folder, bool confirmReplacing,
                      QWidget *parent);

}  // namespace converter
