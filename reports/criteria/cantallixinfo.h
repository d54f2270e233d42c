#pragma once

#include <QString>

/// Asks the operator for the criteria of a canned report. Make one with createComponent<CanTallixInfo>(),
/// tell it the report's row of CannedControl and call PromptForParameters().
class CanTallixInfo {
public:
    static constexpr const char *Component = "Rubric";
    static constexpr int MenuItemNotSupported = 6669;
    virtual ~CanTallixInfo() = default;

    QString dbPath;  // the folder of the main database with its separator, or the whole path
    QString dbName;

    QString RptName;
    QString GuiLink;     // which dialog, "01" to "08"; any other shows none
    QString MenuItem;    // what the range is of: A accounts, C cards, P products, S sites
    QString CardFilter;  // which cards the range offers

    bool ForcePrint = false;
    QString LastParams;  // an earlier result, from which the dialog starts

    /// Shows the dialog and waits for it. Gives 0, or the number of the failure that kept it from being
    /// shown, which errText then tells.
    virtual int PromptForParameters() = 0;
    /// The parameter string, such as ";C;V;0*;9*"; empty when the operator cancelled.
    virtual QString GetSelectedParams() const = 0;
    QString errText;
};
