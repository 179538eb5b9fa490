#include "level/dialogs/LevelFailedLastChanceDialog.h"

#include "analytics/PellStatistics.h"
#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "data/ShopListItems.h"
#include "level/Game.h"
#include "level/dialogs/ItemPicture.h"
#include "level/dialogs/Portrait.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Random.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/ShopParts.h"
#include "social/AskFriendsManager.h"
#include "social/FriendsHelper.h"
#include "social/FriendsLoader.h"
#include "social/FriendsLock.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/mail/FacebookPermissionManager.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {
namespace {

constexpr int giftsForFriend[] = {ShopListItems::BOOST_CAT, ShopListItems::BOOST_PICK, ShopListItems::BOOST_PLUS_1};
// The "ask" button ignores further taps for this many milliseconds. It cannot wait for a response, because the social network
// "OK" does not report failures.
constexpr double askButtonPauseMilliseconds = 2000;
// Name of the text field that asks for help against a cherry bomb. The translation "ask_friends" belongs to another text field.
constexpr const char* cherryBombTextName = "ask_friends";

using Permissions = FacebookPermissionManager;
bool isGranted(const char* permission) { return Permissions::getInstance().checkPermission(permission); }

void setButtonEnabled(rt::DisplayObject& button, bool on) {
    button.setTouchable(on);
    button.setAlpha(on ? 1 : 0.5);
}

// Returns true if the player may ask a friend for extra moves or seconds in this level.
bool canAskFriends(int level) {
    const bool isGuest = PellSocApi::isNO(); // the player has not logged in to a social network, so they have no friends
    if (isGuest) return false;

    // The player gets the extra moves when the social network reports that the request was sent. The network "VK" never reports
    // this, so its players cannot ask anybody.
    const bool reportsSentRequests = !PellSocApi::isVK();
    if (!reportsSentRequests) return false;

    // In each attempt at a level, the player can ask at most one friend.
    return AskFriendsManager::canAskFriendOnLevel(level);
}

} // namespace

// Disables the button "buy" while the player is already buying or using the extra moves.
void LevelFailedLastChanceDialog::updateBuyButton() { setButtonEnabled(getChild("buy_button"), !isWaitingForItem_); }

void LevelFailedLastChanceDialog::showResults(int endCode, const std::shared_ptr<Game>& record) {
    const int item = record->type == Game::ON_TIME ? ShopListItems::ADD_TIME : ShopListItems::FIVE_MOVES;
    offerItem(endCode, record, ShopListItems::getInstance().getBoosterById(item));
}

std::string LevelFailedLastChanceDialog::headerText() const {
    if (wasLostToCherryBomb()) return LangManager::get("header_level_failed_cherrybomb");
    return LangManager::get(isTimed() ? "header_level_failed_time" : "header_level_failed_last_chance");
}

// Returns for example "+15 sec" or "+5 moves".
std::string LevelFailedLastChanceDialog::offeredAmountText() const {
    if (!isTimed()) return LangManager::get("booster_description_1");
    const int extraSeconds = item_ ? item_->getCount() : 0;
    return "+" + std::to_string(extraSeconds) + " " + LangManager::get("sec");
}

// Fills the dialog that offers extra moves or seconds to a player who has lost a level. Called before the dialog appears, and
// again when the screen was rotated.
void LevelFailedLastChanceDialog::fillLayout() {
    setTextOf("header", headerText());

    // Show the item that the player can use or buy, for example "+5 moves". It also delays the explosion of cherry bombs. The
    // dialog says so if there are cherry bombs on the field.
    setTextOf("add_time_count", offeredAmountText());
    if (hasChild("prolong_cherrybombs")) {
        setTextOf("prolong_cherrybombs", LangManager::get("booster_bonus_cherrybombs"));
        getChild("prolong_cherrybombs").setVisible(hasCherryBomb());
    }
    if (item_) showItemPicture(*this, item_->iconTexture());

    // Show the button to use or buy the item. Show the player's gold only if they have to buy it.
    keepGoldUpdated(*this);
    const bool isItemOwned = showUseOrBuyButton(LangManager::get("button_buy"));
    updateBuyButton(); // disables the button "buy" if the player is already buying the item
    getChild("coinsBalance").setVisible(!isItemOwned);

    // Show a panel beside the dialog. There, the player can ask a friend for help. On Facebook, this needs the player's
    // permission, so the panel may first ask for it.
    getChild("twitterPanel").setVisible(false); // never used
    fillFriendPanel();
    fillFacebookPanel();
    const bool canAskFriends = isGranted(Permissions::USER_FRIENDS) && isGranted(Permissions::PUBLISH_ACTIONS);
    showSidePanel(PellSocApi::isFb() && !canAskFriends ? SidePanel::FacebookPermission : SidePanel::AskFriend);
}

