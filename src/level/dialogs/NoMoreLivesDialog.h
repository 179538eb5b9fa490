#pragma once

#include "toolkit/windows/SingleDialog.h"

#include <string>

namespace hollyfen {

// The player wants to play and has no life left: buy lives, ask friends, or have more of them for good. When it was opened on the
// way into a level, a purchase leads on to that level.
class NoMoreLivesDialog : public SingleDialog<NoMoreLivesDialog> {
public:
    static constexpr int LIFE_PANEL = 0, MAP_LEVEL = 1, GAME = 2; // where it was opened
    static constexpr const char* RESTART_BOSS = "restartBoss";    // in place of a level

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

    std::string level_; // to go on with
    int origin_ = LIFE_PANEL;
    bool filled_ = false, purchased_ = false;
    bool livesAreFull_ = false; // as its buttons show it
    bool asks_ = false;         // friends, once it has hidden
};

} // namespace hollyfen
