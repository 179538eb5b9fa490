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

std::vector<MainPanel::ButtonAction> MainPanel::buttonActions() {
    return {
        {panelLife_->getChild<Button>("btnAdd"), &MainPanel::onAddLives, NOT_WHILE_LOADING},
        {panelSeeds_->getChild<Button>("btnAdd"), &MainPanel::onAddGold, NOT_WHILE_LOADING},
        {getChild<Button>("btnShop"), &MainPanel::onShop, NOT_WHILE_LOADING},
        {getChild<Button>("btnWheel"), &MainPanel::onWheel, NOT_WHILE_LOADING},
        {getChild<Button>("sale_btn"), &MainPanel::onSale, NOT_WHILE_LOADING},
        {getChild<Button>("mines_btn"), &MainPanel::onMinesweeper, ALWAYS},
        {getChild<Button>("btnMail"), &MainPanel::onMail, NOT_WHILE_LOADING},
        {getChild<Button>("btnSettings"), &MainPanel::onSettings, NOT_WHILE_LOADING},
        {getChild<Button>("btnGPlay"), &MainPanel::onGameServices, ALWAYS},
    };
}

void MainPanel::addListenerFromBtn() {
    removeListenerFromBtn();
    for (const ButtonAction& action : buttonActions())
        action.button.on(Button::TRIGGERED, this, [this, action] {
            const bool isLoading = LevelLoadingPanel::onScreen || Map::IS_LEVEL_INFO_SHOWN;
            if (isLoading && action.reaction == NOT_WHILE_LOADING) return;
            (this->*action.handler)();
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

void MainPanel::onAddLives() {
    if (Main::player.life < Main::player.max_life) NoMoreLivesDialog::getInstance().show();
}

void MainPanel::onAddGold() { BuySeedsPopup::instance().show(); }

void MainPanel::onShop() {
    isShowingPopup = true; // until the shop opens, the map must not open a level
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) Connection::emulateBoostersTimersChecking(); // updates how long the player's amulets still last
    LevelLoadingPanel::getInstance().showWithoutCook();       // shows a spinner until the shop opens
    TimeoutUtil::callAfterFrames(this, shopOpeningDelayFrames, [] {
        isShowingPopup = false;
        ShopDialog::getInstance().show();
    });
    KontagentApiWrapperMobile::instance().trackEvent("shop/from_map");
}

void MainPanel::onWheel() {
    const auto loadWheel = [this](bool isOnline) {
        if (isOnline) Connection::getWheelData({this, openWheelDialog});
    };
    NetworkChecker::getInstance().checkNetwork({this, loadWheel}, /*showToast=*/true);
}

void MainPanel::onSale() { SeedsSaleDialog::getInstance().show(); }

void MainPanel::onMinesweeper() {
    if (HelperHF::onScreen || !NetworkChecker::getInstance().networkAvailable()) return;
    HelperHF::CAN_SHOW_QUEST_HELPER = false;
    Connection::getTopMinerGame(&MinerDialog::open);
}

void MainPanel::onMail() { MailDialog::getInstance().show(); }

void MainPanel::onSettings() {
    addMissingSlideOutPanels();
    Main::settingsPanelInstance->toggle();
}

void MainPanel::onGameServices() { Main::gpgPanelInstance->toggle(); }

} // namespace hollyfen
