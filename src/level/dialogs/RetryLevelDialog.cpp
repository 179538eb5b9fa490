#include "level/dialogs/RetryLevelDialog.h"

#include "app/Display.h"
#include "base/lang/LangManager.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/LevelNavigation.h"
#include "level/dialogs/SocialButtons.h"
#include "map/Map.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "runtime/data/Guard.h"
#include "server/Connection.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/AskFriendsManager.h"
#include "social/mail/InviteRequestDialogMobile.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

// Without lives, the player can still play the mini-game.
void offerMiniGame() {
    if (!LevelNavigation::hasLife() && MinerManager::isEnabled())
        Connection::getTopMinerGame(&MinerDialog::open, Connection::Spinner::None);
}

} // namespace

void RetryLevelDialog::show() {
    AskFriendsManager::resetAskedFriendOnLevel(level);
    Dialog::show();
}

void RetryLevelDialog::fillLayout() {
    setTextOf("failed_text", LangManager::get("level_failed"));
    setTextOf("desc_text", LangManager::get(noPossibleMoves ? "no_combo_hint" : "retry_desk"));
    onPress("ok_button", LangManager::get("button_retry"), [this] { okHandler(); });
    SocialButtons::setUpInviteButtonBeside(*this, "ok_button", [this] { onInvite(); });
}

// -- buttons

void RetryLevelDialog::okHandler() {
    if (isClosingOrClosed()) return;
    wasRetryPressed_ = true;
    hide();
}

void RetryLevelDialog::onInvite() {
    if (isClosingOrClosed() || !SocialButtons::ensureFriendsReachable(*this, "btnInvite")) return;
    wasInvitePressed_ = true;
    hide();
}

// -- closing

// Called when the dialog about a lost level has closed. Starts the level again, or opens the map if the player does not want to
// try again.
void RetryLevelDialog::onHideCompleteHandler() {
    // Usually, the loss of the level has already been reported to the server. But if the player has left the level before its
    // end, LeaveLevelDialog has set `onClose` to a function that reports the loss. Call it now, because the next lines remove the
    // level.
    if (const auto reportSurrender = std::exchange(onClose, {})) reportSurrender();

    // Continue with the level or with the map.
    if (wasRetryPressed_)
        retryLevel(); // shows the loading screen, and then starts the level
    else
        returnToMap();
    Dialog::onHideCompleteHandler();
}

void RetryLevelDialog::retryLevel() {
    LevelLoadingPanel::getInstance().show([self = sharedPointer<RetryLevelDialog>()] { self->showNext(); });
    constexpr bool isRetry = true; // counts the loss, but does not offer the wheel of fortune now
    // An exception must not keep the dialog from closing.
    rt::runGuarded("failed levels", [this] { WheelOfFortuneManager::instance().checkFailLevel(level, isRetry); });
}

void RetryLevelDialog::returnToMap() {
    LevelNavigation::openMap([level = level, wasInvitePressed = wasInvitePressed_] {
        WheelOfFortuneManager::instance().checkFailLevel(level); // after several losses, offers the wheel of fortune
        if (wasInvitePressed) InviteRequestDialogMobile::getInstance().show();
        offerMiniGame();
    });
}

void RetryLevelDialog::showNext() {
    Display::getInstance().hideMainGame();
    LevelInfoDialog::restartLevel();
    if (Display::isMap()) Map::getInstance().updateMap();
}

} // namespace hollyfen
