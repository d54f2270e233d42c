/*
 * Builds the controls that show a card or the defaults of a card type, binds them to record fields
 * and checks what was typed. layout() has to run first, because it sets the control pointers that
 * the other methods use without testing them. bind() then chooses between the fields of a card and
 * those of the defaults, and arrangeFor() enables what suits the state and the card type. It also
 * stores that state in m_showing, from which check() decides which rules apply.
 */
#include "cardfields.h"

#include "cardrecords.h"
#include "domain/systemsettings.h"
#include "platform/forms/messages.h"
#include "texts/console/cards.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <utility>

namespace console {

constexpr int NumberDigits = 4;

// Moves the cursor after the message rather than before it, since the message box takes the focus
// while it is open. The result is false so that a check can return the call directly.
static bool refuse(QWidget *field, const QString &message,
                   QMessageBox::Icon icon = QMessageBox::Information) {
    QApplication::beep();
    showMessage(field, message, icon);
    returnTo(field);
    return false;
}

// The page becomes the QObject parent of the code lists and deletes them, so this class must not.
CardFields::CardFields(const TabContext &context, QWidget *page)
    : m_db(context.db), m_codes(new CodeLists(context, page)) {}

LayoutItem CardFields::layout(const std::function<void()> &applyToAll) {
    const auto whole = [](const char *name, TextEntry label, int limit, const char *field) {
        return textField(name, text(label), limit).wholeNumber().bind(field);
    };
    const auto amount = [](const char *name, TextEntry label, int limit, const char *field) {
        return textField(name, text(label), limit).decimalNumber().bind(field);
    };
    // Name, short name, odometer and notes get their fields in bind(), because only a card has
    // them and the defaults don't.
    const LayoutItem card = column({
        textField("cardTxtCdNumber", text(Text::CardNumberLabel), NumberDigits)
            .wholeNumber()
            .width(19)
            .bind("CardNumber")
            .check([this] { return tidyNumber(); })
            .to(m_number),
        textField("cardTxtName", text(Text::CardNameLabel), 50).width(19).to(m_name),
        textField("cardTxtShort", text(Text::CardShortNameLabel), 9).keys("[^/]").width(12).to(m_short),
        whole("cardTxtPin", Text::CardPinLabel, 4, "Pin").secret().width(6).to(m_pin),
        amount("cardTxtOdom", Text::CardOdometerLabel, 8, "").to(m_odometer),
        dateField("cardDtpExpDate", text(Text::CardExpiryLabel)).optional().bind("ExpDate").disabled(),
        amount("cardTxtDAlloc", Text::CardDailyLabel, 6, "DailyAlloc").disabled(),
        amount("cardTxtMAlloc", Text::CardMonthlyLabel, 6, "MonthAlloc").disabled(),
    });
    const LayoutItem rules = column({
        m_codes->line(CodeLists::Status, text(Text::CardStatusLabel)),
        m_codes->line(CodeLists::Products, text(Text::CardProductsLabel)),
        m_codes->line(CodeLists::Quantity, text(Text::CardQuantityLabel)),
        m_codes->line(CodeLists::Reasonability, text(Text::CardReasonabilityLabel)),
        textField("cardTxtUser1", text(Text::CardUser1Label), 50).bind("User1").to(m_user1),
        textField("cardTxtUser2", text(Text::CardUser2Label), 50).bind("User2").to(m_user2),
        whole("cardTxtEstMPG", Text::CardEstimateLabel, 2, "EstMPG").to(m_estimate),
        row({whole("cardTxtMPGRange", Text::CardRangeLabel, 3, "MPGRange").to(m_range),
             button("CardCmdAppToAll", text(Text::ApplyToAllCards), applyToAll).to(m_applyToAll)}),
    });
    // Needed only until the box is ticked below, so no member keeps it.
    QCheckBox *isR410;
    const LayoutItem switches = column({
        group("transFraCSInfo", text(Text::CardSwitches),
              {
                  checkBox("cardChkOdom", text(Text::CardAllowsOdometer))
                      .bind("OdomEntry")
                      .to(m_allowsOdometer),
                  checkBox("cardChkMisc", text(Text::CardAllowsMisc)).bind("MiscEntry").to(m_allowsMisc),
                  checkBox("cardChkLang", text(Text::CardSecondLanguage)).bind("SecondLanguage").disabled(),
                  checkBox("cardChkUpdate", text(Text::CardUpdateSwitch)).bind("Update").disabled(),
                  checkBox("cardChkR410", text(Text::CardIsR410)).disabled().to(isR410),
              }),
        column({notesField("cardTxtMemo", text(Text::CardNotesLabel)).to(m_notes)}),
    });
    isR410->setChecked(true);
    // CodeLists::setEnabled() passes over this list, so what is set here lasts through every later
    // arrangeFor().
    m_codes->list(CodeLists::Reasonability)->setEnabled(false);
    // The lists exist only once line() has made them; LoadListBoxes() skips those that don't.
    m_codes->LoadListBoxes();
    // The cursor goes to the end, so that typing continues the prefix that the defaults give a new number. An
    // entry that was refused stays selected.
    QObject::connect(qApp, &QApplication::focusChanged, m_number,
                     [number = m_number](QWidget *, QWidget *now) {
                         // An untouched "12" is a prefix and gets the cursor behind it. The length
                         // test also rules out an entry that tidyNumber() has padded, which has at
                         // least 4 digits.
                         const bool isPrefix = !number->isModified() && number->text().size() < NumberDigits;
                         if (now == number && isPrefix) number->end(false);
                     });
    return row({card, rules, switches});
}

// Points the same controls at a card or at the defaults. It empties four of them on the way, so
// values have to be shown after this call, not before.
void CardFields::bind(Fields &fields, bool toDefaults) const {
    const std::pair<QWidget *, const char *> ofCardsOnly[] = {
        {m_name, "Name"}, {m_short, "ShortName"}, {m_odometer, "Odometer"}, {m_notes, "Memo"}};
    for (const auto &[control, field] : ofCardsOnly) {
        fields.bind(control, toDefaults ? "" : field);
        // Without this, the defaults would still show the name or notes of the card that was there
        // before.
        setControlValue(control, {});
    }
    // The defaults keep this code in a column with another name than the one in the card table.
    fields.bind(m_codes->list(CodeLists::Reasonability), toDefaults ? "Reasonability" : "ReasonCode");
}

// The estimate, its range and the button that copies both to other cards make sense only together,
// so one setting shows or hides all three.
void CardFields::follow(const SystemSettings &settings) const {
    for (QWidget *control : std::initializer_list<QWidget *>{m_estimate, m_range, m_applyToAll})
        control->setVisible(settings.BadOd_EstMPG);
}

void CardFields::addCaptioned(CaptionedFields &fields) const {
    fields.CrdUser1 = m_user1;
    fields.CrdUser2 = m_user2;
}

static void enable(std::initializer_list<QWidget *> controls, bool enabled) {
    for (QWidget *control : controls) control->setEnabled(enabled);
}

// Vehicle cards ("V") have no PIN, and driver cards ("D") have no odometer and so no fuel economy
// either. For a new "D" card the PIN can be typed, while odometer, estimate and range are
// disabled. cardTabLoadCardDefault() and applyFuelEconomyToAll() make the same distinctions and
// have to change along with this.
void CardFields::arrangeFor(Showing showing, const QString &cardType) {
    // The former state is kept for the focus rule at the end, which needs to know whether the
    // defaults were already showing.
    const Showing before = std::exchange(m_showing, showing);
    const bool any = showing != Nothing, isCard = any && showing != Defaults;
    const bool hasPin = cardType != "V", hasOdometer = cardType != "D";
    // The number of a stored card can't be changed here; in the defaults it is the prefix for new
    // ones.
    m_number->setEnabled(showing == NewCard || showing == Defaults);
    enable({m_name, m_short, m_notes}, isCard);
    enable({m_user1, m_user2, m_allowsMisc}, any);
    enable({m_estimate, m_range, m_applyToAll, m_allowsOdometer}, any && hasOdometer);
    m_odometer->setEnabled(isCard && hasOdometer);
    m_pin->setEnabled(any && hasPin);
    m_codes->setEnabled(any);
    labelOf(m_codes->list(CodeLists::Reasonability))->setEnabled(false);
    // Each new card starts at its number. The defaults take the focus only when they are entered,
    // so arranging them again leaves the cursor where it is.
    if (showing == NewCard || (showing == Defaults && before != Defaults)) m_number->setFocus();
}

// ---- Checks ----

bool CardFields::tidyNumber() {
    // Only a typed number is padded. A prefix "12" from the defaults would otherwise turn into
    // "0012" before the operator could continue it. As a field check this refuses nothing; it only
    // rewrites.
    if (m_number->isModified()) m_number->setText(paddedCardNumber(m_number->text()));
    return true;
}

// Stops at the first fault, so the operator sees one message at a time. The number is tidied first
// because the search for a duplicate compares the text as it would be stored.
bool CardFields::check(const SystemSettings &settings) {
    tidyNumber();
    // Only a new card has its number tested: a stored one would find itself in use, and the
    // defaults hold a mere prefix. An empty TextEntry counts as false and means no fault.
    if (const TextEntry fault =
            m_showing == NewCard ? faultOfCardNumber(m_db, m_number->text(), settings) : TextEntry()) {
        const bool isHint = fault == Text::CardNumberInUse || fault == Text::CardNumberEightOrTen;
        return refuse(m_number, text(fault), isHint ? QMessageBox::Information : QMessageBox::Critical);
    }
    // The defaults have no name, and their name control is empty and disabled.
    if (m_showing != Defaults && m_name->text().isEmpty())
        return refuse(m_name, text(Text::CardNameRequired));
    return checkFuelEconomy();
}

bool CardFields::checkFuelEconomy() const {
    for (TextField *field : {m_estimate, m_range})
        if (!isFuelEconomyValue(field->text())) return refuse(field, "Enter a whole number from 0 to 255.");
    return true;
}

}  // namespace console
