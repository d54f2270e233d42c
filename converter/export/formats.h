#pragma once

#include "columns.h"
#include "domain/exportformats.h"

namespace converter {

using Writer = std::unique_ptr<ExportWriter>;

Writer makeWriter(ExportType type, const QString &table);

// Tables as text.
Writer csvWriter(TableWriter::Columns columns);
Writer sdfWriter(TableWriter::Columns columns);
Writer htmlWriter(TableWriter::Columns columns);

// Tables of other programs.
enum class Xbase { DBase, FoxPro };
Writer xbaseWriter(Xbase dialect);
Writer lotusWriter();
Writer excelWriter(const QString &sheet);
Writer paradoxWriter();

// Lines of fixed width, each made for one receiver.
Writer druWriter();
Writer m4Writer();
Writer postmanWriter();
Writer norlandWriter();
Writer briscoWriter();

}  // namespace converter
