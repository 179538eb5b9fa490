#pragma once

#include "base/OwnedCall.h"
#include "toolkit/windows/BasePopUp.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Booster;

// Asks before gold is spent, on any screen. It leaves as the purchase starts, so `bought` may come before or after `closed`.
// While the gold does not suffice it stays under the bank, and can be confirmed afterwards.
class PurchaseProofPopUp : public SingleDialog<PurchaseProofPopUp, BasePopUp> {
public:
    struct QuestSkip {
        int id = 0, skipPrice = 0;
        std::string giver; // "quest_dialog_cat"
    };

    // `closed` runs once, also when it does not come: under the loading screen, or while it asks about something else.
    void proof(Booster& item, OwnedCall<> bought, OwnedCall<> closed = {});
    void buyQuest(const QuestSkip& quest, OwnedCall<> confirmed); // which takes the gold
    static void updateCoinsCounter();
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "PurchaseProofPopUp"; }
    void fill() override;
    void onShow() override;

private:
    bool mayCome();
    void fillItem();
    void fillQuest();
    void showPrice();
    int count() const;
    void confirm();
    bool startPurchase();

    std::shared_ptr<Booster> item_; // none: it is about the quest
    QuestSkip quest_;
    int price_ = 0; // as shown
    OwnedCall<> accepted_, closed_;
    bool confirmed_ = false;
};

} // namespace hollyfen
