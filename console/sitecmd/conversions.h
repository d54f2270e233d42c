#pragma once

#include "console/shell/command.h"
#include "converterslot.h"

#include <QObject>

namespace console {

class frmMain;
class RecordEditor;

/// The commands that hand their work to the converter, and what the record editor reads again after them.
class Conversions : public QObject {
public:
    Conversions(frmMain &main, ConverterSlot::Maker maker);  // provides their menu items

    void ImportTransactions(int SysType);  // that a poll of such a controller has left
    void importGauge();
    bool buildCardUpdates();  // False: there is nothing fit to send
    void exportTransactions(const char *source, const QString &condition, bool incomplete);

    /// Does it when the record editor shows what was imported, and after the summary that goes with that.
    void afterRefresh(const std::function<void()> &work);

private:
    void importPollFiles();
    void importCaptures(const QStringList &files);
    void importIncomplete();
    void showSummary();
    void migrate();
    void importBanks();
    void calculateMPG();

    void pressedDuring(Command button, const std::function<void()> &work);
    void thenInEditor(const std::function<void(RecordEditor &)> &work);
    void thenShowSummary();

    frmMain &m_main;
    ConverterSlot m_slot;
};

}  // namespace console
