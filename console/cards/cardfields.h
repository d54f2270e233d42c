#pragma once

#include "cardlists.h"
#include "console/editor/captionedfields.h"

struct SystemSettings;

namespace console {

/// The fields of the Cards tab, which show a card or the defaults of a card type: where they stand, which
/// of them can be changed, and what they must hold.
class CardFields {
public:
    enum Showing { Nothing, StoredCard, NewCard, Defaults };

    CardFields(const TabContext &context, QWidget *page);

    LayoutItem layout(const std::function<void()> &applyToAll);
    void bind(Fields &fields, bool toDefaults) const;
    void follow(const SystemSettings &settings) const;
    void addCaptioned(CaptionedFields &fields) const;
    void arrangeFor(Showing showing, const QString &cardType);
    CodeLists &codes() const { return *m_codes; }

    /// Each tells the operator what is wrong, and takes him there.
    bool check(const SystemSettings &settings);
    bool checkFuelEconomy() const;

    QString estimate() const { return m_estimate->text(); }
    QString range() const { return m_range->text(); }

private:
    bool tidyNumber();

    Database m_db;
    CodeLists *m_codes;
    Showing m_showing = Nothing;
    TextField *m_number, *m_name, *m_short, *m_pin, *m_odometer, *m_estimate, *m_range;
    QWidget *m_notes, *m_applyToAll, *m_user1, *m_user2, *m_allowsOdometer, *m_allowsMisc;
};

}  // namespace console
