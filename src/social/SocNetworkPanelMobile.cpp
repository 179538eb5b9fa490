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

constexpr double loggedInAlpha = 0.5;
constexpr int framesToIgnoreTaps = 10; // in units of 1/30 s

} // namespace

void SocNetworkPanelMobile::onCreated() {
    Container::onCreated();
    markAsReusable(*this); // the menu and the map show the same panel, so closing one of them must not dispose the panel
    mainButton = &onPress("main_button", [this] { onTap(); });
    mainButton->overrideFrameLabel = false; // a touch must not change the button's picture, which updateBtnsFrames() selects
    getChild("panel_container").setVisible(false);
    on(ADDED_TO_STAGE, this, &SocNetworkPanelMobile::updateBtnsFrames);
}

void SocNetworkPanelMobile::setVisible(bool on) {
    shouldBeVisible_ = on;
    Container::setVisible(on && Login::isPossible() && !Main::isIOS5);
}

void SocNetworkPanelMobile::updateBtnsFrames() {
    const bool canLogIn = PellSocApi::isNO() && !MobileNetworkingManager::isConnectButtonDimmed;
    const bool isBonusOffered = canLogIn && !SharedManager::getSetting(SharedManager::KEY_COOKIES, "fb_login_coints").boolean();
    mainButton->setFrame(isBonusOffered ? PellSocApi::FBMOBILE : PellSocApi::FBMOBILE_NO_COINTS);
    mainButton->setAlpha(canLogIn ? 1 : loggedInAlpha);
    // Update the button's visibility, because Login::isPossible() can change when the addresses of the servers have loaded.
    setVisible(shouldBeVisible_);
}

void SocNetworkPanelMobile::onTap() {
    if (ignoresTaps_) return;
    const bool isLoggedIn = mainButton->alpha() == loggedInAlpha; // the button is dimmed while the player is logged in
    if (isLoggedIn)
        logOut();
    else
        logIn();
}

void SocNetworkPanelMobile::logIn() {
    LevelInfoDialog::hideIfOpen();
    LevelCompletedPopup::hideIfOpen();
    RetryLevelDialog::hideIfOpen();
    if (!Login::hasSucceededBefore()) return PopupFbConnection::getInstance().show();
    Login::logInToFacebook(Login::NetworkCheck::UseLastResult);
}

void SocNetworkPanelMobile::logOut() {
    MobileNetworkingManager::connectTo(PellSocApi::NO); // the player becomes a guest
    mainButton->setAlpha(1);
    ignoresTaps_ = true; // otherwise, the second tap of a double tap would start a new login
    TimeoutUtil::callAfterFrames(
        this, framesToIgnoreTaps, [this] { ignoresTaps_ = false; }, TimeoutUtil::Cancellable::No);
}

} // namespace hollyfen
