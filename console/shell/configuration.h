#pragma once

#include <functional>

class QWidget;

namespace console {

struct RegistryInfo;

/// The dialogs of the console's options, code tables and prompts, the archive and the repricing.
class Configuration {
public:
    /// The entries of the code-table editor's list.
    enum CodeTable { CardStatus, Products, MoreProducts, ProductRestriction, QuantityRestriction };

    virtual ~Configuration() = default;

    virtual void editOptions(QWidget *owner) = 0;
    /// The options dialog while there is no main database: fills in folder and file name, or empties
    /// them when the operator has chosen none.
    virtual void chooseDatabase(RegistryInfo &registry) = 0;

    /// `frmMiscConfig`, opened on a CodeTable. True: a table was saved, so lists of codes are out of date.
    virtual bool editCodeTable(int table, QWidget *owner) = 0;
    /// `frmPmptMsg`, which calls back each time it has stored a prompt.
    virtual void editPrompts(const std::function<void()> &stored, QWidget *owner) = 0;

    virtual void archive(QWidget *owner) = 0;  // `frmArchive`
    virtual bool reprice(QWidget *owner) = 0;  // `frmReprice`; True: transactions may have other prices now
};

}  // namespace console
