/*
 * Moves incomplete transactions that have become valid into Transactions and leaves the others
 * with a reason. ImportIncomplete runs the whole job in one database transaction and hands over
 * the rows in rowid order. For each row, MoveIncompleteRecord settles the account, looks for a
 * reason to keep it, completes the changed fields, then inserts the copy and deletes the original.
 * The use of cards is noted in the fleet along the way and saved once after the last row, before
 * the commit.
 */
#include "archivedrows.h"
#include "domain/economyreason.h"
#include "domain/sale.h"
#include "fuelling.h"
#include "importjob.h"
#include "messages.h"
#include "odometer.h"
#include "platform/database/schema.h"

#include <cmath>

namespace converter {

namespace {
/// What a transaction takes over from its incomplete record in another form; the rest is copied.
struct Completed {
    Value date, pump, qty, ppg, transTotal, acctNum, basicAcctNum, drvrName, vehcName;
    Value odometer, badOd, odReason, mpg;
    Value networkTrans, importSource, importDate;
};
// The position in this table is the number of the SQL parameter: Date is ?1, ImportDate ?16. The
// values must be bound in the same order, with the rowid behind them as ?17.
constexpr std::pair<const char *, Value Completed::*> completedFields[] = {
    {"Date", &Completed::date},
    {"Pump", &Completed::pump},
    {"Qty", &Completed::qty},
    {"PPG", &Completed::ppg},
    {"TransTotal", &Completed::transTotal},
    {"AcctNum", &Completed::acctNum},
    {"BasicAcctNum", &Completed::basicAcctNum},
    {"DrvrName", &Completed::drvrName},
    {"VehcName", &Completed::vehcName},
    {"Odometer", &Completed::odometer},
    {"BadOd", &Completed::badOd},
    {"ODReason", &Completed::odReason},
    {"MPG", &Completed::mpg},
    {"NetworkTrans", &Completed::networkTrans},
    {"ImportSource", &Completed::importSource},
    {"ImportDate", &Completed::importDate},
};

/// Copies the record with the rowid that follows the completed fields.
QString moveStatement(const Database &db) {
    QStringList names, values;
    // Only columns that both tables have are copied. A completed field whose column is missing
    // from either of them is left out of the statement, though its value is still bound.
    for (const Row &row : db.read("SELECT name FROM pragma_table_info('Transactions')"
                                  " WHERE name IN (SELECT name FROM pragma_table_info('TransIncomplete'))")) {
        const QString name = row[0].toString();
        names << quotedName(name);
        values << names.last();
        for (size_t i = 0; i < std::size(completedFields); ++i)
            if (name == completedFields[i].first) values.last() = QString("?%1").arg(i + 1);
    }
    return QString(
               "INSERT INTO Transactions (%1) SELECT %2 FROM TransIncomplete WHERE rowid = ?%3"
               " ON CONFLICT DO NOTHING")
        .arg(names.join(", "), values.join(", "))
        .arg(std::size(completedFields) + 1);
}

/// The failure with the record that it is about, for the operator, who has to mend or delete that.
Error atRecord(const Error &error, const Row &row) {
    return Error(error.number(), QString("%1\nIncomplete transaction %2 of site %3, %4, card %5")
                                     .arg(error.text(), row["TransNum"].toString(), row["SiteID"].toString(),
                                          row["Date"].toString(), row["Card1"].toString()));
}

class IncompleteImport {
public:
    // The settings, the move statement and the import date are fetched once, so all records of a
    // run share them. The job is held by reference and has to outlive this object.
    IncompleteImport(const ImportJob &job, const Database &db)
        : m_job(job),
          m_db(db),
          m_settings(GetSystemSettings(db)),
          m_products(db),
          m_fleet(db),
          m_archived(job, db),
          m_move(moveStatement(db)),
          m_importDate(QDateTime::currentDateTime()) {}

    ImportSummary::Kind MoveIncompleteRecord(const Row &row);
    void save() { m_fleet.save(); }

private:
    struct Account {
        QString number;  // "?" where none is known
        QString given;   // as the site's controller knows it
    };
    Account accountOf(const Row &row);
    QString reasonFor(const Row &row, bool network, const Account &account);
    Value nameOf(const Value &recorded, const QString &card);
    bool checkOdometer(const Row &row, Completed &completed);  // True: the reading is one for the card
    void keep(const Row &row, const QString &reason);

