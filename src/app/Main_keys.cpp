#include "app/Main.h"

#include "app/Display.h"
#include "level/BubbleMain.h"
#include "level/EndGameDialogManager.h"
#include "level/dialogs/LevelCompletedPopup.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/dialogs/StartLevelOnTime.h"
#include "level/dialogs/boss/BossIntroDialog.h"
#include "level/hud/GamePanel.h"
#include "level/hud/MegaHarvesterPanel.h"
#include "level/mechanics/MegaHarvest.h"
#include "map/Map.h"
#include "map/SettingsPanelMobile.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/MinesweeperGamePanel.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "notices/SeeYouDialog.h"
#include "notices/SyncDialog.h"
#include "notices/UrgentUpdateDialog.h"
#include "runtime/app/App.h"
#include "server/Connection.h"
#include "shop/BuySeedsPopup.h"
#include "shop/PurchaseProofPopUp.h"
#include "shop/ShopDialog.h"
#include "shop/wheel/WheelDialog.h"
#include "shop/wheel/WheelOfFortunePopup.h"
#include "toolkit/Root3d.h"
#include "toolkit/WebBrowser.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/ErrorDialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {
namespace {

constexpr double keyDelay = 750; // after a key press, further key presses are ignored for this many milliseconds

void nothing() {}
bool slides(const Dialog* window) { return window && (window->showing() || window->hiding()); }

void leaveLevel() {
    BubbleMain* const level = Display::getInstance().game.get();
    if (!level || !level->canEscapeGame) return;
    if (slides(QuitLevelDialog::existing())) return;
    level->pause(true); // also opens a dialog that asks whether to quit the level
}

void leaveMap() {
    Display::getInstance().initSplash();
    Display::unfreezeAll();
    Map::IS_LEVEL_INFO_SHOWN = false;
}

void askWhetherToLeave() {
    if (!slides(SeeYouDialog::existing())) SeeYouDialog::getInstance().show();
}

bool isTeaching() { return HelperHF::onScreen || HelperHF::onScreenSessionHelper; }

bool hasArmedBooster() { return GamePanel::instance && GamePanel::instance->boosterIslelected; }

// Closes the current window or pop-up, but not a window that is still waiting to be shown.
void closeWindow() {
    if (Dialog::queue().empty()) return Dialog::popup()->onBack();
    const auto first = Dialog::queue().front(); // copy the pointer, because onBack() may remove the window from the queue
    if (first->currentState() != Dialog::WAITING) first->onBack();
}

// A rule for the back key. If `holds` returns true, the game calls `act`. Then it skips all following rules, unless `andOn` is
// true.
struct BackRule {
    bool (*holds)();
    void (*act)();
    bool andOn = false;
};
constexpr BackRule backRules[] = {
    {ErrorDialog::isShown, nothing},
    {LevelLoadingPanel::isHeld, nothing},
    {[] { return MinerManager::instance().isStarting; }, [] { Connection::discardStartingMinesweeper(); }},
    {MinerDialog::isShowing, nothing},
    // This rule must come before the next three rules, because BuySeedsPopup can cover the windows in those rules.
    {BuySeedsPopup::isOpen, [] { BuySeedsPopup::existing()->onBack(); }},
    {MinerDialog::isShown, [] { MinerDialog::instance().onBack(); }},
    {PurchaseProofPopUp::isOpen, PurchaseProofPopUp::hideIfAny},
    {ShopDialog::isOnScreen, ShopDialog::hideIfAny},
    {WheelOfFortunePopup::isOpen, WheelOfFortunePopup::hideIfAny},
    {[] { return WheelDialog::isRoll; }, nothing},
    {[] { return UrgentUpdateDialog::needUpdate; }, nothing},
    {BossIntroDialog::isOnScreen, BossIntroDialog::hideIfAny},
    {LevelCompletedPopup::isOnScreen, nothing},
    {[] { return SyncDialog::isSync; }, nothing},
    {isTeaching, nothing},
    {[] { return StartLevelOnTime::onScreenLvOnTime; }, nothing},
    {[] { return MegaHarvest::isActive() || MegaHarvesterPanel::PanelOnScreen; }, nothing},
    {[] { return WebBrowser::onScreen; }, [] { WebBrowser::close(true, true); }},
    {[] { return LevelLoadingPanel::shownWithoutCook || LevelLoadingPanel::onScreen; }, nothing},
    {[] { return EndGameDialogManager::hasPendingResults() && Dialog::queue().empty(); }, nothing},
    {[] { return Display::isMap(); }, TimeoutUtil::clearQueue, true},
    {[] { return !Root3d::instance->touchable(); }, nothing},
    {hasArmedBooster, [] { GamePanel::instance->deactivateManualBooster(true); }},
    {Dialog::isAnyOpenOrQueued, closeWindow},
    {Display::isGame, leaveLevel},
    {[] { return Display::isMinesweeperGame() && MinesweeperGamePanel::currentInstanse; },
     [] { MinesweeperGamePanel::currentInstanse->quit(); }, true},
    {Display::isMap, leaveMap},
    {Display::isMenu, askWhetherToLeave},
};

} // namespace

void Main::onKeys(rt::KeyEvent& event) {
    event.handled = true; // otherwise, a mobile operating system would close the game
    event.stopAtOnce();
    if (rt::milliseconds() - lastTimeKeyDown_ < keyDelay) return;
    lastTimeKeyDown_ = rt::milliseconds();
    if (event.name == "back") onBackKey();
    if (event.name == "menu") onMenuKey();
}

void Main::onBackKey() {
    for (const BackRule& rule : backRules) {
        if (!rule.holds()) continue;
        rule.act();
        if (!rule.andOn) return;
    }
}

void Main::onMenuKey() {
    if (!settingsPanelInstance || settingsPanelInstance->busy || LevelLoadingPanel::onScreen) return;
    // Do not open the settings panel behind a window or behind the tutorial. If a booster is selected, do not cover its button.
    if (Dialog::isAnyOpenOrQueued() || isTeaching() || hasArmedBooster()) return;
    if (settingsPanelInstance->panelShown)
        settingsPanelInstance->hide();
    else
        settingsPanelInstance->show();
}

} // namespace hollyfen
