#pragma once

#include "columns.h"

namespace converter {

using Writer = std::unique_ptr<ExportWriter>;

/// A type of file that transactions can be exported to.
struct ExportFormat {
    const char *name;  // as the Save As dialog lists it, with its patterns
    Writer (*makeWriter)(const QString &table);
};
/// Stored parameters know a format by its place here: a new one goes to the end.
std::span<const ExportFormat> exportFormats();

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
