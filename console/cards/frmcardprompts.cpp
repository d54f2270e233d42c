/*
 * Edits up to three verification prompts of an account, each with a letter, the data expected for
 * it and a script. The constructor has content make the controls, which also fills m_prompts, then
 * loads the lists and selects the codes of the row. Afterwards the letter governs its entry:
 * choosing one clears the entry and enables it only if the letter isn't blank. isComplete holds
 * the same rule at the end, by refusing a letter without data.
 */
#include "frmcardprompts.h"

#include "cardlists.h"
#include "console/shell/common.h"
#include "console/shell/configuration.h"
#include "console/shell/systemsettings.h"
#include "texts/console/cards.h"
#include "texts/console/editor.h"

namespace console {

namespace {
// Entry i belongs to m_prompts[i], so the order and the number of the entries must match that
// array.
constexpr struct {
    TextEntry letter, entry, script, retries, invalidate, entryRequired;
} promptTexts[] = {
    {Text::VerifyLetter1, Text::VerifyEntry1, Text::VerifyScript1, Text::VerifyRetries1,
     Text::InvalidateEntry1, Text::VerifyEntry1Required},
    {Text::VerifyLetter2, Text::VerifyEntry2, Text::VerifyScript2, Text::VerifyRetries2,
     Text::InvalidateEntry2, Text::VerifyEntry2Required},
    {Text::VerifyLetter3, Text::VerifyEntry3, Text::VerifyScript3, Text::VerifyRetries3,
     Text::InvalidateEntry3, Text::VerifyEntry3Required},
};

// Prompts are counted from 0 in the code and from 1 in control and field names: "Verify%1Data"
// with prompt 0 gives "Verify1Data".
QString numbered(const char *name, size_t prompt) {
    return QString(name).arg(prompt + 1);
}

// The lists start with an entry of one space that means no letter, hence the trimming.
bool hasLetter(const DropDown *letter) {
    return !controlValue(letter).toString().trimmed().isEmpty();
}
}  // namespace

frmCardPrompts::frmCardPrompts(const TabContext &context, const QString &account, QWidget *parent)
    : AccountCardForm("frmCardPrompts", text(Text::CardPromptsTitle), context, account, parent) {
    const LayoutItem messages = button("cmdMsgs", text(Text::MessagePromptsButton), [this] {
        // The lists are read again when the prompts have been edited, since this form still shows
        // the old ones.
        m_context.configuration.editPrompts([this] { PromptListBoxUpdate(); }, this);
    });
    // This must come before PromptListBoxUpdate, which uses the pointers that content stores in
    // m_prompts.
    const LayoutItem values = content();
    PromptListBoxUpdate();
    setContent(values, messages);
    fields().setOrder({"txtPmptSeq", "cboCode1", "txtData1", "cboCode2", "txtData2", "cboCode3", "txtData3"});

    for (size_t i = 0; i < m_prompts.size(); ++i) {
        const Prompt &prompt = m_prompts[i];
        if (const Value letter = m_row[numbered("Verify%1LetterCode", i)]; !letter.isEmpty())
            showCode(*prompt.letter, letter);
        if (const Value script = m_row[numbered("ScriptIdVerify%1", i)]; !script.isEmpty())
            showCode(*prompt.script, script);
        // An entry that already holds text stays enabled even without a letter, so that the text
        // can still be changed or erased.
        prompt.entry->setEnabled(!prompt.entry->text().isEmpty() || hasLetter(prompt.letter));
        // The lambda keeps its own copy of the pointers, as the array element is only referred to
        // within the loop.
        connect(prompt.letter, &DropDown::edited, this, [prompt] {
            prompt.entry->clear();
            prompt.entry->setEnabled(hasLetter(prompt.letter));
        });
    }
}

void frmCardPrompts::done(int result) {
    AccountCardForm::done(result);
    ShowStatusText(text(Text::BrowsingCards));
}

LayoutItem frmCardPrompts::content() {
    LayoutItems letters = {textField("txtPmptSeq", text(Text::PromptSequenceLabel), 9)
                               .keys(Keys::Letters)
                               .width(14)
                               .bind("PromptSeq")};
    auto *gap = new QWidget;  // so that each entry stands beside its letter
    gap->setFixedHeight(letters.front().control.widget->sizeHint().height());
    LayoutItems entries = {gap};
    LayoutItems scripts = {
        textField("txtScriptSetId", text(Text::ScriptSetLabel), 3).wholeNumber().bind("ScriptSetId")};
    for (size_t i = 0; i < m_prompts.size(); ++i) {
        const auto &texts = promptTexts[i];
        // Set by .to() while the row is built, and used after it for the placeholder.
        TextField *retries;
        letters.push_back(dropDown(numbered("cboCode%1", i), text(texts.letter))
                              .width(28)
                              .bind(numbered("Verify%1LetterCode", i))
                              .to(m_prompts[i].letter));
        entries.push_back(textField(numbered("txtData%1", i), text(texts.entry), 20)
                              .keys(Keys::AlphaNum)
                              .bind(numbered("Verify%1Data", i))
                              .to(m_prompts[i].entry));
        scripts.push_back(row({
            dropDown(numbered("cboScript%1", i), text(texts.script))
                .bind(numbered("ScriptIdVerify%1", i))
                .to(m_prompts[i].script),
            textField(numbered("txtVerRetries%1", i), text(texts.retries), 1)
                .wholeNumber()
                .bind(numbered("Verify%1Retries", i))
                .to(retries),
            checkBox(numbered("chkInvalidateData%1", i), text(texts.invalidate))
                .bind(numbered("V%1InvalidateBadData", i)),
        }));
        retries->setPlaceholderText("0");
    }
    LayoutItem multiTrucking = group("fraMulti", text(Text::VerifiedPromptsGroup), letters);
    LayoutItem tw6100 = group("fra6100", text(Text::VerificationScriptsGroup), scripts);
    // Without a controller of the first kind the letters stay visible but disabled; without one of
    // the second, the scripts are hidden altogether.
    if (!SystemSettingsFlags.AnyMulti) multiTrucking.disabled();
    if (!SystemSettingsFlags.Any6100s) tw6100.hidden();
    return column({row({multiTrucking, group("fraData", text(Text::VerifiedDataGroup), entries)}), tw6100});
}

// Reloads the lists without losing the choice: the current codes are read before clear and shown
// again at the end.
void frmCardPrompts::PromptListBoxUpdate() {
    for (const Prompt &prompt : m_prompts) {
        const Value letter = controlValue(prompt.letter), script = controlValue(prompt.script);
        prompt.letter->clear();
        prompt.script->clear();
        prompt.letter->addItem(" ", " ");
        for (const Row &row : m_context.db.read("SELECT PromptId, Prompt, PId61 FROM Prompts")) {
            const QString id = row[0].toString();
            // The letter's value is the first character of the id: id "B" with the prompt "Badge"
            // is listed as "B,     Badge" and stores "B". A prompt without words is left out of
            // the letters, one without a PId61 out of the scripts.
            if (!row[1].isNull()) prompt.letter->addItem(id + ",     " + row[1].toString(), id.left(1));
            if (!row[2].isNull()) prompt.script->addItem(row[2].toString(), row[2].toString());
        }
        showCode(*prompt.letter, letter);
        showCode(*prompt.script, script);
    }
}

// Stops at the first letter that has no data, says so and moves the focus there. Without AnyMulti
// the loop doesn't run at all, because the letters are disabled then.
bool frmCardPrompts::isComplete() {
    for (size_t i = 0; i < m_prompts.size() && SystemSettingsFlags.AnyMulti; ++i) {
        if (!hasLetter(m_prompts[i].letter) || !m_prompts[i].entry->text().trimmed().isEmpty()) continue;
        showMessage(this, text(promptTexts[i].entryRequired), QMessageBox::Warning);
        m_prompts[i].entry->setFocus();
        return false;
    }
    return true;
}

}  // namespace console