    const ImportJob &m_job;
    Database m_db;
    const SystemSettings m_settings;
    const ProductFlags m_products;
    Fleet m_fleet;
    const ArchivedRows m_archived;
    const QString m_move;
    const Value m_importDate;
};

// Tries to move one record and tells how to count it. The order matters: the reason is settled
// before anything is computed, and the original is deleted only after its copy is stored.
ImportSummary::Kind IncompleteImport::MoveIncompleteRecord(const Row &row) {
    const QString card1 = row["Card1"].toString(), card2 = row["Card2"].toString();
    const bool checking = !m_job.IgnoreCardAccountChecking;
    const bool network = m_fleet.IsNetworkCardTrans(row["DrvrName"].toString(), card1);
    // Stays empty for network cards and where checking is off; AcctNum is then left unset.
    const Account account = checking && !network ? accountOf(row) : Account();
    if (const QString reason = reasonFor(row, network, account); !reason.isEmpty()) {
        keep(row, reason);
        return ImportSummary::Unsuccessful;
    }

    // Thousandths as a whole number: 12.345 becomes 12345. The rounding absorbs the binary error
    // of the product.
    const qint64 quantity = std::llround(row["Qty"].toDouble() * 1000);
    // The record stays where it is, with its reason untouched, and counts only in the total. A
    // quantity of 0.0004 also ends up here.
    if (quantity == 0) return ImportSummary::Other;
    const Sale sale = saleOf(quantity, std::llround(row["PPG"].toDouble() * 1000));
    const QTime time = row["Time"].toTime();
    // Seconds are dropped, so 13:45:30 becomes 13:45; this moment is also used to look for an
    // archived duplicate.
    const Moment date{row["Date"].toDate(), QTime(time.hour(), time.minute())};
    const QString pump = row["Pump"].toString(), basicAcctNum = row["BasicAcctNum"].toString();

    Completed completed;
    completed.date = date;
    // A pump of two characters gets a 1 in front: "05" becomes "105". Other lengths are copied.
    completed.pump = pump.size() == 2 ? '1' + pump : row["Pump"];
    completed.qty = sale.qty;
    completed.ppg = sale.ppg;
    completed.transTotal = sale.transTotal;
    if (!account.number.isEmpty())
        completed.acctNum = account.number == "?" ? '?' + account.given : account.number;
    // AcctNum steps in only where checking is off and the record has no BasicAcctNum.
    completed.basicAcctNum = checking || !basicAcctNum.isEmpty() ? row["BasicAcctNum"] : row["AcctNum"];
    completed.drvrName = network ? row["DrvrName"] : nameOf(row["DrvrName"], card1);
    completed.vehcName = network ? row["VehcName"] : nameOf(row["VehcName"], card2);
    completed.networkTrans = network;
    completed.importSource = 'I' + row["ImportSource"].toString().left(1);
    completed.importDate = m_importDate;
    // These are the recorded values, which network transactions keep. For the others
    // checkOdometer() overrides them, so it has to run before the values are collected below.
    completed.odometer = row["Odometer"];
    completed.badOd = row["BadOd"];
    completed.odReason = row["ODReason"];
    completed.mpg = row["MPG"];
    const bool readingCounts = !network && checkOdometer(row, completed);

    std::vector<Value> values;
    for (const auto &[name, value] : completedFields) values.push_back(completed.*value);
    values.push_back(row["rowid"]);
    // An archived match skips the insert. Otherwise an insert that meets a conflict adds no row,
    // which is read here as a duplicate too.
    if (m_archived.hasFuelling({row["SiteID"], date, row["TransNum"]}) || !m_db.executeWith(m_move, values)) {
        keep(row, text(Text::WouldDuplicate));
        return ImportSummary::Duplicate;
    }
    m_db.execute("DELETE FROM TransIncomplete WHERE rowid = ?", row["rowid"]);
    const QString reading = readingCounts ? completed.odometer.toString() : QString();
    // Only a moved record is noted, and its reading is empty where checkOdometer() refused it.
    if (checking && !network) m_fleet.noteUse({card1, card2, account.number, date, reading});
    return ImportSummary::Successful;
}

// A recorded account that exists is taken as it is. One like "?123" passes 123 on as the given
// number, and the account is then looked up by the cards. Without UseAcctsOnSys the recorded
// number is ignored altogether.
IncompleteImport::Account IncompleteImport::accountOf(const Row &row) {
    const QString number = m_settings.UseAcctsOnSys ? row["AcctNum"].toString() : QString();
    const QString given = number.startsWith('?') ? number.mid(1) : QString();
    if (!number.isEmpty() && !number.startsWith('?') && m_fleet.AccountExists(number)) return {number, {}};
    return {m_fleet.GetTransAcctNum(row["Card1"].toString(), row["Card2"].toString(),
                                    m_settings.UseAcctsOnSys, given),
            given};
}

/// Why the record stays incomplete; empty where it has become complete.
QString IncompleteImport::reasonFor(const Row &row, bool network, const Account &account) {
    constexpr std::pair<const char *, TextEntry> required[] = {
        {"Date", Text::MissingDate},   {"Time", Text::MissingDate},      {"TransNum", Text::MissingTransNum},
        {"Card1", Text::MissingCard1}, {"ProdId", Text::MissingProduct}, {"Qty", Text::MissingQuantity}};
    // The first missing field decides the reason. A quantity of 0 is not missing and is dealt with
    // by the caller.
    for (const auto &[field, reason] : required)
        if (row[field].isEmpty()) return text(reason);

    const QString siteId = row["SiteID"].toString();
    if (m_db.value("SELECT 1 FROM Site WHERE SiteId = ?", siteId).isNull())
        return text(Text::UnknownSite) + ": " + siteId;
    // Network transactions skip the check of the owner, but not those of the fields and the site
    // above.
    if (network || m_job.IgnoreCardAccountChecking) return {};
    return unknownOwner(m_fleet, row["Card1"].toString(), row["Card2"].toString(), account.number,
                        account.given);
}

/// The card's, where the site's controller records no names.
Value IncompleteImport::nameOf(const Value &recorded, const QString &card) {
    const Fleet::Card *known = m_fleet.card(card);
    return recorded.isEmpty() && known && !known->shortName.isEmpty() ? known->shortName : recorded;
}

bool IncompleteImport::checkOdometer(const Row &row, Completed &completed) {
    QString reading = row["Odometer"].toString();
    // The recorded flag is judged afresh, while a recorded ODReason stands unless it is replaced
    // below.
    completed.badOd = false;
    if (!reading.isEmpty()) {
        const int reason = GetBadOdometerReason(reading, m_settings);
        completed.odometer = reading;
        if (reason > 0) {
            completed.badOd = true;
            completed.odReason = reason;
        }
    }
    // Has to come after the check of the reading, as it overrides that result: without fuel that
    // counts for the economy, even a bad reading is not flagged.
    if (!m_products.affectsMPG(row["ProdId"].toString())) {
        completed.badOd = false;
        completed.odReason = EconomyReason::NoFuel;
        completed.mpg = {};
    }
    return !reading.isEmpty() && !completed.badOd.toBool() &&
           completed.odReason.toInt() != EconomyReason::NoFuel;
}

// Leaves the record in TransIncomplete with its new reason and takes back its ManualFix mark.
void IncompleteImport::keep(const Row &row, const QString &reason) {
    m_db.execute("UPDATE TransIncomplete SET Reason = ?, ManualFix = FALSE WHERE rowid = ?", reason,
                 row["rowid"]);
}
}  // namespace

ImportResult ImportIncomplete(const ImportJob &job, Progress &progress) {
    job.log("Import from TrIncomplete table to Transactions table (database " + job.database() +
            ") started...");
    try {
        Workspace workspace("UndoChangesIfCancelOrError" +
                            QDateTime::currentDateTime().toString(Qt::ISODate));
        Transaction transaction(workspace);
        Database db = workspace.open(job.database());
        ImportSummary summary;
        const qint64 count = db.value("SELECT count(*) FROM TransIncomplete").toLongLong();
        // An empty table is a success: the summary row of zeros is committed as well.
        if (count == 0) {
            job.log("OK, but... nothing to import, TrIncomplete is empty!");
            WriteSummaryRecord(job, db, summary);
            transaction.commit();
            return {};
        }

        progress.setFromTo(text(Text::FromIncomplete));
        progress.start(count);
        IncompleteImport import(job, db);
        // The rowid is named because * alone doesn't deliver it, and the later UPDATE, INSERT and
        // DELETE find the record by it.
        for (const Row &row : db.read("SELECT rowid, * FROM TransIncomplete ORDER BY rowid")) {
            // Leaves through the outer catch without a commit, so the records moved so far are
            // back in TransIncomplete.
            if (progress.cancelRequested()) throw failure(Text::Cancelled);
            try {
                summary.count(import.MoveIncompleteRecord(row));
            } catch (const Error &error) {
                job.log("Error during Transactions Import: " + numberAndText(error) +
                        "; when processing record from TrIncomplete: " + row["TextRec"].toString());
                // One record that throws ends the whole run, and the moves before it are not
                // committed. The log gets the raw record, the operator a text that names it.
                return failed(atRecord(error, row));
            }
            // Takes the total so far, not a step; each record raises it by one, whatever became of
            // it.
            progress.advance(summary.records());
        }
        import.save();
        // Written before the commit, so that the summary row stands or falls with the moves it
        // counts.
        WriteSummaryRecord(job, db, summary);
        transaction.commit();
        job.log("Transactions Import completed.");
        return {};
    } catch (const Error &error) {
        // A cancel is the user's wish and not logged as an error, but the result still carries its
        // number.
        if (error.number() != Text::Cancelled.number)
            job.log("General Error during Transactions Import: " + numberAndText(error));
        return failed(error);
    }
}

}  // namespace converter