// -- side panel

// Fills the panel that appears on Facebook if the game lacks a permission that it needs to ask a friend for help. The panel says:
// "Let the game see your friends, so that they can help."
void LevelFailedLastChanceDialog::fillFacebookPanel() {
    Container& panel = getChild<Container>("permissionPanel");
    panel.setTextOf("ask_friends", LangManager::get("solve_friends_3"));
    panel.onPress("allow_button", LangManager::get("allow_permissions"), [this] { requestFacebookPermissions(); });
}

// Writes the texts of the panel beside the dialog. There, the player can ask a friend for help after losing a level.
void LevelFailedLastChanceDialog::fillFriendPanel() {
    Container& panel = getChild<Container>("rightPanel");

    // If the level was lost to a cherry bomb, the panel shows a single text.
    panel.setTextOf(cherryBombTextName, LangManager::get("ask_frend_help_cherry_boom"));
    panel.getChild(cherryBombTextName).setVisible(wasLostToCherryBomb());

    // Otherwise, the panel shows three lines: "Ask your friends for", "+3 moves" and "It's free!".
    panel.setTextOf("ask_text_1", LangManager::get("ask_friends"));
    panel.setTextOf("have_moves", LangManager::get(isTimed() ? "have_time" : "have_moves"));
    panel.setTextOf("ask_text_2", LangManager::get("free_text"));
    for (const char* const name : {"ask_text_1", "have_moves", "ask_text_2"})
        panel.getChild(name).setVisible(!wasLostToCherryBomb());

    panel.onPress("ask_button", LangManager::get("ask_button"), [this] { onAskFriend(); });
}

// Shows one of the two panels beside the dialog. `kind` says which: the player can ask a friend for help, or can give the
// permission that this needs.
void LevelFailedLastChanceDialog::showSidePanel(SidePanel kind) {
    // Show the panel and hide the other one. If there is no friend to ask, also hide the friend panel.
    friendToAsk_ = chooseFriend();
    Container& friendPanel = getChild<Container>("rightPanel");
    friendPanel.setVisible(friendToAsk_ && kind == SidePanel::AskFriend);
    getChild("permissionPanel").setVisible(kind == SidePanel::FacebookPermission);

    // Show the friend's photo on the friend panel. If this panel is hidden, this has no visible effect.
    if (friendToAsk_) Portrait{friendToAsk_->photo, friendToAsk_->vip}.showIn(friendPanel, "avatar", "vip_sticker");
    enableAskButton(friendToAsk_ != nullptr);

    // Centre the dialog together with its panel. If the dialog is not open yet, the base class does this when it appears.
    if (currentState() != SHOWED) return;
    const rt::Point place = centredPosition(dialogBounds());
    setPosition(place.x, place.y);
}

rt::Rect LevelFailedLastChanceDialog::dialogBounds() const {
    for (const char* const name : {"rightPanel", "permissionPanel"})
        if (const rt::DisplayObject* const panel = findChild(name); panel && panel->isVisible())
            return dialogBounds_.united(panel->bounds());
    return dialogBounds_;
}

// Returns a friend whom the player can ask for extra moves or seconds. Returns null if there is none.
SocApiUserPtr LevelFailedLastChanceDialog::chooseFriend() const {
    if (!canAskFriends(game_->level)) return nullptr;

    // Choose the first friend who was not asked recently. Each time the player cancels a request, the search begins one place
    // further down the list, so that the dialog can suggest another friend.
    const SocApiUsers friends = FriendsHelper::getListFor3MovesRequests();
    for (std::size_t i = nextFriendIndex_; i < friends.size(); ++i) {
        const bool wasAskedRecently = FriendsLock::instance().isLocked(friends[i]->network_id, Connection::FRIEND_ASK_3_MOVES);
        if (!wasAskedRecently) return friends[i];
    }
    return nullptr;
}

void LevelFailedLastChanceDialog::enableAskButton(bool on) {
    Button& ask = getChild<Container>("rightPanel").getChild<Button>("ask_button");
    setButtonEnabled(ask, on);
    const bool hasFriends = !FriendsManager::instance().allFriends().empty();
    const char* const disabledHint = hasFriends ? "ask_button_hint_closed"_text : "ask_button_hint_no_friends"_text;
    ask.hint = LangManager::get(on ? "ask_button_hint_open"_text : disabledHint);
}

// -- asking a friend

