#include "social/SocNetworkPanelMobile.h"

#include "app/Main.h"
#include "base/SharedManager.h"
#include "level/dialogs/LevelCompletedPopup.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "notices/PopupFbConnection.h"
#include "server/MobileNetworkingManager.h"
#include "social/Login.h"
#include "social/PellSocApi.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {
namespace {

constexpr double loggedIn = 0.5; // alpha of the login button while the player is logged in
constexpr int deafFrames = 10;

} // namespace

void SocNetworkPanelMobile::created() {
    Container::created();
    shareAmongHosts(*this);
    mainButton = &onPress("main_button", [this] { onTap(); });
    mainButton->overrideFrameLabel = false;
    getChild("panel_container").setVisible(false);
    on(ADDED_TO_STAGE, this, &SocNetworkPanelMobile::updateBtnsFrames);
}

void SocNetworkPanelMobile::setVisible(bool on) {
    wanted_ = on;
    Container::setVisible(on && Login::isPossible() && !Main::isIOS5);
}

void SocNetworkPanelMobile::updateBtnsFrames() {
    const bool guest = PellSocApi::isNO() && !MobileNetworkingManager::isConnectDimmed;
    const bool bonusWaits = guest && !SharedManager::getSetting(SharedManager::KEY_COOKIES, "fb_login_coints").boolean();
    mainButton->setFrame(bonusWaits ? PellSocApi::FBMOBILE : PellSocApi::FBMOBILE_NO_COINTS);
    mainButton->setAlpha(guest ? 1 : loggedIn);
    // Update the button's visibility, because Login::isPossible() can change when the addresses of the servers have loaded.
    setVisible(wanted_);
}

void SocNetworkPanelMobile::onTap() {
    if (deaf_) return;
    if (mainButton->alpha() == loggedIn)
        logOut();
    else
        logIn();
}

void SocNetworkPanelMobile::logIn() {
    LevelInfoDialog::hideIfAny();
    LevelCompletedPopup::hideIfAny();
    RetryLevelDialog::hideIfAny();
    if (!Login::hasSucceededBefore()) return PopupFbConnection::getInstance().show();
    Login::withFacebook(Login::Check::LastKnown);
}

void SocNetworkPanelMobile::logOut() {
    MobileNetworkingManager::connectTo(PellSocApi::NO);
    mainButton->setAlpha(1);
    deaf_ = true;
    TimeoutUtil::timeout(
        this, deafFrames, [this] { deaf_ = false; }, TimeoutUtil::OnClear::Keep);
}

} // namespace hollyfen
