#pragma once

#include "platform/system/error.h"

/// The converter's texts by number, from data/texts/transmute.txt.
QString message(int id);

/// The failure whose number is that of its text.
inline Error failure(int id, const QString &detail = {}) {
    constexpr int mostInAMessageBox = 1000;
    return Error(id, message(id) + detail.left(mostInAMessageBox));
}

/// The numbers of texts that the code tells apart; the first four are error numbers too.
namespace Message {
enum : int {
    Cancelled = 8500,
    UnrecognizedLine = 8501,
    UnknownSiteInFile = 8502,
    UnexpectedEnd = 8503,
    FileNotFound = 8507,
    UnknownSite = 8509,
    UnknownCard1 = 8510,
    UnknownCard2 = 8511,
    UnknownAccount = 8512,
    MissingDate = 8513,
    MissingTransNum = 8514,
    MissingCard1 = 8515,
    MissingProduct = 8516,
    MissingQuantity = 8517,
    WouldDuplicate = 8518,
    SummaryEmpty = 8560,
    Cancel = 8573,
    From = 8608,
    To = 8609,
    Importing = 8610,
    FromIncomplete = 8614,
    FromGauge = 8618,
    NotCompleted = 8620,
};
}
