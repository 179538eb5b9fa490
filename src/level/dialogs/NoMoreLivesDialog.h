#pragma once

#include "toolkit/windows/SingleDialog.h"

#include <string>

namespace hollyfen {

// Opens when the player has no lives left for a level. Offers to buy lives or to ask friends.
class NoMoreLivesDialog : public SingleDialog<NoMoreLivesDialog> {
public:
    // The place where the dialog opens: the life counter, a level's button, or an ended level.
    static constexpr int LIFE_PANEL = 0, MAP_LEVEL = 1, GAME = 2;
    // Argument for showAndStart() if the player wants to repeat a boss level.
    static constexpr const char* RESTART_BOSS = "restartBoss";

    static bool isShown() { return isOnScreen(); }
    void showAndStart(const std::string& level, int origin = LIFE_PANEL);
    void showAndRestartBoss() { showAndStart(RESTART_BOSS, GAME); }
    rt::Rect dialogBounds() const override;

protected:
    void created() override;
    std::string parseUIClass() const override { return byOrientation("ExtraLivesDialogMobilePort", "ExtraLivesDialogMobile"); }
    void fill() override;
    void beforeShow() override;
    void onHideCompleteHandler() override;

private:
    void showLives();
    void fillOffer();
    void placeOffer();
    void onBuy();
    void onBuyAmulet();
    void onAsk();
    void onPurchased();

    std::string level_; // the level that the player wants to play; empty: none
    int origin_ = LIFE_PANEL;
    bool filled_ = false, purchased_ = false;
    bool livesAreFull_ = false; // true if the player has all lives; the buttons are then disabled
    bool asks_ = false;         // true if the player has pressed "ask friends"; the next dialog then lists the friends
};

} // namespace hollyfen
