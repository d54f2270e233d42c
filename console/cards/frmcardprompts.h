#pragma once

#include "accountcardform.h"

#include <array>

namespace console {

/// The prompts with which a site controller verifies the cards of an account, or of new accounts.
class frmCardPrompts : public AccountCardForm {
    Q_OBJECT
public:
    frmCardPrompts(const TabContext &context, const QString &account, QWidget *parent);

    void done(int result) override;

private:
    struct Prompt {
        DropDown *letter, *script;
        TextField *entry;
    };

    LayoutItem content();
    void PromptListBoxUpdate();
    bool isComplete() override;

    std::array<Prompt, 3> m_prompts;
};

}  // namespace console