// Called when the player presses the button that asks a friend for extra moves or seconds.
void LevelFailedLastChanceDialog::onAskFriend() {
    // After a tap, ignore the button for two seconds, so that the request is not sent twice.
    const bool wasJustPressed = rt::gameMilliseconds() < askButtonReadyTime_;
    if (!friendToAsk_ || isClosingOrClosed() || wasJustPressed || !NetworkChecker::getInstance().networkAvailable()) return;
    askButtonReadyTime_ = rt::gameMilliseconds() + askButtonPauseMilliseconds;

    // The social network calls one of these functions when the request was sent, has failed or was cancelled by the player.
    using Ids = SocApiNetwork::UserIds;
    const auto onSent = [this, id = friendToAsk_->network_id](const Ids&) { onRequestSent(id); };
    const auto onFailed = [this](const Ids&) { onRequestFailed(); };
    const auto onCancelled = [this](const Ids&) { onRequestCancelled(); };

    // Send the request. Facebook does not tell the game the real id of some friends, but only an id for invitations.
    const std::string& recipient = friendToAsk_->isRealIdUnknown ? friendToAsk_->inviteId : friendToAsk_->network_id;
    const std::string message = LangManager::get(FriendsHelper::randomMessageKey());
    PellSocApi::api->sendRequest(message, {recipient}, {this, onSent}, {this, onFailed}, {this, onCancelled});
}

// Called when the social network has sent the player's request for extra moves or seconds to a friend.
void LevelFailedLastChanceDialog::onRequestSent(const std::string& friendId) {
    // Report the request to the statistics.
    const int level = game_->level;
    PellStatistics::trackCustom("friends_help", 0, std::to_string(level));
    PellStatistics::trackRequest(Main::player.user_id, friendId);

    // Give the friend a random booster as a gift.
    const int gift = giftsForFriend[rt::visualRandom().integerBelow(int(std::size(giftsForFriend)))];
    Connection::friendRequestDailyBonus(friendId, Connection::FRIEND_REQUEST_DAILY, gift);

    // Give the player the extra moves or seconds as soon as the server has answered. The friend does not have to do anything.
    Connection::useViralHelp(level, {this, [this](bool /*alwaysTrue*/) { addMovesOrTime(); }});

    // The player cannot ask the same friend again for some time, and cannot ask any other friend on this level.
    Connection::addLock({friendId}, Connection::FRIEND_ASK_3_MOVES);
    enableAskButton(false);
    AskFriendsManager::askedFriendOnLevel(level);
}

// The player does not want to ask this friend, so suggests another friend.
void LevelFailedLastChanceDialog::onRequestCancelled() {
    ++nextFriendIndex_;
    askButtonReadyTime_ = 0; // the player can press the button again immediately
    showSidePanel(SidePanel::AskFriend);
}

// The player has only one try: if the request could not be sent, closes the dialog, which ends the level as lost. But if the
// player is just buying extra moves, the dialog must stay open until the purchase ends.
void LevelFailedLastChanceDialog::onRequestFailed() {
    ++nextFriendIndex_;
    const bool isBuyingMoves = isWaitingForItem_;
    if (!isBuyingMoves) hide();
}

// Gives the player extra moves or seconds as a reward for asking a friend. If a purchase is in progress, onItemTaken() or
// onPurchaseFailed() gives the reward when the purchase ends.
void LevelFailedLastChanceDialog::addMovesOrTime() {
    extraMovesOrSeconds_ = isTimed() ? TIME_ON_ASK : MOVES_ON_ASK;
    if (!isWaitingForItem_) resumeLevel(extraMovesOrSeconds_);
}

void LevelFailedLastChanceDialog::onItemTaken() { resumeLevel(item_->getCount() + extraMovesOrSeconds_); }

void LevelFailedLastChanceDialog::onPurchaseFailed() {
    ++nextFriendIndex_;
    if (extraMovesOrSeconds_ > 0) resumeLevel(extraMovesOrSeconds_);
}

// -- Facebook's permissions

void LevelFailedLastChanceDialog::requestFacebookPermissions() {
    Permissions::getInstance().on(Permissions::PUBLISH_ACTIONS, this, &LevelFailedLastChanceDialog::onPublishPermissionGranted);
    if (PellSocApi::friendsLoader)
        PellSocApi::friendsLoader->on(FriendsLoader::FRIENDS_LOADED, this,
                                      &LevelFailedLastChanceDialog::showFriendPanelIfAllowed);
    Permissions::getInstance().updatePermission(fmt::format("{},{}", Permissions::USER_FRIENDS, Permissions::PUBLISH_ACTIONS));
}

void LevelFailedLastChanceDialog::onPublishPermissionGranted() {
    if (isGranted(Permissions::USER_FRIENDS)) showFriendPanelIfAllowed();
}

void LevelFailedLastChanceDialog::showFriendPanelIfAllowed() {
    if (!isClosingOrClosed() && isGranted(Permissions::PUBLISH_ACTIONS)) showSidePanel(SidePanel::AskFriend);
}

} // namespace hollyfen
