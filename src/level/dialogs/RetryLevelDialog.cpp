#include "level/dialogs/RetryLevelDialog.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "level/BubbleMain.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "map/Map.h"
#include "minesweeper/MinerDialog.h"
#include "minesweeper/MinerManager.h"
#include "runtime/data/Guard.h"
#include "runtime/display/Text.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/AskFriendsManager.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/TopFriendsPanel.h"
#include "social/mail/InviteRequestDialogMobile.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

constexpr int untilTopPanel = 5, screenPause = 30; // frames

void returnToMap() {
    Display::switchScreen(Display::MAP_SCREEN, {.timeout = screenPause});
    if (Main::player.life < 1 && MinerManager::enabled)
        Connection::getTopMinerGame([] { MinerDialog::getInstance().show(); }, false);
}

} // namespace

void RetryLevelDialog::show() {
    AskFriendsManager::resetAskedFriendOnLevel(level);
    Dialog::show();
}

void RetryLevelDialog::fill() {
    setTextOf("failed_text", LangManager::get("level_failed"));
    setTextOf("desc_text", LangManager::get(noPossibleMoves ? "no_combo_hint" : "retry_desk"));
    onPress("ok_button", LangManager::get("button_retry"), [this] { okHandler(); });
    if (hasChild("btnInvite")) onPress("btnInvite", LangManager::get("invite"), [this] { onInvite(); });
}

// -- buttons

void RetryLevelDialog::okHandler() {
    getChild("ok_button").off(Button::TRIGGERED, this);
    retries_ = true;
    hide();
}

void RetryLevelDialog::onInvite() {
    if (PellSocApi::isNO() && !connectButton_) { // a guest connects first
        connectButton_ = rt::make<SocNetworkButtonMobile>();
        connectButton_->init(*this, child("btnInvite"));
        return;
    }
    if (!NetworkChecker::getInstance().networkAvailable()) return;
    hide();
    InviteRequestDialogMobile::fromLoose = true;
    InviteRequestDialogMobile::getInstance().show();
}

// -- what follows it

void RetryLevelDialog::onHideCompleteHandler() {
    if (const auto button = std::exchange(connectButton_, nullptr)) button->destruct();
    if (const auto call = std::exchange(onClose, {})) call(); // a level that was left is reported before it starts again
    if (std::exchange(retries_, false)) {
        LevelLoadingPanel::getInstance().show([self = shared<RetryLevelDialog>()] { self->showNext(); });
        rt::guarded("failed levels", [this] { WheelOfFortuneManager::instance().checkFailLevel(level, true); });
    } else {
        WheelOfFortuneManager::instance().checkFailLevel(level);
        LevelLoadingPanel::getInstance().show(&returnToMap, screenPause);
    }
    noPossibleMoves = false;
    Dialog::onHideCompleteHandler();
}

void RetryLevelDialog::showNext() {
    Display::getInstance().hideMainGame();
    LevelInfoDialog::restartLevel();
    if (Display::isMap()) Map::getInstance().updateMap();
}

// -- the friends on this level

void RetryLevelDialog::onShowCompleteHandler() {
    Dialog::onShowCompleteHandler();
    TimeoutUtil::timeout(this, untilTopPanel, [this] { showTopPanel(); });
}

std::shared_ptr<TopFriendsPanel> RetryLevelDialog::makeTopPanel() const {
    const BubbleMain* const lost = BubbleMain::getInstance();
    return lost ? TopFriendsPanel::factory(lost->gdata->currentLevelObj) : nullptr;
}

} // namespace hollyfen
