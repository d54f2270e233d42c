#include "converter/export/exportjob.h"

#include <csignal>
#include <QCoreApplication>
#include <thread>

/// export_program DATABASE FILE STEP: exports all transactions as CSV and flags them, and is killed when its
/// progress has come to that step.
int main(int argc, char *argv[]) {
    QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    Progress progress;
    const std::jthread killer([&progress, step = arguments.value(3).toInt()] {
        while (progress.value() < step) std::this_thread::sleep_for(std::chrono::microseconds(200));
        std::raise(SIGKILL);
    });
    converter::ExportJob{arguments.value(1), false, {}, 1, arguments.value(2), true}.run(progress);
}
