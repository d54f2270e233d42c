#pragma once

#include "reportwindow.h"

#include <optional>

class QPrinter;
class QPushButton;

namespace runner {

/// The preview. It shows the first pages while the others are still being made.
class frmViewReport : public ReportWindow {
    Q_OBJECT
public:
    frmViewReport(const QString &title, std::unique_ptr<QPrinter> printer);
    ~frmViewReport() override;

    void complete(const Pages &pages);
    void dismiss();  // there is no report after all
    bool isPrinting() const { return m_isPrinting; }

signals:
    void aborted();
    void printed();  // or not, as the operator knows

protected:
    bool mayClose(Closing closing) override;

private:
    void print();
    void askAndPrint();
    std::optional<Error> printRange(int first, int last);

    std::unique_ptr<QPrinter> m_printer;
    QPushButton *m_print;
    enum { Loading, Complete, Dismissed } m_state = Loading;
    bool m_isAsking = false;
    bool m_isPrinting = false;
};

}  // namespace runner
