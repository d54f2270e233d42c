/*
 * Shows nine answer slots and three messages of the current transaction and writes the edited ones
 * back. The constructor makes a Box for each through answerBox() and box(), and SaveTheForm()
 * later walks the same list, so a Box has to hold all that saving needs. OK and Apply share that
 * save, which works on the caller's data source and not on a copy.
 */
#include "frmuserprompts.h"

#include "console/editor/recordtab.h"
#include "texts/console/common.h"
#include "texts/console/transactions.h"

#include <QPushButton>

namespace console {

namespace {
constexpr TextEntry unusedSlots[] = {Text::UserEntry1, Text::UserEntry2, Text::UserEntry3,
                                     Text::UserEntry4, Text::UserEntry5, Text::UserEntry6,
                                     Text::UserEntry7, Text::UserEntry8, Text::UserEntry9};
constexpr struct {
    const char *field, *name;
    TextEntry label;
} messages[] = {
    {"DrvrMsg", "txtDriverMsg", Text::DriverMessage},
    {"VehcMsg", "txtVechicle", Text::VehicleMessage},
    {"CardMsg", "txtCardMsg", Text::CardMessage},
};
}  // namespace

frmUserPrompts::frmUserPrompts(const Database &db, DataSource &transactions, bool editable, QWidget *parent)
    : Form("frmUserPrompts", text(Text::UserPromptsTitle), parent),
      m_db(db),
      m_transactions(transactions),
      m_editable(editable) {
    LayoutItems items;
    for (int slot = 0; slot < int(std::size(unusedSlots)); ++slot) items.push_back(answerBox(slot));
    for (const auto &[field, name, label] : messages)
        items.push_back(box(name, text(label), transactions.rows()[field].toString(), {field}));

    LayoutItem cancel = cancelButton("cmdCancel", text(Text::Cancel));
    items.push_back(buttons({
        okButton("cmdOK", text(Text::OK),
                 [this] {
                     // OK closes at once if nothing is unsaved, as after Apply, and otherwise only
                     // when the save succeeds, so that a failure keeps what was typed.
                     if (!fields().changed() || SaveTheForm()) accept();
                 }),
        editable ? cancel : cancel.disabled(),
        button("CmdApply", text(Text::Apply), [this] { SaveTheForm(); }).disabled().to(m_apply),
    }));
    setContent(column(items));
    fields().letEnterPressOK();
    m_boxes.front().control->selectAll();
    connect(&fields(), &Fields::edited, this, [this] { m_apply->setEnabled(true); });
}

frmUserPrompts::~frmUserPrompts() {
    m_transactions.cancel();  // what a failed save has left
}

/// An answer is stored as its prompt's id, a separator and the text. Where the id is unknown, all of it is
/// shown.
LayoutItem frmUserPrompts::answerBox(int slot) {
    const QString name = "txtUserEntry" + QString::number(slot),
                  field = "UserEntry" + QString::number(slot + 1);
    const Value entry = m_transactions.rows()[field];
    if (entry.isNull()) return box(name, text(unusedSlots[slot]), {}, {field});

    // For example, A-1234 gives the id A, shows 1234 and keeps A- as the prefix that saving puts
    // back. An ampersand in the prompt is doubled so that the label shows it instead of making a
    // shortcut of it.
    const QString stored = entry.toString(), id = stored.left(1);
    QString prompt = GetCurrentCaption(id);
    if (!prompt.isEmpty())
        return box(name, prompt.replace('&', "&&") + ':', stored.mid(2),
                   {.field = field, .prefix = id + '-'});
    showMessage(parentWidget(), "The Prompt Id " + id + " cannot be found in prompts table");
    return box(name, "Unknown Id:", stored, {field});
}

// The control must be set before the Box is copied into m_boxes, or saving would have no control
// to read. A Null field gets a disabled box even in an editable form, so an answer can be changed
// but not added where there was none.
LayoutItem frmUserPrompts::box(const QString &name, const QString &label, const QString &shown, Box box) {
    LayoutItem item = textField(name, label).keys(Keys::AlphaNum).width(32).to(box.control);
    box.control->setText(shown);
    m_boxes.push_back(box);
    if (m_transactions.rows()[box.field].isNull()) return item.disabled();
    return m_editable ? item : item.readOnly();
}

// The binary comparison keeps ids apart that differ only in case. An empty result means an unknown
// id to answerBox().
QString frmUserPrompts::GetCurrentCaption(const QString &promptId) const {
    return m_db.value("SELECT Prompt FROM Prompts WHERE PromptId = ? COLLATE BINARY", promptId).toString();
}

bool frmUserPrompts::SaveTheForm() {
    try {
        const QStringList changedElsewhere = m_transactions.rows().editAgain();
        for (const Box &box : m_boxes) {
            if (!box.control->isModified()) continue;
            // Only a clash in a box that was edited here is refused; changes made elsewhere to
            // other fields don't matter.
            if (changedElsewhere.contains(box.field))
                throw Error(ErrorNumber::RecordChanged, "Somebody else has changed this answer meanwhile.");
            const QString entered = box.control->text();
            // An emptied answer becomes Null, so that no bare prefix is left behind.
            m_transactions.rows()[box.field] = entered.isEmpty() ? Value() : Value(box.prefix + entered);
        }
        m_transactions.save();
    } catch (const Error &error) {
        if (error.number() == ErrorNumber::RecordChanged)
            tellThatRecordIsChanged(this);
        else
            showErrors("frmUserPrompts/SaveTheForm", [&] { throw error; });
        return false;
    }
    fields().setChanged(false);
    m_apply->setEnabled(false);
    return true;
}

}  // namespace console
