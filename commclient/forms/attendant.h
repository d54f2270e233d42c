#pragma once

#include "commclient/core/serverlink.h"
#include "frmutil.h"

#include <memory>

namespace commclient {

/// Stands between an operator and the link: lets them choose, asks before a connection is given up, and
/// tells how a command went.
class Attendant : public QObject {
    Q_OBJECT
public:
    explicit Attendant(ServerLink &link);
    ~Attendant() override;

    void take(const Command &command, bool showForm);
    bool isAsking() const { return m_held.has_value(); }
    void dismiss();         // the command that isn't started yet is cancelled
    void showForm() const;  // where there is one, in front of the other windows
    void tell(const QString &news, QMessageBox::Icon icon);

signals:
    void ended(const commclient::Result &result);  // a command that never came to the link

private:
    void openForm();
    void closeForm();
    void confirm();
    void report(const Result &result);

    ServerLink &m_link;
    std::optional<Command> m_held;  // while the operator decides
    bool m_started = false;         // the command under way was started here
    std::unique_ptr<frmUtil> m_form;
};

}  // namespace commclient
