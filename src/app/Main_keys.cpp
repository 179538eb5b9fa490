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

constexpr double keyLockTime = 750; // after a key press, further key presses are ignored for this many milliseconds

void doNothing() {}
bool isSliding(const Dialog* window) { return window && (window->isSlidingIn() || window->isSlidingOut()); }

// Called when the player presses the back key in a level. Opens a dialog that asks whether to quit the level.
void askToLeaveLevel() {
    BubbleMain* const level = Display::getInstance().game.get();
    if (!level || !level->canEscapeGame) return;                // the level has not completely appeared yet, or has already ended
    if (isSliding(QuitLevelDialog::existingInstance())) return; // the dialog is just opening or closing
    level->setPaused(true);                                     // also opens the dialog
}

void leaveMap() {
    Display::getInstance().initSplash();
    Display::unfreezeAll();
    Map::IS_LEVEL_INFO_SHOWN = false;
}

void askToExitGame() {
    if (!isSliding(SeeYouDialog::existingInstance())) SeeYouDialog::getInstance().show();
}

bool isTutorialShown() { return HelperHF::onScreen || HelperHF::onScreenSessionHelper; }

bool isBoosterSelected() { return GamePanel::instance && GamePanel::instance->boosterIslelected; }

// Called when the player presses the back key while a window is open. Closes this window. If there is no window, closes the
// topmost pop-up, which is a small window.
void closeWindow() {
    // Normal windows appear one after the other, and the first window in the queue is on the screen. Pop-ups are never in the
    // queue.
    if (Dialog::queue().empty()) return Dialog::topmostPopup()->onBack();
    const auto window = Dialog::queue().front(); // copy the pointer, because onBack() may remove the window from the queue

    // When a window has closed, the next window appears half a second later. Until then, there is nothing to close.
    const bool isVisible = window->currentState() != Dialog::WAITING_TO_SHOW;
    if (isVisible) window->onBack();
}

// A rule for the back key. If `applies` returns true, the game calls `act`. Then it skips all following rules, unless
// `checksNextRules` is true.
struct BackKeyRule {
    bool (*applies)();
    void (*act)();
    bool checksNextRules = false;
};
constexpr bool alsoCheckNextRules = true;
constexpr BackKeyRule backKeyRules[] = {
    {ErrorDialog::isShown, doNothing},
    {LevelLoadingPanel::isSpinnerKeptVisible, doNothing},
    {[] { return MinerManager::instance().isStarting; }, [] { Connection::discardStartingMinesweeper(); }},
    {MinerDialog::isShowing, doNothing},
    // This rule must come before the next three rules, because BuySeedsPopup can cover the windows in those rules.
    {BuySeedsPopup::isOpen, [] { BuySeedsPopup::existingInstance()->onBack(); }},
    {MinerDialog::isShown, [] { MinerDialog::instance().onBack(); }},
    {PurchaseProofPopUp::isOpen, PurchaseProofPopUp::hideIfOpen},
    {ShopDialog::isOnScreen, ShopDialog::hideIfOpen},
    {WheelOfFortunePopup::isOpen, WheelOfFortunePopup::hideIfOpen},
    {[] { return WheelDialog::isRoll; }, doNothing},
    {[] { return UrgentUpdateDialog::needUpdate; }, doNothing},
    {BossIntroDialog::isOnScreen, BossIntroDialog::hideIfOpen},
    {LevelCompletedPopup::isOnScreen, doNothing},
    {[] { return SyncDialog::isSync; }, doNothing},
    {isTutorialShown, doNothing},
    {[] { return StartLevelOnTime::onScreenLvOnTime; }, doNothing},
    {[] { return MegaHarvest::isActive() || MegaHarvesterPanel::PanelOnScreen; }, doNothing},
    {[] { return WebBrowser::onScreen; }, WebBrowser::closeByBackKey},
    {[] { return LevelLoadingPanel::shownWithoutCook || LevelLoadingPanel::onScreen; }, doNothing},
    {[] { return EndGameDialogManager::hasPendingResultsDialog() && Dialog::queue().empty(); }, doNothing},
    {[] { return Display::isMap(); }, TimeoutUtil::clearQueue, alsoCheckNextRules},
    {[] { return !Root3d::instance->isTouchable(); }, doNothing},
    {isBoosterSelected, [] { GamePanel::instance->deactivateManualBooster(/*endsLevelPurchase=*/true); }},
    {Dialog::isAnyOpenOrQueued, closeWindow},
    {Display::isGame, askToLeaveLevel},
    {[] { return Display::isMinesweeperGame() && MinesweeperGamePanel::currentInstanse; },
     [] { MinesweeperGamePanel::currentInstanse->askToQuit(); }, alsoCheckNextRules},
    {Display::isMap, leaveMap},
    {Display::isMenu, askToExitGame},
};

} // namespace

// Called when the player presses the back key or the menu key of the device.
void Main::onKeys(rt::KeyEvent& event) {
    // Tell the system that the game handles this key. Otherwise, a mobile operating system would close the game.
    event.handled = true;
    event.skipOtherListeners(); // no other listener gets this key

    // Ignore the key if the game has reacted to a key less than 0.75 seconds ago.
    const double sinceLastKey = rt::gameMilliseconds() - lastKeyPressTime_;
    if (sinceLastKey < keyLockTime) return;
    lastKeyPressTime_ = rt::gameMilliseconds();

    // React to the key.
    if (event.name == "back") onBackKey();
    if (event.name == "menu") onMenuKey();
}

void Main::onBackKey() {
    for (const BackKeyRule& rule : backKeyRules) {
        if (!rule.applies()) continue;
        rule.act();
        if (!rule.checksNextRules) return;
    }
}

// Called when the player presses the menu key. Opens the settings panel, or closes the panel if it is open.
void Main::onMenuKey() {
    // Do nothing if there is no panel, if the panel is just opening or closing, or if the loading screen covers the game.
    if (!settingsPanelInstance || settingsPanelInstance->isSliding || LevelLoadingPanel::onScreen) return;

    // Do not open the settings panel behind a window or behind the tutorial. If a booster is selected, do not cover its button.
    if (Dialog::isAnyOpenOrQueued() || isTutorialShown() || isBoosterSelected()) return;

    if (settingsPanelInstance->panelShown)
        settingsPanelInstance->hide();
    else
        settingsPanelInstance->show();
}

} // namespace hollyfen
