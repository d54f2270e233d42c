#pragma once

#include "cardrecords.h"
#include "console/editor/tabcontext.h"
#include "platform/forms/datasource.h"
#include "platform/forms/form.h"
#include "platform/system/texts.h"

class Grid;
class QCheckBox;
class QLabel;

namespace console {

/// A dialog that lists cards and moves the selected ones somewhere else, or all of them, which closes it.
/// Each move is stored at once.
class CardMoveForm : public Form {
    Q_OBJECT
protected:
    struct Texts {
        const char *name, *command;
        TextEntry title, list, all, move;
    };
    CardMoveForm(const Texts &texts, const TabContext &context, const CardFilter &listed, LayoutItem target,
                 const QString &note, QWidget *parent);

    virtual void moveCards(const CardChoice &cards, const QString &target) = 0;  // within a transaction

    const TabContext m_context;
    DataSource m_cards;
    Grid *m_list;
    DropDown *m_target;

private:
    void run();
    void reload();
    void updateButtons();

    const CardFilter m_listed;
    QCheckBox *m_all;
    QWidget *m_move;
    QLabel *m_placard;  // in front of the list while it is read again
};

/// Moves cards of an account, or maintenance cards, to another account or to none.
class frmReassign : public CardMoveForm {
public:
    frmReassign(const TabContext &context, const CardFilter &listed, QWidget *parent);

private:
    void moveCards(const CardChoice &cards, const QString &account) override;
};

/// Gives cards of one type another one.
class ChngCard : public CardMoveForm {
public:
    ChngCard(const TabContext &context, const CardFilter &listed, const QString &currentCard,
             QWidget *parent);

private:
    void moveCards(const CardChoice &cards, const QString &type) override;
};

}  // namespace console
