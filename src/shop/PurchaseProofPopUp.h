#pragma once

#include "base/OwnedCallback.h"
#include "toolkit/windows/BasePopUp.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class Booster;

// Asks the player to confirm a purchase for gold. If the purchase fails, the window stays open, so that the player can try again.
class PurchaseProofPopUp : public SingletonDialog<PurchaseProofPopUp, BasePopUp> {
public:
    struct QuestSkip {
        int id = 0, skipPrice = 0;
        std::string giver; // picture of the character who gives the quest, for example "quest_dialog_cat"
    };

    // Asks whether to buy `item`. Calls `bought` after the purchase. Calls `closed` exactly once, even if the window cannot open.
    void askToBuy(Booster& item, OwnedCallback<> bought, OwnedCallback<> closed = {});
    // Asks whether to skip a quest for gold. Calls `confirmed` if the player agrees. This window does not take the gold, so
    // `confirmed` must take it.
    void buyQuest(const QuestSkip& quest, OwnedCallback<> confirmed);
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "PurchaseProofPopUp"; }
    void fillLayout() override;
    void onShow() override;

private:
    bool prepareToOpen();
    void showItem();
    void showQuestToSkip();
    void updatePriceAndAmount();
    void confirm();
    void buyItem();

    std::shared_ptr<Booster> item_; // the item that the player can buy; null: the window asks whether to skip `quest_`
    QuestSkip quest_;
    // The price that the window shows, and the number of boosters that the player gets for this price.
    int price_ = 0, itemCount_ = 0;
    OwnedCallback<> onAccepted_, onClosed_;
};

} // namespace hollyfen
