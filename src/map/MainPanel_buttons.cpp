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

void showWheel(const rt::Value& answer) {
    auto& manager = WheelOfFortuneManager::instance();
    if (const rt::Value data = answer["wheel_prizes"]; data.exists()) manager.setData(data);
    if (manager.prizes(WheelOfFortuneManager::Wheel::Normal).empty()) return NetworkChecker::showNoNetwork();
    StartWindowsManager::instance().add_to_show("WheelDialog");
}

} // namespace

std::vector<MainPanel::ButtonAction> MainPanel::buttonActions() {
    return {
        {panelLife_->getChild<Button>("btnAdd"), &MainPanel::onAddLives, true},
        {panelSeeds_->getChild<Button>("btnAdd"), &MainPanel::onAddGold, true},
        {getChild<Button>("btnShop"), &MainPanel::onShop, true},
        {getChild<Button>("btnWheel"), &MainPanel::onWheel, true},
        {getChild<Button>("sale_btn"), &MainPanel::onSale, true},
        {getChild<Button>("mines_btn"), &MainPanel::onMinesweeper, false},
        {getChild<Button>("btnMail"), &MainPanel::onMail, true},
        {getChild<Button>("btnSettings"), &MainPanel::onSettings, true},
        {getChild<Button>("btnGPlay"), &MainPanel::onGameServices, false},
    };
}

void MainPanel::addListenerFromBtn() {
    removeListenerFromBtn();
    for (const ButtonAction& action : buttonActions())
        action.button.on(Button::TRIGGERED, this, [this, action] {
            if (!action.blockedWhileLoading || (!LevelLoadingPanel::onScreen && !Map::IS_LEVEL_INFO_SHOWN))
                (this->*action.handler)();
        });
}

void MainPanel::removeListenerFromBtn() {
    for (const ButtonAction& action : buttonActions()) action.button.off(Button::TRIGGERED, this);
}

void MainPanel::setButtonsTouchable(bool on) {
    for (const ButtonAction& action : buttonActions())
        if (action.button.parent() == this) action.button.setTouchable(on);
}

void MainPanel::onAddLives() {
    if (Main::player.life < Main::player.max_life) NoMoreLivesDialog::getInstance().show();
}

void MainPanel::onAddGold() { BuySeedsPopup::instance().show(); }

void MainPanel::onShop() {
    isShowingPopup = true;
    if (PellSocApi::isNO()) Connection::emulateBoostersTimersChecking();
    LevelLoadingPanel::getInstance().showWithoutCook();
    TimeoutUtil::callAfterFrames(this, shopOpeningDelayFrames, [] {
        isShowingPopup = false;
        ShopDialog::getInstance().show();
    });
    KontagentApiWrapperMobile::instance().trackEvent("shop/from_map");
}

void MainPanel::onWheel() {
    const auto ask = [this](bool online) {
        if (online) Connection::getWheelData({this, showWheel});
    };
    NetworkChecker::getInstance().checkNetwork({this, ask}, true);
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
