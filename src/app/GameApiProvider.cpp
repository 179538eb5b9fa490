#include "app/GameApiProvider.h"

#include "analytics/GameLoadingMonitor.h"
#include "app/Display.h"
#include "app/Main.h"
#include "base/GameApi.h"
#include "level/BubbleMain.h"
#include "level/EndGameDialogManager.h"
#include "level/hud/CookCollectsVegetables.h"
#include "level/hud/GamePanel.h"
#include "level/hud/MegaHarvesterPanel.h"
#include "level/hud/VegetablesPanel.h"
#include "level/mechanics/MegaHarvest.h"
#include "notices/RateDialog.h"
#include "notices/RateDialogManager.h"
#include "notices/StartWindowsManager.h"
#include "notices/SyncDialog.h"
#include "server/IpManager.h"
#include "server/NetworkChecker.h"
#include "shop/ActionDialogMobile.h"
#include "shop/wheel/WheelDialog.h"
#include "shop/wheel/WheelOfFortunePopup.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/SocNetworkPanelMobile.h"
#include "social/mail/FacebookPermissionManager.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {
namespace {

class GameApiImplementation : public GameApi {
    // -- the screens

    rt::EventDispatcher& applicationDispatcher() override {
        return Main::instance ? *Main::instance : GameApi::applicationDispatcher();
    }
    bool isPlaying() const override { return Display::isGame() || Display::isMinesweeperGame(); }
    bool blocksRotation() const override {
        return WheelDialog::isRoll || MegaHarvest::isActive() || CookCollectsVegetables::onScreen ||
               MegaHarvesterPanel::PanelOnScreen || (RateDialog::existingInstance() && RateDialog::blockOrientation);
    }
    void freezeAll() override { Display::freezeAll(); }
    void unfreezeAll() override {
        if (Main::instance) Display::unfreezeAll(); // when the program ends, Main may be destroyed before the windows
    }
    void onStartupScreenFadedOut() override { Display::getInstance().activateMenuScreenTouch(); }
    void refreshLoginPanel() override { Display::getInstance().updateSocNetworkPanelState(); }

    rt::DisplayObjectPtr loginPanel() override { return Main::socNetworkPanelInstance; }
    rt::DisplayObjectPtr createTargetCountersBackground() override { return rt::make<VegetablesPanel>(); }

    // -- the windows

    bool blocksNewWindows() const override { return HelperHF::onScreen || WheelOfFortunePopup::existingInstance(); }
    bool mustKeepWindowsOpen() const override {
        return ActionDialogMobile::isOpen() || SyncDialog::isSync || EndGameDialogManager::hasPendingResultsDialog();
    }
    void onWindowBuilt() override { FacebookPermissionManager::getInstance().updateSessionPermission(); }
    void onWindowShown() override {
        freezeAll(); // the previous window or the loading screen may have unfrozen the map
    }
    void onWindowClosed(const std::string& className) override {
        if (Main::socNetworkButtonInstance) Main::socNetworkButtonInstance->removeFromParent();
        StartWindowsManager::instance().close_window(className);
    }
    void onAllWindowsHidden() override { StartWindowsManager::instance().clearQueueWindows(); }
    // Called when the dark shade behind the windows appears (`onScreen` is true) or disappears. The level's countdown is stopped
    // while the shade is visible.
    void onScreenDimmingChanged(bool onScreen) override {
        if (BubbleMain* const level = BubbleMain::getInstance()) level->pauseTimeForHelper(onScreen);
        if (onScreen && GamePanel::instance) GamePanel::instance->deactivateManualBooster();
    }

    // -- the player and the servers

    int playerLevel() const override { return Main::player.level(); }
    std::string socialNetworkLanguage() const override {
        return !PellSocApi::isNO() && PellSocApi::api ? PellSocApi::api->getLanguage() : std::string();
    }
    std::string languageFilesUrl() const override { return IpManager::getLangIp(); }
    bool isOnline() const override { return NetworkChecker::isOnline(); }

    // -- the start

    void onRemoteConfig(const rt::Value& config) override { GameLoadingMonitor::init(config); }
    void onLoadingStep(std::string_view step, std::string_view detail) override { GameLoadingMonitor::reportEvent(step, detail); }
    void onFirstLaunch() override { RateDialogManager::firstLaunch(); }
};

} // namespace

void GameApiProvider::registerGameApi() {
    static GameApiImplementation& answers = *new GameApiImplementation;
    GameApi::setImplementation(answers);
}

} // namespace hollyfen
