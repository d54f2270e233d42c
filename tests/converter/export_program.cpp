#include "converter/export/exportjob.h"

#include <QCoreApplication>

/// export_program DATABASE FILE: exports all transactions as CSV and flags them. A test kills it on the way.
int main(int argc, char *argv[]) {
    QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    Progress progress;
    converter::ExportJob{arguments.value(1), false, {}, 1, arguments.value(2), true}.run(progress);
}
