#include "commclient/twcomdll.h"
#include "converter/transmute.h"
#include "platform/system/component.h"
#include "reports/client/reporterlink.h"
#include "scheduler/core/engine.h"
#include "scheduler/core/files.h"

#include <QApplication>

using namespace scheduler;

namespace {
class HurriedClock : public Clock {
    void callLater(std::chrono::milliseconds delay, std::function<void()> call) override {
        Clock::callLater(delay / 200, std::move(call));
    }
};
}  // namespace

/// hurried_scheduler FOLDER: the engine with the real components, but without minutes of waiting. It runs
/// what is due and ends when nothing is left to wait for.
int main(int argc, char **argv) {
    const QApplication application(argc, argv);
    const Files files{QApplication::arguments().value(1), "HFW.mdb"};
    HurriedClock clock;
    const auto client = createComponent<TWComDLL>();
    client->CommandProcesserOwnerShip = "KELT";
    ReporterLink reporter;
    Schedule schedule(files.SchedDBPath, clock);
    Engine engine(schedule, {clock, *client, reporter, createComponent<Transmute>, files.ErrLogPath});
    const auto endWhenIdle = [&] {
        if (engine.state() == Engine::Idle) QApplication::exit();
    };
    QObject::connect(&engine, &Engine::stateChanged, &engine, endWhenIdle, Qt::QueuedConnection);
    engine.start(clock.now().addDays(-1));
    return QApplication::exec();
}
