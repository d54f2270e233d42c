/*
 * Asks for the corrected amount of a delivery in a modal form and writes it into the recordset.
 * The form itself only reads the delivery; correctDelivery() assigns the fields after OK. It calls
 * neither edit() nor update(), so the caller must have the row in edit and save it afterwards.
 */
#include "frmmodifydelivery.h"

#include "console/shell/common.h"
#include "platform/forms/grid.h"
#include "texts/console/equipment.h"

namespace console {

// Gives "3 - Diesel" for tank 3 with that product. If the lookup fails, the error is logged and
// the tank id stands alone, so the dialog still opens.
static QString fnAddProdNameToTankId(const Database &db, const Value &siteId, const Value &tankId) {
    Value product;
    logErrors("frmModifyDelivery/fnAddProdNameToTankId", [&] {
        product = db.value(
            "SELECT Products.Description FROM SiteTanks JOIN Products ON SiteTanks.ProdID = Products.ProdId"
            " WHERE SiteID = ? AND TankID = ?",
            siteId, tankId);
    });
    return product.isNull() ? tankId.toString() : tankId.toString() + " - " + product.toString();
}

frmModifyDelivery::frmModifyDelivery(const Database &db, Recordset &delivery, const QString &siteName,
                                     QWidget *parent)
    : Form("frmModifyDelivery", text(Text::ModifyDeliveryTitle), parent) {
    const auto ok = [this] {
        // Text that can't be read as a number converts to 0, so it is refused here just like zero
        // and negative amounts.
        if (EnteredDelivery() > 0) return accept();
        showMessage(this, text(Text::DeliveryNotPositive));
        returnTo(m_amount);
    };
    setContent(column({
        plainText("lblSiteTxt", siteName).labelled(text(Text::DeliverySite)),
        plainText("lblTankTxt", fnAddProdNameToTankId(db, delivery["SiteID"], delivery["TankID"]))
            .labelled(text(Text::DeliveryTank)),
        plainText("lblDateTxt", shownText(delivery["DeliveryDate"].toDate()))
            .labelled(text(Text::DeliveryDay)),
        plainText("lblTimeTxt", shownText(delivery["DeliveryTime"])).labelled(text(Text::DeliveryTimeOfDay)),
        textField("edDelivery", text(Text::DeliveryAmount))
            .decimalNumber()
            .keys(Keys::Printable)
            .to(m_amount),
        buttons({okButton("pbOK", text(Text::OK), ok), cancelButton("pbCancel", text(Text::Cancel))}),
    }));
    const double amount = delivery["Delivered"].toDouble();
    m_amount->setText((amount < 0 ? "" : " ") + Value(amount).toString());
}

double frmModifyDelivery::EnteredDelivery() const {
    return m_amount->text().toDouble();
}

void correctDelivery(const Database &db, Recordset &delivery, const QString &siteName, QWidget *parent) {
    frmModifyDelivery form(db, delivery, siteName, parent);
    // Confirming the same amount leaves the row untouched, so it isn't marked as corrected.
    if (form.exec() != QDialog::Accepted || form.EnteredDelivery() == delivery["Delivered"].toDouble())
        return;
    delivery["Delivered"] = form.EnteredDelivery();
    delivery["ChangedOrRecGauge"] = true;
}

}  // namespace console
