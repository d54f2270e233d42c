/*
 * Shows From and To as lists into which a bound can also be typed. A box may hold a bare key, a
 * pattern such as "12*" or a whole entry with its name; boundOf() reduces each to the bound, which
 * is then checked and, for the criteria, filled up with zeros. content() has to run first, as it
 * creates both boxes.
 */
#include "part.h"
#include "platform/forms/messages.h"
#include "ranges.h"
#include "texts/criteria/dialog.h"

#include <QListView>

namespace criteria {

namespace {
class RangePart : public Part {
public:
    RangePart(const RangeKind &kind, const std::vector<ListEntry> &entries, bool counts)
        : m_kind(kind), m_entries(entries), m_counts(counts) {}

    LayoutItem content() override {
        const LayoutItem boxes =
            column({box("CmbFrom", m_kind.fromLabel, "0*", m_from).tip(text(Text::FromExample)),
                    box("CmbTo", m_kind.toLabel, m_kind.lastOfAll(), m_to).tip(text(Text::ToExample))});
        m_from->lineEdit()->selectAll();  // it has the focus: typing replaces the bound
        return boxes;
    }

    void preset(QStringList &earlier) override {
        // A range that doesn't count put nothing into the string, so it must take nothing: the
        // first entry is then the period's.
        if (m_counts) {
            if (const QString from = take(earlier); !from.isEmpty()) m_from->setEditText(from);
            if (const QString to = take(earlier); !to.isEmpty()) m_to->setEditText(asPattern(to));
        }
        // Setting the text drops the selection, so it is made again for typing to replace the
        // bound.
        m_from->lineEdit()->selectAll();
    }

    QStringList criteria() const override {
        if (!m_counts) return {};
        return {m_kind.filledUp(boundOf(m_from->currentText(), m_entries)),
                m_kind.filledUp(boundOf(m_to->currentText(), m_entries))};
    }

    // To is looked at only when From is in order, so there is at most one message.
    bool check() override { return check(m_from) && check(m_to); }

private:
    LayoutItem box(const QString &name, TextEntry label, const QString &bound, DropDown *&list) {
        // The reference is to m_from or m_to and not to a local, so the handler can use it after
        // this method has returned.
        LayoutItem item = comboBox(name, text(label)).to(list).check([this, &list] { return check(list); });
        static_cast<QListView *>(list->view())->setUniformItemSizes(true);  // fleets have many cards
        QStringList shown;
        for (const ListEntry &entry : m_entries) shown << entry.text;
        list->addItems(shown);
        // Adding entries selects the first one. Clearing that also empties the text, so the bound
        // has to be set afterwards.
        list->setCurrentIndex(-1);
        list->setEditText(bound);
        list->setMinimumContentsLength(28);
        list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);

        auto *field = static_cast<TextField *>(list->lineEdit());
        // Judges the text as it will be without the selection. Otherwise a selected full key, such
        // as "12" for a product, couldn't be typed over.
        field->setKeys([this, field](QChar typed) {
            return m_kind.takesKey(typed,
                                   field->text().remove(field->selectionStart(), field->selectionLength()));
        });
        QObject::connect(field, &QLineEdit::textEdited, field, [field](const QString &entry) {
            // "*5" becomes "5", while a lone "*" stays as it is.
            if (entry.size() < 2 || !entry.startsWith('*')) return;
            field->selectAll();  // typing starts over
            field->insert(entry.mid(1));
        });
        return item;
    }

    bool check(DropDown *list) const {
        const QString bound = boundOf(list->currentText(), m_entries);
        const QString objection = m_kind.objection(bound);
        // An empty bound and a lone "*" are refused too, without a message; only the focus moves
        // there.
        if (objection.isEmpty() && !bound.isEmpty() && bound != "*") return true;
        if (!objection.isEmpty())
            showMessage(list->window(), objection, QMessageBox::Information,
                        text(Text::ValidateError).arg(m_kind.name));
        list->setFocus();
        return false;
    }

    const RangeKind &m_kind;
    // A copy, because the dialog's own list ends with the block that makes this part.
    const std::vector<ListEntry> m_entries;
    const bool m_counts;
    DropDown *m_from = nullptr;
    DropDown *m_to = nullptr;
};
}  // namespace

std::unique_ptr<Part> rangePart(const RangeKind &kind, const std::vector<ListEntry> &entries, bool counts) {
    return std::make_unique<RangePart>(kind, entries, counts);
}

}  // namespace criteria
