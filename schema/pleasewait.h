#pragma once

#include <QDialog>

class QLabel;

namespace schema {

/// The window that stands on the screen while a database is updated.
class PleaseWait : public QDialog {
public:
    PleaseWait();

    void tell(const QString &text);    // shows it at once, whatever follows
    void finish(const QString &text);  // shows it for two seconds

private:
    QLabel *m_text;
    QLabel *m_wait;
};

}  // namespace schema
