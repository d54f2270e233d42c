/*
 * Decides whether a polled fuelling is complete and to whom it belongs, and maps it to the columns
 * of its table. FuellingRules::apply() leads: it finds the account through the Fleet, has
 * reasonFor() look for what is wrong, and then fills in account, odometer flags and names, the
 * last two only for a complete record. The order matters, since each step relies on what the ones
 * before have set. The table of fields then reads the finished Fuelling column by column.
 */
#include "fuelling.h"

#include "domain/economyreason.h"
#include "messages.h"
#include "odometer.h"

namespace converter {

namespace {
using T = Fuelling;

/// Optional texts are left out where they are empty.
Value textOrNull(const QString &text) {
    return text.isEmpty() ? Value() : Value(text);
}

// Each entry pairs a column with the function that reads its value. The lambdas capture nothing,
// so they convert to plain function pointers. Date holds the whole moment and Time repeats its
// time.
constexpr FuellingField fields[] = {
    {"SiteID", [](const T &t) -> Value { return t.siteId; }},
    {"TransNum", [](const T &t) -> Value { return t.transNum; }},
    {"Date", [](const T &t) -> Value { return t.moment; }},
    {"Time", [](const T &t) -> Value { return t.moment.time; }},
    {"TermCode", [](const T &t) -> Value { return t.termCode; }},
    {"SeqNum", [](const T &t) -> Value { return t.seqNum; }},
    {"Card1", [](const T &t) { return textOrNull(t.card1); }},
    {"Card2", [](const T &t) { return textOrNull(t.card2); }},
    {"FltLkUserID", [](const T &t) { return textOrNull(t.fltLkUserID); }},
    {"Pump", [](const T &t) { return textOrNull(t.pump); }},
    {"ProdId", [](const T &t) { return textOrNull(t.prodId); }},
    {"Qty", [](const T &t) -> Value { return t.qty; }},
    {"PPG", [](const T &t) -> Value { return t.ppg; }},
    {"TransTotal", [](const T &t) -> Value { return t.transTotal; }},
    {"BasicAcctNum", [](const T &t) { return textOrNull(t.basicAcctNum); }},
    {"AcctNum", [](const T &t) { return textOrNull(t.acctNum); }},
    {"AcctName", [](const T &t) { return textOrNull(t.acctName); }},
    {"DrvrName", [](const T &t) { return textOrNull(t.drvrName); }},
    {"VehcName", [](const T &t) { return textOrNull(t.vehcName); }},
    {"MiscKB", [](const T &t) { return textOrNull(t.miscKB); }},
    {"Odometer", [](const T &t) { return textOrNull(t.odometer); }},
    {"BadOd", [](const T &t) -> Value { return t.badOd; }},
    {"ODReason", [](const T &t) { return t.odReason ? Value(*t.odReason) : Value(); }},
    {"UserEntry1", [](const T &t) { return textOrNull(t.userEntries[0]); }},
    {"UserEntry2", [](const T &t) { return textOrNull(t.userEntries[1]); }},
    {"UserEntry3", [](const T &t) { return textOrNull(t.userEntries[2]); }},
    {"UserEntry4", [](const T &t) { return textOrNull(t.userEntries[3]); }},
    {"UserEntry5", [](const T &t) { return textOrNull(t.userEntries[4]); }},
    {"UserEntry6", [](const T &t) { return textOrNull(t.userEntries[5]); }},
    {"UserEntry7", [](const T &t) { return textOrNull(t.userEntries[6]); }},
    {"UserEntry8", [](const T &t) { return textOrNull(t.userEntries[7]); }},
    {"UserEntry9", [](const T &t) { return textOrNull(t.userEntries[8]); }},
    {"DrvrMsg", [](const T &t) { return textOrNull(t.drvrMsg); }},
    {"VehcMsg", [](const T &t) { return textOrNull(t.vehcMsg); }},
    {"CardMsg", [](const T &t) { return textOrNull(t.cardMsg); }},
    {"Receipt", [](const T &t) -> Value { return t.receipt; }},
    {"NetworkTrans", [](const T &t) -> Value { return t.networkTrans; }},
    {"ImportSource", [](const T &t) -> Value { return t.importSource; }},
    {"ImportDate", [](const T &t) -> Value { return t.importDate; }},
    {"R410Trans", [](const T &t) -> Value { return t.r410; }},
    {"TextRec", [](const T &t) { return textOrNull(t.textRec); }},
    {"Reason", [](const T &t) { return textOrNull(t.reason); }},
    {"PollDate", [](const T &t) -> Value { return t.pollDate; }},
};
}  // namespace

// The span refers to a constant array of static duration, so it stays valid for the whole run.
std::span<const FuellingField> fuellingFields() {
    return fields;
}

// Flags are kept by position: the first row in the order of ProdId becomes product 01, at index 0.
// The ids therefore have to run from 01 without a gap. LIMIT keeps the index within the array.
ProductFlags::ProductFlags(const Database &db) {
    int read = 0;
    for (const Row &row : db.read("SELECT AffectsMPG FROM Products ORDER BY ProdId LIMIT 32"))
        m_affectsMPG[read++] = row[0].toBool();
    if (read < 32)
        throw Error(ErrorNumber::NoCurrentRecord, "The table Products lacks some of the products 01 to 32.");
}

// A text that isn't a number converts to 0, gives index -1 and throws. "33" has index 32, which
// the constructor doesn't fill, so it gives false; "34" throws.
bool ProductFlags::affectsMPG(const QString &prodId) const {
    const int index = prodId.toInt() - 1;
    if (index < 0 || index >= int(m_affectsMPG.size()))
        throw Error(ErrorNumber::TypeMismatch, text(Text::UnknownProduct).arg(prodId));
    return m_affectsMPG[index];
}

QString unknownOwner(Fleet &fleet, const QString &card1, const QString &card2, const QString &account,
                     const QString &givenAccount) {
    const auto unknown = [](TextEntry what, const QString &number) { return text(what) + ": " + number; };
    if (!fleet.CardExists(card1)) return unknown(Text::UnknownCard1, card1);
    // A second card settles the matter alone: where it is on file, the account isn't looked at any
    // more.
    if (!card2.isEmpty()) return fleet.CardExists(card2) ? QString() : unknown(Text::UnknownCard2, card2);
    return account == "?" ? unknown(Text::UnknownAccount, givenAccount) : QString();
}

void FuellingRules::apply(Fuelling &t, const CaptureLayout &layout, bool hasUserIds) const {
    // Set first, because reasonFor() lets network transactions pass with cards that aren't on
    // file.
    t.networkTrans = fleet.IsNetworkCardTrans(t.drvrName, t.card1);
    // This pointer is used again below; later lookups in the fleet don't invalidate it.
    const Fleet::Card *first = fleet.card(t.card1);
    // After an 'S' card, an entry of at most four characters is the user id. It has to move before
    // the account is sought, or it would be taken for an unknown second card and give "?".
    if (hasUserIds && t.card2.size() <= 4 && first && first->cardType.startsWith('S'))
        std::swap(t.fltLkUserID, t.card2);

    const QString account = ignoreCardAccountChecking
                                ? t.account
                                : fleet.GetTransAcctNum(t.card1, t.card2, settings.UseAcctsOnSys, t.account);
    // The reason is found before the account is stored, as it needs the bare "?" and the account
    // as the record gave it.
    t.reason = reasonFor(t, layout, account);
    const bool complete = t.reason.isEmpty();

    if (t.networkTrans) {
        t.miscKB.clear();
        t.odometer.clear();
    } else {
        if (ignoreCardAccountChecking)
            t.basicAcctNum = account;
        else
            t.acctNum = account == "?" ? account + t.account : account;
        // An unknown account keeps the number that came with the record: "?" and "1234" become
        // "?1234".
        if (complete) checkOdometer(t);
    }
    // An incomplete record stops here, with no names from the cards and no use noted. It also
    // skips checkOdometer(), which throws where the product id can't be read.
    if (!complete) return;

    // Names that the record brings itself are kept; only a layout without 'a' takes them from the
    // cards. A card that isn't on file leaves its name as it was.
    if (!layout.has('a')) {
        if (first) t.drvrName = first->shortName;
        if (const Fleet::Card *second = fleet.card(t.card2)) t.vehcName = second->shortName;
    }
    // A network transaction is stored without an account, so the account's use is noted here.
    if (t.networkTrans && !ignoreCardAccountChecking) fleet.UpdateAccountLastDate(account, t.moment);
}

QString FuellingRules::reasonFor(const Fuelling &t, const CaptureLayout &layout,
                                 const QString &account) const {
    // A field that is missing comes before any doubt about the owner, and it makes a network
    // transaction incomplete too.
    if (const TextEntry missing = layout.missing()) return text(missing);
    if (t.networkTrans || ignoreCardAccountChecking) return {};
    return unknownOwner(fleet, t.card1, t.card2, account, t.account);
}

// An empty odometer isn't bad. The product is tested last because it overrules the reading: a bad
// one with a product that doesn't affect economy ends with badOd false and the reason NoFuel.
void FuellingRules::checkOdometer(Fuelling &t) const {
    if (!t.odometer.isEmpty()) {
        const int reason = GetBadOdometerReason(t.odometer, settings);
        t.badOd = reason > 0;
        if (reason > 0) t.odReason = reason;
    }
    if (!products.affectsMPG(t.prodId)) {
        t.badOd = false;
        t.odReason = EconomyReason::NoFuel;
    }
}

}  // namespace converter
