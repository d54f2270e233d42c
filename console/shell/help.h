#pragma once

class QWidget;

/// The pages of the help file, by the numbers under which the programs open them.
enum class HelpContext { StartUp = 3, Contents = 4, DosUsers = 29 };

void showHelp(HelpContext context, QWidget *parent);
