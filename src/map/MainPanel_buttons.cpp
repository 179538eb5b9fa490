#include "map/MainPanel.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "app/Main.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "map/GPGPanelMobile.h"
#include "map/Map.h"
#include "map/SettingsPanelMobile.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "notices/StartWindowsManager.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/BuySeedsPopup.h"
#include "shop/SeedsSaleDialog.h"
#include "shop/ShopDialog.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/PellSocApi.h"
#include "social/mail/MailDialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {
namespace {

constexpr int shopOpeningDelayFrames = 5; // in units of 1/30 s; lets the spinner appear first

void openWheelDialog(const rt::Value& answer) {
    WheelOfFortuneManager& wheel = WheelOfFortuneManager::instance();
    const rt::Value newPrizes = answer["wheel_prizes"];
    if (newPrizes.exists()) wheel.setData(newPrizes);
    const bool hasPrizes = !wheel.prizes(WheelOfFortuneManager::Wheel::Normal).empty();
    if (!hasPrizes) return NetworkChecker::showNoNetwork();
    StartWindowsManager::instance().add_to_show("WheelDialog");
}

} // namespace

// Returns all buttons of this panel, and the function that each button calls. REACTS_UNLESS_LOADING means that the button does
// not react while a level is loading or a level's window is open.
std::vector<MainPanel::ButtonAction> MainPanel::buttonActions() {
    return {
        {panelLife_->getChild<Button>("btnAdd"), &MainPanel::openLivesDialog, REACTS_UNLESS_LOADING}, // buys lives
        {panelSeeds_->getChild<Button>("btnAdd"), &MainPanel::openGoldShop, REACTS_UNLESS_LOADING},   // buys gold
        {getChild<Button>("btnShop"), &MainPanel::openShop, REACTS_UNLESS_LOADING},
        {getChild<Button>("btnWheel"), &MainPanel::openWheelOfFortune, REACTS_UNLESS_LOADING},
        {getChild<Button>("sale_btn"), &MainPanel::openSaleDialog, REACTS_UNLESS_LOADING}, // the special offer
        {getChild<Button>("mines_btn"), &MainPanel::openMinesweeper, REACTS_ALWAYS},       // a mini-game
        {getChild<Button>("btnMail"), &MainPanel::openMailDialog, REACTS_UNLESS_LOADING},
        {getChild<Button>("btnSettings"), &MainPanel::toggleSettingsPanel, REACTS_UNLESS_LOADING},
        {getChild<Button>("btnGPlay"), &MainPanel::toggleGameServicesPanel, REACTS_ALWAYS},
    };
}

// Makes the buttons of this panel react to taps. Called when the panel is created, and when a lesson of the tutorial has ended.
void MainPanel::addListenerFromBtn() {
    removeListenerFromBtn(); // so that no button reacts twice to a tap
    for (const ButtonAction& action : buttonActions())
        action.button.on(Button::TRIGGERED, this, [this, action] {
            // Some buttons do not react while a level is loading or a level's window is open.
            const bool isLoading = LevelLoadingPanel::onScreen || Map::IS_LEVEL_INFO_SHOWN;
            if (isLoading && action.tapCondition == REACTS_UNLESS_LOADING) return;
            (this->*action.handler)(); // for example openShop()
        });
}

void MainPanel::removeListenerFromBtn() {
    for (const ButtonAction& action : buttonActions()) action.button.off(Button::TRIGGERED, this);
}

// Does not change the two buttons for buying lives and gold. They are not direct children of this panel.
void MainPanel::setButtonsTouchable(bool isTouchable) {
    for (const ButtonAction& action : buttonActions())
        if (action.button.parent() == this) action.button.setTouchable(isTouchable);
}

void MainPanel::openLivesDialog() {
    if (Main::player.life < Main::player.max_life) NoMoreLivesDialog::getInstance().show();
}

void MainPanel::openGoldShop() { BuySeedsPopup::instance().show(); }

// Called when the player taps the shop button on the map. Shows a spinner, and opens the shop a moment later.
void MainPanel::openShop() {
    // Until the shop opens, this flag keeps the map from opening a level.
    isShowingPopup = true;

    // Amulets are boosters that last for some days. Update how long the amulets of a guest still last.
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) Connection::emulateBoostersTimersChecking();

    // Show a spinner first. Open the shop after a few frames, so that the spinner has time to appear.
    LevelLoadingPanel::getInstance().showWithoutCook();
    TimeoutUtil::callAfterFrames(this, shopOpeningDelayFrames, [] {
        isShowingPopup = false;           // from now on, the shop's window covers the map
        ShopDialog::getInstance().show(); // also hides the spinner
    });

    // Report to the statistics that the player has opened the shop.
    KontagentApiWrapperMobile::instance().trackEvent("shop/from_map");
}

void MainPanel::openWheelOfFortune() {
    const auto loadWheel = [this](bool isOnline) {
        if (isOnline) Connection::getWheelData({this, openWheelDialog});
    };
    NetworkChecker::getInstance().checkNetwork({this, loadWheel}, /*showToast=*/true);
}

void MainPanel::openSaleDialog() { SeedsSaleDialog::getInstance().show(); }

void MainPanel::openMinesweeper() {
    if (HelperHF::onScreen || !NetworkChecker::getInstance().networkAvailable()) return;
    HelperHF::CAN_SHOW_QUEST_HELPER = false;
    Connection::getTopMinerGame(&MinerDialog::open);
}

void MainPanel::openMailDialog() { MailDialog::getInstance().show(); }

void MainPanel::toggleSettingsPanel() {
    addMissingSlideOutPanels();
    Main::settingsPanelInstance->toggle();
}

void MainPanel::toggleGameServicesPanel() { Main::gpgPanelInstance->toggle(); }

} // namespace hollyfen
