/*
 * Gives the two simulated controller models one common dialogue. The base class runs the call,
 * checks the frames and keeps the order of a restore; a model supplies its words and the overrides
 * for its records and cards. Both work on the same forecourt data, which the base class locks
 * around the calls it makes to the protected overrides.
 */
#pragma once

#include "forecourt.h"

#include <memory>
#include <optional>
#include <QByteArrayList>

namespace simsite {

/// The controller's side of the line, as commserver/devices/LINE.md tells it. A model adds its words, the
/// form of its records and its card memory.
class Controller {
public:
    enum Command {
        LogOff,
        Transactions,
        Confirm,
        Clear,
        SystemBackup,
        SystemRestore,
        CardBackup,
        CardRestore,
        Put,
        Finish,
        CardFields,
        UpdateCard,
        Passthrough,
    };
    struct Words {
        QByteArray model;
        QByteArrayList passwordPrompts;
        QByteArray menu, prompt;
        // The keys must be in upper case, since a typed word is converted before it is looked up.
        std::map<QByteArray, Command> commands;
    };

    Controller(Forecourt &forecourt, Words words) : m_forecourt(forecourt), m_words(std::move(words)) {}
    virtual ~Controller() = default;

    void answer(Line &line);  // one call
    virtual std::vector<Card> cards() const = 0;
    virtual std::vector<Account> accounts() const = 0;

protected:
    virtual QByteArrayList transactionsHeader() const { return {}; }
    // A confirmation is matched by this text, so a fuelling must give the same one each time, and
    // different fuellings should differ.
    virtual QByteArray record(const Fuelling &fuelling) const = 0;
    virtual QByteArrayList cardMemory(const QByteArray &bank) const = 0;
    virtual bool restoreCards(const QByteArray &bank, const QByteArrayList &records) = 0;
    // A model that does not override this answers REFUSED.
    virtual bool updateCard(const QByteArray &) { return false; }

    // Held by reference, so the forecourt must outlive the controller.
    Forecourt &m_forecourt;

private:
    // The size of records is also the number of the last one accepted.
    struct Restore {
        Command kind;
        QByteArray bank;
        QByteArrayList records;
    };
    void logOn(Line &line);
    void obey(Line &line, Command command, const QByteArray &argument, std::optional<Restore> &restore);
    bool keepsTransactions() const;
    QByteArrayList list(Command command, const QByteArray &bank) const;
    void send(Line &line, const QByteArrayList &records, int first);
    bool take(Command command, int number, const QByteArray &record, std::optional<Restore> &restore);
    bool confirmUpTo(const QByteArray &last, bool erase);
    QByteArrayList systemMemory() const;
    bool restoreSystem(const QByteArrayList &records);

    const Words m_words;
};

std::unique_ptr<Controller> makeR410(Forecourt &forecourt);
std::unique_ptr<Controller> makeR7300(Forecourt &forecourt);

}  // namespace simsite
