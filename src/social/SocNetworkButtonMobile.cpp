#include "social/SocNetworkButtonMobile.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "level/dialogs/BeatFriendOnLevelDialog.h"
#include "level/dialogs/BoosterUnlockedDialog.h"
#include "level/dialogs/EpisodeCompletedDialog.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "level/dialogs/boss/BossIntroDialog.h"
#include "level/dialogs/boss/BossLevelCompletedResultsDialog.h"
#include "level/dialogs/boss/BossLooseDialog.h"
#include "notices/PopupFbConnection.h"
#include "runtime/data/Utf8.h"
#include "social/Login.h"
#include "social/PellSocApi.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

constexpr int screenSwitchDelayFrames = 30; // in units of 1/30 s

void hideLevelWindows() {
    // While BossLooseDialog is open, the boss level has already ended. So the game returns to the map instead of this level.
    const bool isBossLevelOver = BossLooseDialog::hasInstance();
    BossLevelCompletedResultsDialog::hideIfOpen();
    BossIntroDialog::hideIfOpen();
    BossLooseDialog::hideIfOpen();
    BeatFriendOnLevelDialog::hideIfOpen();
    RetryLevelDialog::hideIfOpen();
    LevelCompletedResultsDialog::hideIfOpen();
    LevelInfoDialog::hideIfOpen();
    BoosterUnlockedDialog::hideIfOpen();
    EpisodeCompletedDialog::hideIfOpen();
    if (isBossLevelOver)
        LevelLoadingPanel::getInstance().show(
            [] { Display::switchScreen(Display::MAP_SCREEN, {.delayFrames = screenSwitchDelayFrames}); },
            screenSwitchDelayFrames);
}

std::string connectLabel() {
    const std::string text = LangManager::get("fb_connect_btn");
    const bool isTextMissing = text == "{fb_connect_btn}";
    return isTextMissing ? "CONNECT" : rt::utf8::upper(text);
}

} // namespace

void SocNetworkButtonMobile::init(rt::Sprite& parent, rt::DisplayObject* target, std::function<void()> onConnected) {
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest || !Login::isPossible()) return;
    setName("btnFbConnect");
    parent.add(sharedPointer());
    on(REMOVED, this, &SocNetworkButtonMobile::destruct);
    hiddenUntilLogin_ = target;
    connectedCallback_ = std::move(onConnected);
    if (target) {
        setPosition(target->x() + (target->width() - width()) / 2, target->y() + (target->height() - height()) / 2);
        target->setVisible(false);
    }
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::INIT_OK, this, &SocNetworkButtonMobile::onConnected);
    getChild("main_button").on(Button::TRIGGERED, this, &SocNetworkButtonMobile::onTap);
    setTextOf("main_button", connectLabel());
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
