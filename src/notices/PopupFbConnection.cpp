#include "notices/PopupFbConnection.h"

#include "base/lang/LangManager.h"
#include "social/Login.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {

void PopupFbConnection::show() {
    const bool isTutorialOpen = HelperHF::hasInstance();
    if (isTutorialOpen)
        destruct();
    else
        SingletonDialog::show();
}

// Fills the window that tells a guest the advantages of a login to Facebook. A guest plays without a login.
void PopupFbConnection::fillLayout() {
    setTextOf("header", LangManager::get("accept_friendlist_1"));
    setTextOf("friends_text", LangManager::get("play_friend_fb_mob"));
    setTextOf("lives_text", LangManager::get("free_life_fb_mob"));
    setTextOf("race_text", LangManager::get("beat_friend_fb_mob"));

    // When the player presses the login button, the window slides out. Then onHideCompleteHandler() starts the login.
    onPress("btnLogin", LangManager::get("login_in_fb_mob"), [this] {
        if (isClosingOrClosed()) return;
        hide();
        willLogIn_ = true; // onHideCompleteHandler() reads this flag

        // Meanwhile, a spinner (a rotating wait symbol) blocks all touches. It has no time limit, so it is called "immortal".
        // The login hides it.
        LevelLoadingPanel::getInstance().showSuperImmortalSpinner();
    });
}

void PopupFbConnection::onShowCompleteHandler() {
    SingletonDialog::onShowCompleteHandler();
    if (HelperHF::onScreen) hide();
}

void PopupFbConnection::onHideCompleteHandler() {
    const bool wasLoginPressed = willLogIn_;
    willLogIn_ = false; // the login needs the spinner, so destruct() must not hide it
    SingletonDialog::onHideCompleteHandler();
    if (wasLoginPressed) Login::logInToFacebook(Login::NetworkCheck::CheckAgain);
}

void PopupFbConnection::destruct() {
    if (willLogIn_) {
        willLogIn_ = false;
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner(); // the login does not start, so it cannot hide the spinner
    }
    SingletonDialog::destruct();
}

} // namespace hollyfen
