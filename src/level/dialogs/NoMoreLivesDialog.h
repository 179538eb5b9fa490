#pragma once

#include "toolkit/windows/SingletonDialog.h"

#include <string>

namespace hollyfen {

// Opens when the player wants to play a level but has no lives left. The player can buy lives or the amulet of life, or ask
// friends.
class NoMoreLivesDialog : public SingletonDialog<NoMoreLivesDialog> {
public:
    // Places where the dialog can be opened: the life counter on the map, a level's button on the map, or a level that has just
    // ended.
    static constexpr int LIFE_PANEL = 0, MAP_LEVEL = 1, GAME = 2;
    // Pass this value to showAndStart() instead of a level number if the player wants to play a boss level again.
    static constexpr const char* BOSS_LEVEL = "restartBoss";

    static bool isShown() { return isOnScreen(); }
    void showAndStart(const std::string& level, int origin = LIFE_PANEL);
    // Shows the dialog to a player who wants to play a level again after losing it.
    void showAndRestartLevel(int level) { showAndStart(std::to_string(level), GAME); }
    void showAndRestartBoss() { showAndStart(BOSS_LEVEL, GAME); }
    rt::Rect dialogBounds() const override;

protected:
    void onCreated() override;
    std::string parseUIClass() const override { return byOrientation("ExtraLivesDialogMobilePort", "ExtraLivesDialogMobile"); }
    void fillLayout() override;
    void beforeShow() override;
    void onHideCompleteHandler() override;

private:
    void showLives();
    void fillOffer();
    void showOrHideAmuletOffer();
    void onBuy();
    void onBuyAmulet();
    void onAsk();
    void onPurchased();

    std::string levelToPlay_; // the level that the player wants to play; empty: none
    int openedFrom_ = LIFE_PANEL;
    bool wasFilledBefore_ = false, hasPurchased_ = false;
    bool areButtonsDisabled_ = false; // true if the player has all lives, so that they need neither button
    bool wasAskPressed_ = false;      // if true, the next dialog lists the friends
};

} // namespace hollyfen
