#pragma once

#include "exportparameters.h"
#include "periodfields.h"
#include "platform/forms/form.h"

class QAbstractButton;
class QPushButton;

namespace converter {

/// The export wizard: it asks which transactions are meant and whether to flag them, and exports nothing
/// itself.
class frmExport : public Form {
public:
    /// Called by Save As with the choices of the pages; True ends the wizard.
    using SaveAs = std::function<bool(ExportParameters &parameters, QWidget *wizard)>;

    frmExport(const ExportParameters &preset, bool NoNetworkOption, SaveAs saveAs, QWidget *parent);

private:
    LayoutItems pages();
    void showPage(int page);
    ExportParameters chosen() const;

    const ExportParameters m_preset;
    PeriodFields m_period;
    QAbstractButton *m_all, *m_mark, *m_dontMark, *m_manual, *m_network, *m_flagged;
    QPushButton *m_back, *m_next, *m_finish;
    std::array<QWidget *, 3> m_pages;
    int m_page = 0;
};

/// The Save As dialog, for the file and its type. False: the operator chose none.
bool chooseExportFile(ExportParameters &parameters, const QString &folder, bool confirmReplacing,
                      QWidget *parent);

}  // namespace converter
