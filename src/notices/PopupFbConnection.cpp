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
        SingleDialog::show();
}

void PopupFbConnection::fillLayout() {
    setTextOf("header", LangManager::get("accept_friendlist_1"));
    setTextOf("friends_text", LangManager::get("play_friend_fb_mob"));
    setTextOf("lives_text", LangManager::get("free_life_fb_mob"));
    setTextOf("race_text", LangManager::get("beat_friend_fb_mob"));
    onPress("btnLogin", LangManager::get("login_in_fb_mob"), [this] {
        if (isClosingOrClosed()) return;
        hide(); // onHideCompleteHandler() starts the login when the window has closed
        isShowingSpinner_ = true;
        LevelLoadingPanel::getInstance().showSuperImmortalSpinner();
    });
}

void PopupFbConnection::onShowCompleteHandler() {
    SingleDialog::onShowCompleteHandler();
    if (HelperHF::onScreen) hide();
}

void PopupFbConnection::onHideCompleteHandler() {
    const bool wasLoginPressed = isShowingSpinner_;
    isShowingSpinner_ = false; // the login needs the spinner, so destruct() must not hide it
    SingleDialog::onHideCompleteHandler();
    if (wasLoginPressed) Login::logInToFacebook(Login::NetworkCheck::CheckAgain);
}

void PopupFbConnection::destruct() {
    if (isShowingSpinner_) {
        isShowingSpinner_ = false;
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
    }
    SingleDialog::destruct();
}

} // namespace hollyfen
