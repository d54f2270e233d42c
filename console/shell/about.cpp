/*
 * Fills the shared about box with the console's title, description and version line, and adds a
 * button that opens the module list.
 */
#include "about.h"

#include "common.h"
#include "moduleinfo.h"
#include "texts/console/shell.h"

#include <QApplication>

namespace console {

/// Such as "3.1 (build: 53)".
static QString version() {
    // value() gives an empty string for a missing part, so a version of "3.1" shows as "3.1
    // (build: )" and doesn't fail.
    const QStringList numbers = QApplication::applicationVersion().split('.');
    return QString("%1.%2 (build: %3)").arg(numbers.value(0), numbers.value(1), numbers.value(2));
}

frmAbout::frmAbout(const QString &TheVersionCaption, QWidget *parent)
    : AboutBox({.title = text(Text::AboutTitle),
                .lines = {{"lblDescription", text(Text::AboutDescription)},
                          {"lblVersion", text(Text::Version) + ": " + TheVersionCaption + version()}},
                .ok = text(Text::OK),
                .moreButtons = {button("cmdModules", text(Text::Modules),
                                       [this] { frmModuleInfo(this).exec(); })}},
               parent) {}

}  // namespace console
