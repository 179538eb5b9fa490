#pragma once

#include "toolkit/windows/SingleDialog.h"

#include <string>

namespace hollyfen {

// Opens when the player wants to play a level but has no lives left. The player can buy lives or the amulet of life, or ask
// friends.
class NoMoreLivesDialog : public SingleDialog<NoMoreLivesDialog> {
public:
    // Places where the dialog can be opened: the life counter on the map, a level's button on the map, or a level that has just
    // ended.
    static constexpr int LIFE_PANEL = 0, MAP_LEVEL = 1, GAME = 2;
    // Pass this value to showAndStart() instead of a level number if the player wants to play a boss level again.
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
    bool livesAreFull_ = false; // true if the buttons are disabled because the player has all lives
    bool asks_ = false;         // true if the player has pressed "ask friends"; the next dialog then lists the friends
};

} // namespace hollyfen
