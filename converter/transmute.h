#pragma once

#include <QString>

/// The data converter. Make one with createComponent<Transmute>() for each conversion, set what it
/// needs and call one method. The caller's windows stay alive meanwhile, so that Cancel() can be called.
///
/// The methods return 0 when they succeeded or had nothing to do, Cancelled when the operator cancelled and
/// otherwise the number of the failure, which ErrorNumber and ErrorText then tell too.
class Transmute {
public:
    static constexpr const char *Component = "Transmute";
    static constexpr int Cancelled = 8500;
    virtual ~Transmute() = default;

    int ErrorNumber = 0;
    QString ErrorText;

    QString HFWDBPath;  // the folder of the main database
    QString HFWDBName;
    QString TxtFilePath;  // the folder of the file to read, or of the card update files to write
    QString TxtFileName;
    bool ShowFormRequested = true;  // show the windows of the conversion

    bool R410SystemVersion = false;          // R410 card numbers stand in their own form
    bool IgnoreCardAccountChecking = false;  // import transactions of unknown cards and accounts

    QString WhereSQL;            // the transactions to export
    bool UseIncomplete = false;  // export from the incomplete ones
    QString ExportParameters;    // in and out, separated by ";"
    bool ReturnParamsOnly = false;
    bool QuietMode = false;

    bool ImportFromPlusEnabled = true;
    bool ImportFromHalcyonEnabled = true;
    bool ImportFromR410Enabled = true;

    /// Asks the operator whether to end the conversion that runs. True: the operator wants neither, and
    /// the caller should stay open.
    virtual bool Cancel() = 0;

    virtual int ImportIncomplete() = 0;
    /// A file that was imported becomes its own generation "001", of which `NumberOfFilesToKeep` are
    /// kept; with 0 it stays where it is. A failure of that stands in ErrorNumber alone.
    virtual int ImportTransactions(int NumberOfFilesToKeep = 0) = 0;
    virtual int ImportGauge(int NumberOfFilesToKeep = 0) = 0;
    virtual void DisplaySummary() = 0;  // of the imports, where there was any

    virtual int ImportCardsAndAccounts() = 0;
    virtual int ImportR410CardsAndAccounts() = 0;
    /// Without a site: of all sites. After `SitesPassedOver` the files that could be written are ready to be
    /// sent.
    virtual int BuildCardUpdateFiles(const QString &SiteID = {}) = 0;
    static constexpr int SitesPassedOver = 8505;
    virtual int MigrateFromDOS() = 0;
    virtual int ExportTransactions() = 0;
    virtual int CalculateMPG() = 0;
};
