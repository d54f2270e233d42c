#pragma once

#include "captionedfields.h"
#include "platform/database/database.h"

class QComboBox;
class QWidget;

namespace console {

/// What the tabs of the record editor do alike: lists that offer the records of other tabs, and captions
/// that the operator has chosen.
class TWUtility {
public:
    explicit TWUtility(const Database &db) : m_db(db) {}

    /// The records of one tab that a list on another one offers. Its entries' data are the records' keys.
    enum class Offer { Sites, DriverCards, VehicleCards };   // single cards count as drivers'
    void LoadMyListBox(QComboBox &list, Offer offer) const;  // what was chosen stays chosen
    static void AddItemToListBox(QComboBox &list, Offer offer, const QString &key, const QString &name = {});

    /// The button that shows what was answered at a pump is of use for a transaction with answers.
    static void SetTransCmdButtons(const Recordset &transactions, QWidget &userPrompts);

    /// Puts the operator's own words into the labels of the editor and the caption of the main window.
    void UpdateSomeCaptions(const CaptionedFields &fields, QWidget &mainWindow) const;

private:
    Database m_db;
};

}  // namespace console
