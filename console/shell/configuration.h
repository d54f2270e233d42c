#pragma once

class QWidget;

namespace console {

struct RegistryInfo;

/// The dialogs of the console's options and code tables, and the archive.
class Configuration {
public:
    virtual ~Configuration() = default;

    virtual void editOptions(QWidget *owner) = 0;
    /// The options dialog while there is no main database: fills in folder and file name, or empties
    /// them when the operator has chosen none.
    virtual void chooseDatabase(RegistryInfo &registry) = 0;

    /// The code-table editor, opened from the main menu on an entry of its list.
    virtual void editCodeTable(int table, QWidget *owner) = 0;
    virtual void archive(QWidget *owner) = 0;
};

}  // namespace console
