#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

class Booster;
class Game;

// Base class of the dialogs that offer to continue a lost level. If the player accepts, the level continues where it stopped, and
// `onHideComplete`, which would complete the loss, is not called. While an item is being bought or used, the dialog cannot be
// closed.
class LastChanceDialog : public Dialog {
protected:
    void open(int endCode, std::shared_ptr<Game> record, std::shared_ptr<Booster> item);
    bool isTimed() const;
    bool lostByCherry() const;
    static bool hasCherryBomb();

    // Shows "use_button" if the player owns the item, otherwise "buy_button". Returns true if the player owns the item.
    bool fillOffer(const std::string& buyLabel = {});
    void buy();
    virtual void onItemTaken(); // called when the item has been bought or used
    virtual void onBusy(bool) {}
    virtual void onNotBought() {}
    // Closes the dialog and continues the level, if it still exists. `amount` is the data for ADD_MOVES or ADD_TIME.
    void resume(const rt::Value& amount);
    void onCloseTriggeredHandler() override;

    std::shared_ptr<Game> record_;
    std::shared_ptr<Booster> item_; // null if the shop does not have the item
    bool busy_ = false;

private:
    void use();
    void setBusy(bool on);

    int endCode_ = 0;
};

} // namespace hollyfen
