#pragma once

#include "layout.h"
#include "messages.h"
#include "platform/system/settings.h"
#include "steps.h"
#include "waits.h"

#include <QCloseEvent>
#include <QDialog>

/// Who wants a window to close.
enum class Closing { ByOperator, ByProgram, BySessionEnd };
Closing whoCloses(const QCloseEvent &event);

/// A dialog or a window with fields. A whole small one:
///
///     class PhoneForm : public Form {
///     public:
///         PhoneForm(Recordset &site, QWidget *parent)
///             : Form("frmPhone", text(Text::DialUpTitle), parent), m_site(site) {
///             setContent(column({
///                 group("fraSite", text(Text::DialingInformation), {
///                     textField("txtName", text(Text::SiteName), 100).bind("Name"),
///                     textField("txtPhone", text(Text::SitePhone), 30).keys(Keys::Phone).bind("Phone1"),
///                 }),
///                 buttons({okButton("cmdOK", text(Text::OK), [this] { save(); }),
///                          cancelButton("cmdCancel", text(Text::Cancel))}),
///             }));
///             rememberPlace(this, consoleSettings, "frmPhone", {2400, 1500});
///             fields().show(m_site);
///         }
///
///     private:
///         void save() {
///             showErrors("frmPhone/save", [this] { fields().store(m_site); m_site.update(); accept(); });
///         }
///         Recordset &m_site;
///     };
class Form : public QDialog {
    Q_OBJECT
public:
    Form(const QString &name, const QString &title, QWidget *parent = nullptr);

    Fields &fields() { return *m_fields; }

    void setVisible(bool visible) override;
    void done(int result) override;

protected:
    void setContent(const LayoutItem &content);

    /// Asked before the form closes; False keeps it open.
    virtual bool mayClose(Closing) { return true; }

    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    Fields *m_fields = nullptr;
    Closing m_closing = Closing::ByProgram;
};

constexpr int TwipsPerPixel = 15;  // 1440 to the inch

/// Puts a window where it stood last, within the screens, and remembers its place whenever it is
/// hidden or closed, unless it is minimised or maximised then. The settings hold the name with "Left" and
/// "Top" in twips. Where a size is given, "Width" and "Height" join them once the operator has changed it.
void rememberPlace(QWidget *window, const Settings &settings, const QString &name, QPoint place,
                   QSize size = {});
