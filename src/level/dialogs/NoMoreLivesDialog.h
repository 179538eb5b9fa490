#pragma once

#include "toolkit/windows/SingleDialog.h"

#include <string>

namespace hollyfen {

// Shown when the player wants to play but has no lives left. The player can buy lives, ask friends for them, or buy the amulet of
// life. If the dialog was opened on the way into a level, a purchase continues to that level.
class NoMoreLivesDialog : public SingleDialog<NoMoreLivesDialog> {
public:
    static constexpr int LIFE_PANEL = 0, MAP_LEVEL = 1, GAME = 2; // where the dialog was opened
    static constexpr const char* RESTART_BOSS = "restartBoss";    // passed instead of a level: play the boss level again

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

    std::string level_; // the level to continue with after a purchase
    int origin_ = LIFE_PANEL;
    bool filled_ = false, purchased_ = false;
    bool livesAreFull_ = false; // true if the buttons are disabled because no life is missing
    bool asks_ = false;         // true if the dialog for asking friends follows
};

} // namespace hollyfen
