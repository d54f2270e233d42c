#pragma once

class QWidget;

namespace console {

/// The fields of the record editor whose labels follow the options. Each tab enters its own.
struct CaptionedFields {
    // Named after the columns of UserStrings that hold the operator's words for them.
    QWidget *AcctUser1 = nullptr, *AcctUser2 = nullptr, *AcctUser3 = nullptr, *AcctUser4 = nullptr;
    QWidget *CrdUser1 = nullptr, *CrdUser2 = nullptr;
    QWidget *MiscKBTitle = nullptr;
    QWidget *Crd1Title = nullptr, *Crd2Title = nullptr, *TranCrd1Short = nullptr, *TranCrd2Short = nullptr;

    QWidget *unitPrice = nullptr;
};

}  // namespace console
