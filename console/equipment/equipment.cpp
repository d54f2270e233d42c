/*
 * Opens the equipment windows on the database at gDBPath. Fuel providers and site gauge data stay
 * open beside the main window, each in an OpenWindow slot that brings an open window forward
 * instead of building a second. The gauge and pump forms run modally and are gone when their call
 * returns. Edits in the provider window are passed on to the record editor, if there is one.
 */
#include "equipment.h"

#include "console/editor/recordnews.h"
#include "console/shell/common.h"
#include "console/shell/formattributes.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/recordeditor.h"
#include "domain/controllers.h"
#include "frmfuelprovider.h"
#include "frmgauge.h"
#include "frmpumpconfiguration.h"
#include "frmsitegaugedata.h"
#include "texts/console/equipment.h"

namespace console {

namespace {
/// The place for a window that stays open beside the others, once, and is listed in the Window menu
/// meanwhile.
class OpenWindow {
public:
    // The QPointer turns null when the window is destroyed elsewhere, so only a window that still
    // exists is deleted.
    ~OpenWindow() { delete m_window; }

    Form *window() const { return m_window; }

    bool bringForward() const {  // False: it isn't open
        if (!m_window) return false;
        m_window->showNormal();
        m_window->raise();
        m_window->activateWindow();
        return true;
    }

    void open(Form *window, bool centred, const std::function<void()> &closed) {
        m_window = window;
        My.GetMorePower(window);
        // The slot is emptied before closed() runs, so the window can be opened anew at once. The
        // window is still emitting its own signal here, hence deleteLater() instead of delete.
        QObject::connect(window, &Form::finished, window, [=, this] {
            My.DistroyThePower();
            m_window.clear();
            window->deleteLater();
            closed();
        });
        if (centred) {
            window->resize(window->sizeHint());
            My.CentreForm();
        }
        window->QWidget::show();
    }

private:
    QPointer<Form> m_window;
    FrmAttributes My;
};

class Windows : public Equipment {
public:
    explicit Windows(frmMain &main) : m_main(main) {}

    void showFuelProviders() override {
        if (m_providers.bringForward()) return;
        showErrors("frmFuelProvider/Form_Load", [this] {
            auto *window = new frmFuelProvider(gWorkspace->open(gDBPath));
            // The editor is looked up at each change, as it may come and go while this window is
            // open.
            QObject::connect(window, &frmFuelProvider::providersChanged, [this] {
                if (RecordEditor *editor = m_main.recordEditor()) emit editor->news().fuelProvidersChanged();
            });
            m_providers.open(window, true,
                             [] { ShowStatusText(text(Text::ProvidersTitle) + " has been closed"); });
            ShowStatusText(text(Text::ProvidersTitle));
        });
    }

    void showSiteGaugeData(const QString &caption) override {
        if (m_gaugeData.bringForward()) return;
        showErrors("frmSiteGaugeData/Form_Load", [&] {
            m_gaugeData.open(new frmSiteGaugeData(gWorkspace->open(gDBPath), caption), false,
                             [this] { m_main.commands().setEnabled(Command::mnuViewGT, true); });
            // Comes after open(), so that the command stays enabled if building the window throws.
            // The closed callback enables it again.
            m_main.commands().setEnabled(Command::mnuViewGT, false);
        });
    }

    void refreshSiteGaugeData() override {
        // The cast of a null window gives null, so nothing happens while the window is closed.
        if (auto *window = qobject_cast<frmSiteGaugeData *>(m_gaugeData.window())) window->refresh();
    }

    void editGauge(const QString &siteId, const QString &siteName, QWidget *owner) override {
        showErrors("frmGauge/LoadForm", [&] {
            // With R410 the form disables its pass-through method.
            frmGauge(gWorkspace->open(gDBPath), siteId, siteName, SystemCode::R410, owner).exec();
        });
    }

    void editPumps(const QString &siteId, const QString &siteName, QWidget *owner) override {
        showErrors("frmPumpConfiguration/LoadForm",
                   [&] { frmPumpConfiguration(gWorkspace->open(gDBPath), siteId, siteName, owner).exec(); });
    }

private:
    frmMain &m_main;
    OpenWindow m_providers, m_gaugeData;
};
}  // namespace

std::unique_ptr<Equipment> makeEquipment(frmMain &main) {
    return std::make_unique<Windows>(main);
}

}  // namespace console
