#pragma once

#include "base/OwnedCall.h"
#include "toolkit/windows/BasePopUp.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Booster;

// Asks the player to confirm a purchase for gold. It can open on any screen and stays open until the purchase is complete.
// `bought` is called before `closed`. If the server refuses the purchase or the player has too little gold, the player can
// confirm again.
class PurchaseProofPopUp : public SingleDialog<PurchaseProofPopUp, BasePopUp> {
public:
    struct QuestSkip {
        int id = 0, skipPrice = 0;
        std::string giver; // such as "quest_dialog_cat"
    };

    // `closed` is called exactly once, even if the window cannot open because a loading screen is shown or the window is already
    // open.
    void proof(Booster& item, OwnedCall<> bought, OwnedCall<> closed = {});
    // Asks whether to skip the quest; `confirmed` must take the gold.
    void buyQuest(const QuestSkip& quest, OwnedCall<> confirmed);
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "PurchaseProofPopUp"; }
    void fill() override;
    void onShow() override;

private:
    bool mayCome();
    void fillItem();
    void fillQuest();
    void showTerms();
    void confirm();

    std::shared_ptr<Booster> item_; // null: the window asks about `quest_`
    QuestSkip quest_;
    int price_ = 0, count_ = 0; // the price and the number of pieces that the window shows
    OwnedCall<> accepted_, closed_;
};

} // namespace hollyfen
