#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

class Booster;
class Game;

// Base class of the dialogs that offer extra moves or time for a lost level. If the player closes the dialog, `onHideComplete`
// reports the lost level.
class LastChanceDialog : public Dialog {
protected:
    void offerItem(int endCode, std::shared_ptr<Game> record, std::shared_ptr<Booster> item);
    bool isTimed() const;
    bool wasLostToCherryBomb() const;
    static bool hasCherryBomb();

    // If the player owns the item, shows "use_button" and returns true. Otherwise shows "buy_button" and returns false.
    bool showUseOrBuyButton(const std::string& buyLabel = {});
    void buyItem();
    virtual void onItemTaken();       // called when the player has bought the item or used an item that they owned
    virtual void updateBuyButton() {} // called when `isWaitingForItem_` has changed
    virtual void onPurchaseFailed() {}
    // Closes the dialog and continues the level. `extraMovesOrTime`: the data of the event BubbleEvent::ADD_MOVES or ADD_TIME.
    void resumeLevel(const rt::Value& extraMovesOrTime);
    void onCloseTriggeredHandler() override;

    std::shared_ptr<Game> game_;
    std::shared_ptr<Booster> item_; // null if the shop does not have the item
    bool isWaitingForItem_ = false; // true while the player is buying or using the item

private:
    void useItem();
    void setWaitingForItem(bool on);

    int outcome_ = 0;
};

} // namespace hollyfen
