#include "aboutbox.h"

#include "platform/forms/systeminfo.h"
#include "texts/shared/windows.h"

#include <QIcon>
#include <QLabel>
#include <QPushButton>

namespace Text = shared::Text;

static QLabel *wrapped(const char *name, const QString &text) {
    auto *label = new QLabel(text);
    label->setObjectName(name);
    label->setWordWrap(true);
    return label;
}

static QFrame *separator() {
    auto *line = new QFrame;
    line->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    return line;
}

AboutBox::AboutBox(const Content &content, QWidget *parent) : Form("frmAbout", content.title, parent) {
    auto *picture = new QLabel;
    picture->setObjectName("picIcon");
    picture->setPixmap(QIcon(":/icons/halcyon.svg").pixmap(72));
    LayoutItems lines;
    for (const auto &[name, words] : content.lines) lines.push_back(wrapped(name, words));

    // A copy, as content is const. The system information button goes before the program's own,
    // and OK comes last.
    LayoutItems choices = content.moreButtons;
    // Takes content by value, because the click comes after the constructor has returned and the
    // caller's object may be gone.
    choices.insert(choices.begin(), button("cmdSysInfo", text(Text::SystemInfo), [this, content] {
                       if (!StartSysInfo())
                           showMessage(
                               this, "System Information Is Unavailable At This Time" + content.failurePlace,
                               QMessageBox::Information, content.failureTitle);
                   }));
    QPushButton *ok;
    choices.push_back(cancelButton("cmdOK", content.ok).to(ok));

    setContent(column({row({picture, column(lines)}), separator(),
                       wrapped("lblDisclaimer", text(Text::Copyright)), buttons(choices)}));
    ok->setFocus();
    // The labels wrap, so the height depends on the width and can be asked only once the content
    // is set. Both numbers must stay the same.
    setFixedSize(460, heightForWidth(460));
}
