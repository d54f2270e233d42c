/*
 * Maps a protocol code to what can be done at a site, with its title, its poll log column and
 * whether it sends back a chosen file, by searching a short fixed table.
 */
#include "sitecommands.h"

#include "protocol.h"
#include "texts/domain/sitecommands.h"

using namespace domain;

// Values left out of a row take the defaults of SiteCommand, so just the two restoring rows spell
// out true and the terminal's column stays null.
static constexpr SiteCommand commands[] = {
    {CMD_CAPTURE, Text::PollSite, "TransPoll"},     {CMD_ATG_POLL, Text::PollGauge, "GaugePoll"},
    {CMD_SYS_BACK, Text::SiteBackup, "SysBackup"},  {CMD_SYS_RESTORE, Text::SiteRestore, "SysRestore", true},
    {CMD_CARD_BACK, Text::CardBackup, "Backup"},    {CMD_CARD_RESTORE, Text::CardRestore, "Restore", true},
    {CMD_UPDATE_CARD, Text::UpdateCards, "Update"}, {CMD_OPEN_TERMINAL, Text::OpenTerminal},
};

SiteCommand siteCommand(int code) {
    for (const SiteCommand &command : commands)
        if (command.code == code) return command;
    return {};
}
