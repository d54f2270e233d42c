/*
 * Runs the criteria dialog for one report and keeps the parameter string of an accepted run; a
 * cancelled dialog, an unlisted GuiLink or a caught Error leaves it empty.
 */
#include "cantallixinfo.h"

#include "criteriadialog.h"
#include "platform/system/component.h"

#include <QApplication>

namespace criteria {

class Prompter : public CanTallixInfo {
public:
    int PromptForParameters() override {
        // Cleared first, so that a second call that is cancelled can't hand out the first one's
        // answer.
        m_result.clear();
        if (!CriteriaDialog::exists(GuiLink)) return 0;
        try {
            CriteriaDialog dialog(*this, QApplication::activeWindow());
            if (dialog.exec() == QDialog::Accepted) m_result = dialog.parameters();
            return 0;
        } catch (const Error &error) {
            errText = error.text();
            return error.number();
        }
    }

    QString GetSelectedParams() const override { return m_result; }

private:
    QString m_result;
};

}  // namespace criteria

HALCYON_COMPONENT(CanTallixInfo, criteria::Prompter)
