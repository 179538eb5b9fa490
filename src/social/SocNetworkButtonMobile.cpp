#include "social/SocNetworkButtonMobile.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "level/dialogs/BeatFriendOnLevelDialog.h"
#include "level/dialogs/BoosterUnlockedDialog.h"
#include "level/dialogs/EpisodeCompletedDialog.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/LevelNavigation.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "level/dialogs/boss/BossIntroDialog.h"
#include "level/dialogs/boss/BossLevelCompletedResultsDialog.h"
#include "level/dialogs/boss/BossLooseDialog.h"
#include "notices/PopupFbConnection.h"
#include "runtime/data/Utf8.h"
#include "social/Login.h"
#include "social/PellSocApi.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {
namespace {

// Called when a guest has tapped the button to log in to Facebook. Closes all windows that belong to a level. If the level was
// lost, the player returns to the map.
void hideLevelWindows() {
    const bool hasBossWon = BossLooseDialog::hasInstance(); // this window tells the player that they have lost against a boss

    BossLevelCompletedResultsDialog::hideIfOpen();
    BossIntroDialog::hideIfOpen();
    BossLooseDialog::hideIfOpen();
    BeatFriendOnLevelDialog::hideIfOpen();
    RetryLevelDialog::hideIfOpen();
    LevelCompletedResultsDialog::hideIfOpen();
    LevelInfoDialog::hideIfOpen();
    BoosterUnlockedDialog::hideIfOpen();
    EpisodeCompletedDialog::hideIfOpen();

    // RetryLevelDialog opens the map by itself when it closes. BossLooseDialog only does this when the player closes it, so open
    // the map here. After a won level, the map is already open.
    if (hasBossWon) LevelNavigation::openMap();
}

std::string textOfConnectButton() {
    const std::string text = LangManager::get("fb_connect_btn");
    const bool isTextMissing = text == "{fb_connect_btn}";
    return isTextMissing ? "CONNECT" : rt::utf8::upper(text);
}

} // namespace

// Adds this button to a window. A guest taps it to log in to Facebook.
// - parent: the window
// - target: a button that needs a login. This button takes its place until the player has logged in. Null: none
// - onConnected: called when the player has logged in
void SocNetworkButtonMobile::init(rt::Sprite& parent, rt::DisplayObject* target, std::function<void()> onConnected) {
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest || !Login::isPossible()) return;

    // Add the button to the window. If the window removes it, the button is destroyed.
    setName("btnFbConnect");
    parent.add(sharedPointer());
    on(REMOVED, this, &SocNetworkButtonMobile::destruct);

    // Hide `target`, and put this button in the middle of its place.
    hiddenUntilLogin_ = target;
    connectedCallback_ = std::move(onConnected);
    if (target) {
        setPosition(target->x() + (target->width() - width()) / 2, target->y() + (target->height() - height()) / 2);
        target->setVisible(false);
    }

    // The event INIT_OK comes when the player has logged in. The member function onConnected() then shows `target` again, and
    // calls `connectedCallback_`.
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::INIT_OK, this, &SocNetworkButtonMobile::onConnected);

    // A tap starts the login.
    getChild("main_button").on(Button::TRIGGERED, this, &SocNetworkButtonMobile::onTap);
    setTextOf("main_button", textOfConnectButton());
    setVisible(true);
}

void SocNetworkButtonMobile::setVisible(bool on) { Container::setVisible(on && !Main::isIOS5); }

void SocNetworkButtonMobile::onTap() {
    hideLevelWindows();
    if (auto* const window = dynamic_cast<Dialog*>(parent())) window->hide();
    if (!Login::hasSucceededBefore()) return PopupFbConnection::getInstance().show();
    Login::logInToFacebook(Login::NetworkCheck::UseLastResult);
}

void SocNetworkButtonMobile::onConnected() {
    PellSocApi::GLOBAL_DISPATCHER().off(NetworkEvent::INIT_OK, this);
    if (hiddenUntilLogin_) hiddenUntilLogin_->setVisible(true);
    if (const auto call = std::exchange(connectedCallback_, {})) call();
    setVisible(false);
    dispatch(CONNECTED_EVENT);
}

} // namespace hollyfen
