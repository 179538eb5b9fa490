#include "notices/PopupFbConnection.h"

#include "base/lang/LangManager.h"
#include "social/Login.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {

void PopupFbConnection::show() { HelperHF::hasInstance() ? destruct() : SingleDialog::show(); }

void PopupFbConnection::fillLayout() {
    setTextOf("header", LangManager::get("accept_friendlist_1"));
    setTextOf("friends_text", LangManager::get("play_friend_fb_mob"));
    setTextOf("lives_text", LangManager::get("free_life_fb_mob"));
    setTextOf("race_text", LangManager::get("beat_friend_fb_mob"));
    onPress("btnLogin", LangManager::get("login_in_fb_mob"), [this] {
        if (isClosingOrClosed()) return;
        hide();
        isShowingSpinner_ = true;
        LevelLoadingPanel::getInstance().showSuperImmortalSpinner();
    });
}

void PopupFbConnection::onShowCompleteHandler() {
    SingleDialog::onShowCompleteHandler();
    if (HelperHF::onScreen) hide();
}

void PopupFbConnection::onHideCompleteHandler() {
    const bool logsIn = std::exchange(isShowingSpinner_, false);
    SingleDialog::onHideCompleteHandler();
    if (logsIn) Login::logInToFacebook(Login::NetworkCheck::CheckAgain);
}

void PopupFbConnection::destruct() {
    if (std::exchange(isShowingSpinner_, false)) LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
    SingleDialog::destruct();
}

} // namespace hollyfen
