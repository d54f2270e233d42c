#pragma once

#include <QDialog>

class QLabel;

/// Tells the operator in two lines what takes a while, from the first tell() for as long as it lives. No
/// other window takes input then, and the operator can't close it.
class WaitWindow : public QDialog {
public:
    enum Stress { UpperLine, LowerLine, BothLines };
    WaitWindow(const QString &name, Stress stress);

    /// It is painted when this returns. An empty lower line is left out.
    void tell(const QString &work, const QString &lowerLine = "Please Wait ...");

    void reject() override {}

private:
    QLabel *m_work;
    QLabel *m_lowerLine;
};
