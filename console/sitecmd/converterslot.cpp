/*
 * Guards the one converter of the console and lends it to a command for the length of one call.
 * `run` refuses while `gConverter` is set, creates the converter, points it at the database, lets
 * the work use it and gives it up again. Failures that the converter reports go through
 * `tellFailure`, and those that are thrown through `tellBreakdown`, so callers need only look at
 * the outcome.
 */
#include "converterslot.h"

#include "console/shell/commands.h"
#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "platform/database/maintenance.h"
#include "platform/forms/messages.h"
#include "platform/forms/operation.h"
#include "texts/console/sitecmd.h"

#include <QScopeGuard>

namespace console {

namespace {
/// These would close the database and the record editor while a conversion uses them.
const QList<Command> closingTheDatabase = {Command::mnuFileCmpt, Command::mnuFileRepair};

// The failure is logged first, under the converter's source. An import then shows a plain message
// that ends with `during`, unless the database needs repair, which takes precedence.
void tellFailure(const Error &failure, const ConverterSlot::Voice &voice) {
    const bool isImport = !voice.during.isEmpty();
    const QString words = isImport ? failure.text() + "\r\n\n" + voice.during : failure.text();
    writeToErrorLog(Error(failure.number(), words), voice.converterSource);
    if (needsRepair(failure))
        ShowErrorAndLog(Error(failure.number(), words));
    else if (isImport)
        showMessage(nullptr, words);
    else
        ShowErrorAndLog(QString::number(failure.number()), words, true);
}

void tellBreakdown(const Error &error, const ConverterSlot::Voice &voice) {
    writeToErrorLog(error, voice.source);
    // Only a missing component gets a message of its own; during an import it is shown as
    // information rather than as critical.
    if (error.number() != ErrorNumber::ComponentMissing) return ShowErrorAndLog(error);
    showMessage(nullptr, text(Text::TransmuteFile) + ' ' + text(Text::IsMissing),
                voice.during.isEmpty() ? QMessageBox::Critical : QMessageBox::Information);
}
}  // namespace

bool ConverterSlot::refusesAsTaken() {
    if (!gConverter) return false;
    showMessage(nullptr, text(Text::ConversionRunning), QMessageBox::Critical);
    return true;
}

ConverterSlot::Outcome ConverterSlot::run(const Voice &voice, const std::function<int(Transmute &)> &work) {
    // The closing console is checked first, so that it ends quietly instead of showing the
    // refusal.
    if (gClosing || refusesAsTaken()) return Cancelled;
    const Operation operation;
    m_commands.setLocked(closingTheDatabase, true);
    // Works on every way out, exceptions included. It comes after the failure was told, so the
    // converter still counts as taken while that message is open.
    const auto release = qScopeGuard([this] {
        gConverter.reset();
        m_commands.setLocked(closingTheDatabase, false);
    });
    try {
        gConverter = m_maker();
        gConverter->HFWDBPath = gConverter->TxtFilePath = gDBFolder;
        gConverter->HFWDBName = gDBName;
        gConverter->R410SystemVersion = true;
        // The result only tells success, which is 0, from the rest. What went wrong is read from
        // the converter itself.
        if (work(*gConverter) == 0) return Done;
        if (gConverter->ErrorNumber == Transmute::Cancelled) return Cancelled;
        tellFailure(Error(gConverter->ErrorNumber, gConverter->ErrorText), voice);
    } catch (const Error &error) {
        tellBreakdown(error, voice);
    }
    return Failed;
}

}  // namespace console
