/*
 * Builds the dialog from the first table row that fits the report's GuiLink and MenuItem: a range,
 * a period or both, with the boxes for archive and printer below. The parts are made and filled in
 * the constructor, which is the only place that reads the database. After that preset(), check(),
 * limitDates() and criteria() are passed on to the parts in the order of m_parts, which is also
 * the order of the criteria in the parameter string.
 */
#include "criteriadialog.h"

#include "domain/archive.h"
#include "platform/system/files.h"
#include "ranges.h"
#include "reports/parameters/parameters.h"
#include "texts/criteria/dialog.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

namespace criteria {

namespace {
// Unlisted shows From and To without entries to choose from, Shown lists them, and only Counted
// also makes them criteria.
enum class Range { None, Unlisted, Shown, Counted };

struct Kind {
    const char *GuiLink;
    const char *letters;  // of the MenuItem
    Range range;
    Period period;  // a report with a period can also run on the archive
    TextEntry hint;
};

constexpr Kind kinds[] = {
    {"01", "ACPS", Range::Counted, Period::None, Text::DefaultsHint},
    {"02", "ACPS", Range::Counted, Period::Year, Text::DefaultsHint},
    {"03", "ACPS", Range::Counted, Period::Month, Text::DefaultsHint},
    {"04", "ACPS", Range::Counted, Period::Dates, Text::FromExample},
    {"05", "ACPS", Range::Counted, Period::DatesAndTimes, Text::DefaultsHint},
    {"06", "T", Range::None, Period::DatesAndTimes, Text::TimesHint},
    {"06", "S", Range::None, Period::Days, Text::TimesHint},
    {"07", "ACS", Range::Shown, Period::Year, Text::DefaultsHint},
    {"07", "P", Range::Unlisted, Period::Year, Text::DefaultsHint},
    {"08", "S", Range::None, Period::Reconciled, Text::ReconcileHint},
};

// Doubles as the mark for "no archive": m_archivedUpTo is never earlier, and an unticked archive
// box is enabled only when it is later.
const QDate beforeAllData(1970, 6, 6);

// The last of one or two characters counts. Other lengths give '?', which no row lists, so that
// kindOf() throws.
QChar MenuLetter(const QString &menuItem) {
    return menuItem.size() == 1 || menuItem.size() == 2 ? menuItem.back() : QChar('?');
}

// "06" and "07" have two rows each, told apart by the letter: "07" with P has no list, with A, C
// or S it has one.
const Kind &kindOf(const CanTallixInfo &report) {
    for (const Kind &kind : kinds)
        if (report.GuiLink == kind.GuiLink && QString(kind.letters).contains(MenuLetter(report.MenuItem)))
            return kind;
    throw Error(CanTallixInfo::MenuItemNotSupported, text(Text::MenuItemNotSupported));
}

LayoutItem hint(TextEntry words) {
    QLabel *label;
    const LayoutItem item = plainText("lblHint", text(words)).to(label);
    label->setWordWrap(true);
    label->setContentsMargins(0, 2, 0, 6);
    return item;
}
}  // namespace

// Asked before the dialog is made, so that an unknown GuiLink shows nothing instead of ending in
// kindOf()'s error.
bool CriteriaDialog::exists(const QString &GuiLink) {
    return std::ranges::any_of(kinds, [&](const Kind &kind) { return GuiLink == kind.GuiLink; });
}

CriteriaDialog::CriteriaDialog(const CanTallixInfo &report, QWidget *parent)
    : Form("frmGUILink" + report.GuiLink, report.RptName, parent) {
    const BusyPointer busy;
    const Kind &kind = kindOf(report);
    const QString path = report.dbName.isEmpty() ? report.dbPath : joinPath(report.dbPath, report.dbName);
    Workspace workspace("Criteria");
    const Database db = workspace.open(path, Workspace::ReadOnly);
    m_archivedUpTo = std::max(lastArchiveDate(db), beforeAllData);

    LayoutItems items;
    const auto add = [&](std::unique_ptr<Part> part) {
        items.push_back(column({part->content()}));
        m_parts.push_back(std::move(part));
    };
    // The range has to be added before the period. Remembered criteria are taken off the front in
    // this order, so a swap would read a year as a bound.
    if (kind.range != Range::None) {
        // Can't be null: rows with a range list only A, C, P and S, and RangeKind::of() knows all
        // four.
        const RangeKind &range = *RangeKind::of(MenuLetter(report.MenuItem));
        const std::vector<ListEntry> entries =
            kind.range == Range::Unlisted ? std::vector<ListEntry>() : range.entries(db, report.CardFilter);
        add(rangePart(range, entries, kind.range == Range::Counted));
    }
    items.push_back(hint(kind.hint));
    if (kind.period != Period::None) add(periodPart(kind.period));
    items.push_back(column({checkBox("chkArchive", text(Text::UseArchive)).skipsChecks().to(m_archive),
                            checkBox("chkForce", text(Text::SendToPrinter)).to(m_print)}));
    items.push_back(buttons({okButton("CmdOK", text(Text::OK), [this] { ok(); }).to(m_ok),
                             cancelButton("CmdCancel", text(Text::Cancel))}));
    setContent(column(items));

    // A remembered choice of the archive stays ticked even if the archive is gone, until the operator clears
    // it.
    if (kind.period == Period::None) m_archive->hide();
    m_archive->setChecked(kind.period != Period::None && ReportParameters::from(report.LastParams).archive);
    // Reads the tick just set, so it has to come after it.
    m_archive->setEnabled(m_archive->isChecked() ||
                          (m_archivedUpTo != beforeAllData && fileExists(archivePath(path))));
    connect(m_archive, &QCheckBox::toggled, this, &CriteriaDialog::limitDates);
    preset(report);

    // Named fields pass Enter to eventFilter(). Buttons and the printer box keep their own keys,
    // and the window test leaves out an open drop-down list, where Enter picks an entry.
    for (QWidget *control : findChildren<QWidget *>())
        if (control != m_print && !qobject_cast<QPushButton *>(control) && !control->objectName().isEmpty() &&
            control->window() == this)
            control->installEventFilter(this);
    // The hint wraps, so the height follows from the width.
    const int width = std::max(minimumSizeHint().width(), fontMetrics().horizontalAdvance('0') * 58);
    resize(width, heightForWidth(width));
    if (kind.period != Period::Reconciled) setFixedSize(size());
}

void CriteriaDialog::preset(const CanTallixInfo &report) {
    ReportParameters earlier = ReportParameters::from(report.LastParams);
    m_print->setChecked(earlier.print || report.ForcePrint);
    m_print->setEnabled(!report.ForcePrint);
    // Without earlier parameters the parts keep the values that content() gave them.
    if (!report.LastParams.isEmpty())
        for (const auto &part : m_parts) part->preset(earlier.criteria);
    // The archive box was ticked before its signal was connected, so the first limits are set
    // here.
    limitDates();
}

// Archived data runs up to m_archivedUpTo and current data from that day to today; the day itself
// is in both ranges.
void CriteriaDialog::limitDates() {
    const bool archived = m_archive->isChecked();
    for (const auto &part : m_parts)
        part->limitDates(archived ? beforeAllData : m_archivedUpTo,
                         archived ? m_archivedUpTo : QDate::currentDate());
}

void CriteriaDialog::ok() {
    // Stops at the first part that objects, so the operator gets one message and the focus stays
    // on that entry.
    if (std::ranges::all_of(m_parts, &Part::check)) accept();
}

QString CriteriaDialog::parameters() const {
    ReportParameters chosen{.archive = m_archive->isChecked(), .print = m_print->isChecked()};
    // For "03" this could give ";C;V;0*;9*;2020;5": source, output, both bounds, then year and
    // month.
    for (const auto &part : m_parts) chosen.criteria += part->criteria();
    return chosen.text();
}

/// The defaults are usually right, so Enter is OK here and doesn't move on to the next field.
bool CriteriaDialog::eventFilter(QObject *, QEvent *event) {
    if (event->type() != QEvent::KeyPress) return false;
    const int key = static_cast<QKeyEvent *>(event)->key();
    if (key != Qt::Key_Return && key != Qt::Key_Enter) return false;
    m_ok->click();
    // Swallows the key, so that the field doesn't act on it as well.
    return true;
}

}  // namespace criteria
