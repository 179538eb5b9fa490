#include "minesweeper/dialogs/MinerHelpDialog.h"

#include "base/lang/LangManager.h"
#include "base/sound/SoundManager.h"
#include "level/dialogs/Portrait.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/MinesweeperManager.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

namespace hollyfen {

namespace {
constexpr double disabledAlpha = 0.5;
}

void MinerHelpDialog::showLastChance(OwnedCallback<> onContinue, OwnedCallback<> onEnd) {
    MinerHelpDialog& window = instance();
    window.continueGameCallback_ = std::move(onContinue);
    window.loseGameCallback_ = std::move(onEnd);
    window.pickFriend();
    window.show();
}

void MinerHelpDialog::pickFriend() {
    SocApiUsers friends = MinerManager::friendsToAsk();
    rt::gameplayRandom().shuffle(friends);
    friend_ = friends.empty() ? nullptr : friends.front();
}

// Fills the window that opens when the player touches the first mine in the minesweeper mini-game. The mines are cherry bombs. In
// this window, the player can ask a friend for help, and then continue the game.
void MinerHelpDialog::fillLayout() {
    setTextOf("header", LangManager::get("title_cherry_explosion"));
    setTextOf("decr_txt", LangManager::get("text_prefail_cherry_boom"));

    // This panel shows a friend, and the button that asks this friend for help.
    Container& panel = getChild<Container>("rightPanel");
    panel.setTextOf("ask_friends", LangManager::get("ask_frend_help_cherry_boom"));
    panel.onPress("ask_button", LangManager::get("ask_button"), [this] { onAsk(); });

    // Hide the texts that only the window after a lost level needs. It uses the same panel.
    for (const char* unused : {"ask_text_1", "ask_text_2", "have_moves"}) panel.getChild(unused).setVisible(false);

    showFriendToAsk(); // shows the friend's photo
}

void MinerHelpDialog::showFriendToAsk() {
    const Container& panel = getChild<Container>("rightPanel");
    const Portrait portrait = friend_ ? Portrait{friend_->photo, friend_->vip} : Portrait{};
    portrait.showIn(panel, "avatar", "vip_sticker");
    const bool mayAsk = friend_ && !isAskingFriend_;
    panel.getChild("ask_button").setTouchable(mayAsk);
    panel.getChild("ask_button").setAlpha(mayAsk ? 1 : disabledAlpha);
}

void MinerHelpDialog::onShow() {
    Dialog::onShow();
    SoundManager::playMusicOnce(MSound::MINER_LOOSE);
}

// The player has touched a mine in the minesweeper mini-game. This dialog offers to ask a friend for help. Called when the player
// presses the "Ask" button. If the request is sent to the friend, the player can continue the game.
void MinerHelpDialog::onAsk() {
    if (!MinesweeperManager::isValidToPlay()) return; // the game is offline, and isValidToPlay() has shown a message
    disableAskButton();                               // so that the player cannot press it twice
    using Ids = SocApiNetwork::UserIds;
    using Callback = SocApiNetwork::IdsCallback;

    // The request was sent. Lock this friend, so that the player cannot ask them again. This must happen even if the dialog has
    // closed in the meantime, so the callback has a permanent owner.
    const Callback onSent(rt::permanentCallbackOwner(),
                          [window = rt::Weak<MinerHelpDialog>(this), id = friend_->network_id](const Ids&) {
                              Connection::addLock({id}, Connection::MINER_REQUEST_HELP);
                              if (window) window->hideAndCall(window->continueGameCallback_);
                          });
    // The player has cancelled the request, and can ask another friend.
    const Callback onCancelled(this, [this](const Ids&) { offerOtherFriend(); });
    // The request could not be sent, so the game is lost.
    const Callback onFailed(this, [this](const Ids&) { hideAndCall(loseGameCallback_); });

    // Open the request. The social network later calls one of these three callbacks.
    const std::string& recipient = friend_->isRealIdUnknown ? friend_->inviteId : friend_->network_id;
    PellSocApi::api->sendRequest(LangManager::get("post_help_cherry_boom"), {recipient}, onSent, onFailed, onCancelled);
}

void MinerHelpDialog::disableAskButton() {
    isAskingFriend_ = true;
    showFriendToAsk();
}

void MinerHelpDialog::offerOtherFriend() {
    isAskingFriend_ = false;
    pickFriend();
    showFriendToAsk();
}

void MinerHelpDialog::hideAndCall(const OwnedCallback<>& callback) {
    if (isClosingOrClosed()) return;
    hide();
    callback();
}

} // namespace hollyfen
