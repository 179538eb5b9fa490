#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

class Booster;
class Game;

// What the windows share that offer to play a lost level on. Who takes the offer gets the level back where it stopped, and
// `onHideComplete`, the rest of the loss, is dropped. While an item is being paid for or spent, the window cannot be closed.
class LastChanceDialog : public Dialog {
protected:
    void open(int endCode, std::shared_ptr<Game> record, std::shared_ptr<Booster> item);
    bool isTimed() const;
    bool lostByCherry() const;
    static bool hasCherryBomb();

    bool fillOffer(const std::string& buyLabel = {}); // "use_button" or "buy_button"; true when the player owns the item
    void buy();
    virtual void onItemTaken(); // bought or used
    virtual void onBusy(bool) {}
    virtual void onNotBought() {}
    // `amount` as ADD_MOVES and ADD_TIME take it. Nothing once the level has been given up.
    void resume(const rt::Value& amount);
    void onCloseTriggeredHandler() override;

    std::shared_ptr<Game> record_;
    std::shared_ptr<Booster> item_; // none when the catalogue lacks it
    bool busy_ = false;

private:
    void use();
    void setBusy(bool on);

    int endCode_ = 0;
};

} // namespace hollyfen
