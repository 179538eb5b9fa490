#pragma once

#include "base/OwnedCall.h"
#include "toolkit/windows/BasePopUp.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Booster;

// Asks before gold is spent, on any screen. It stays until the order has ended: `bought` comes before `closed`. One that the
// server has refused, or for which the gold did not suffice, can be confirmed again.
class PurchaseProofPopUp : public SingleDialog<PurchaseProofPopUp, BasePopUp> {
public:
    struct QuestSkip {
        int id = 0, skipPrice = 0;
        std::string giver; // "quest_dialog_cat"
    };

    // `closed` runs once, also when it does not come: under the loading screen, or while it asks about something else.
    void proof(Booster& item, OwnedCall<> bought, OwnedCall<> closed = {});
    void buyQuest(const QuestSkip& quest, OwnedCall<> confirmed); // which takes the gold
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

    std::shared_ptr<Booster> item_; // none: it is about the quest
    QuestSkip quest_;
    int price_ = 0, count_ = 0; // as shown
    OwnedCall<> accepted_, closed_;
};

} // namespace hollyfen
