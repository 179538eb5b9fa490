#include "social/TopFriendsPanel.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "level/BubbleMain.h"
#include "level/Game.h"
#include "level/dialogs/ITopPanel.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "social/FriendsLoader.h"
#include "social/FriendsManager.h"
#include "social/Login.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/TopListItem.h"
#include "social/mail/FacebookPermissionManager.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/containers/MobileScroll.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr int framesUntilSlideIn = 2; // in units of 1/30 s
constexpr rt::Point portraitLoginButtonPosition{418, 275};
constexpr double permissionRequestOffset = 100; // in landscape format, the request for the permission is this much further left
// In landscape format, the panel's background does not cover the panel's left end. So the background's centre is this much
// further right than the panel's centre.
constexpr double backgroundCentreOffset = 20;
constexpr double buttonOffsetFactor = 1.9; // distance from the login button's top to the panel's lower edge, in button heights

bool canSeeFriends() { return FacebookPermissionManager::getInstance().checkPermission(FacebookPermissionManager::USER_FRIENDS); }

int scoreIn(const rt::Value& table, const std::string& id) {
    for (const rt::Value& entry : table.items())
        if (entry["user_id"].text() == id) return entry["score"].integer();
    return 0;
}

} // namespace

bool TopFriendsPanel::hasAnythingToShow() {
    if (canSeeFriends()) return !FriendsManager::instance().appFriends().empty();
    // Without access to the list of friends, the panel offers a login to a guest, or asks a Facebook user for the permission.
    return Login::isPossible() && !PellSocApi::isRUSoc();
}

std::shared_ptr<TopFriendsPanel> TopFriendsPanel::create(const rt::Value& level, bool afterLevel) {
    return rt::make<TopFriendsPanel>(level, afterLevel);
}

TopFriendsPanel::TopFriendsPanel(const rt::Value& level, bool afterLevel)
    : levelId_(level["id"].integer()), isPortrait_(Dim::isPortrait()) {
    if (afterLevel) newScore_ = level["score"].integer();
}

// -- showing and hiding

// Fills this panel, which shows the best scores of the player and the friends on a level. `window`: the window that contains the
// panel.
void TopFriendsPanel::init(Dialog& window) {
    window_ = &window;
    setName("topFriends");
    getChild("gizmo").setTouchable(false); // this invisible object only marks the panel's bounds

    // Find out which friends the panel shows, and in which order.
    rankFriends();

    // Put the panel at its place. This must come before the next step, which can move the panel.
    const rt::Point place = shownPosition();
    setPosition(place.x, place.y);

    // Without a login to Facebook, or without the permission to see the friends, the panel shows a button instead of friends.
    showLoginOrPermissionRequest();
    showRows();
}

void TopFriendsPanel::show(Dialog& window) {
    init(window);
    const rt::Point from = hiddenPosition(), to = shownPosition();
    setPosition(from.x, from.y);
    const auto slideIn = [this, to] { rt::clock().tween(this, TWEEN_DURATION, rt::Ease::OutBack).moveTo(to.x, to.y); };
    TimeoutUtil::callAfterFrames(this, framesUntilSlideIn, slideIn);
}

// The panel's layout contains an invisible object with the name "gizmo", which marks the panel's bounds.
rt::Rect TopFriendsPanel::panelBounds() const { return getChild("gizmo").bounds(); }

// Returns where this panel, a list of the friends' best scores, appears on the screen. On a portrait screen, this is the middle
// of the lower edge. On a landscape screen, it is the middle of the right edge.
rt::Point TopFriendsPanel::shownPosition() const {
    const rt::Rect panel = panelBounds(), screen = Dim::guiRect;
    const rt::Point place = isPortrait_ ? rt::Point{(screen.width - panel.width) / 2, screen.height - panel.height}
                                        : rt::Point{screen.width - panel.width, (screen.height - panel.height) / 2};
    // The panel's position is relative to its parent. So convert `place`, which uses the coordinates of the layer that contains
    // all windows.
    return Dialog::layer()->localToOther(place, *parent());
}

// The panel's place before it slides in: just outside the same edge of the screen.
rt::Point TopFriendsPanel::hiddenPosition() const {
    const rt::Rect panel = panelBounds(), screen = Dim::guiRect;
    const rt::Point place = isPortrait_ ? rt::Point{(screen.width - panel.width) / 2, screen.height}
                                        : rt::Point{screen.width, (screen.height - panel.height) / 2};
    return Dialog::layer()->localToOther(place, *parent());
}

void TopFriendsPanel::smartHide(std::function<void()> afterwards) {
    onHidden_ = std::move(afterwards);
    rt::clock().tween(this, Dialog::HIDE_TIME, rt::Ease::InQuad).fadeTo(0).onComplete([this] { hide(); });
}

void TopFriendsPanel::hide() {
    if (const auto call = std::exchange(onHidden_, {})) call();
    destroy();
}

// -- rows

// Fills `friendsData_` with the player and the friends who play the game. The person with the highest score on this level comes
// first.
void TopFriendsPanel::rankFriends() {
    const SocApiUsers& friends = FriendsManager::instance().appFriends();
    if (!canSeeFriends() || friends.empty()) return;

    // The game server has sent the score of each person on this level. The server uses the same ids as the social network. So if
    // it has not sent the player's id yet, take the id from the social network.
    const rt::Value& table = Main::instance->getTopScoresByLevel(levelId_);
    const std::string& id = Main::player.user_id;
    const int oldScore = scoreIn(table, id.empty() ? PellSocApi::network_user_id() : id);

    // Add the player, but only if they have a score on this level. `newScore_` has a value if the player has just finished the
    // level.
    const bool hasPlayerScore = oldScore > 0 || newScore_;
    if (hasPlayerScore) {
        FriendData player = Main::player.socData ? FriendData(*Main::player.socData) : FriendData();
        player.isPlayer = true;
        player.currentLevelScore = std::max(oldScore, newScore_.value_or(0));
        friendsData_.push_back(player);
    }

    // Add the friends. A friend without a score on this level gets the score 0.
    for (const SocApiUserPtr& user : friends) {
        FriendData data(*user);
        data.currentLevelScore = scoreIn(table, user->network_id);
        friendsData_.push_back(data);
    }

    // Sort the list, and keep only the best 20.
    std::ranges::stable_sort(friendsData_, std::greater(), &FriendData::currentLevelScore);
    friendsData_.resize(std::min(friendsData_.size(), MAX_ROWS));

    storeTopScoringFriends(); // the game tells the player later if they have beaten these friends
}

// Stores the two friends with the highest scores on this level. If the player reaches an even higher score, the game shows these
// friends in BeatFriendOnLevelDialog.
void TopFriendsPanel::storeTopScoringFriends() const {
    // Choose the friends who have a score. `friendsData_` is sorted, so the friend with the highest score comes first.
    std::vector<FriendData> best;
    std::ranges::copy_if(friendsData_, std::back_inserter(best),
                         [](const FriendData& data) { return !data.isPlayer && data.currentLevelScore > 0; });
    best.resize(2); // adds empty entries if fewer than two friends have a score

    // BeatFriendOnLevelDialog reads these variables.
    BubbleMain::friendMaxScoreOnCurrentLevel = std::make_shared<FriendData>(best[0]);
    BubbleMain::friendBeforeTheTopCurrentLevel = std::make_shared<FriendData>(best[1]); // the second best friend
    BubbleMain::levelOfFriendScores = levelId_;
}

// Shows the player and the friends as a list, with one row for each person. They are already sorted by their scores on this
// level.
void TopFriendsPanel::showRows() {
    // Create the rows. If the player is playing the level at the moment, their row shows the current score if it is higher than
    // the old one.
    const BubbleMain* const runningLevel = Display::isGame() ? BubbleMain::getInstance() : nullptr;
    const auto rows = rt::make<rt::Sprite>();
    for (FriendData data : friendsData_) {
        if (data.isPlayer && runningLevel)
            data.currentLevelScore = std::max(data.currentLevelScore, runningLevel->gameState->score);
        // The event TRIGGERED comes when the player taps the heart in the row to send a life.
        rows->add(TopListItem::create(data))->on(TopListItem::TRIGGERED, this, &TopFriendsPanel::onSendLife);
    }

    // Put the rows into a list that the player can scroll. The list places them side by side or one below the other.
    auto& scroll = getChild<MobileScroll>("scroll");
    auto& area = getChild<rt::Sprite>("items_holder"); // the place of the list in the panel
    scroll.orientation = isPortrait_ ? MobileScroll::HORIZONTAL : MobileScroll::VERTICAL;
    scroll.setContent(area, *rows);
    scroll.scrollTo(0);

    // Centre a short list in a portrait panel.
    const bool doAllRowsFit = scroll.scrollMax == 0;
    if (isPortrait_ && doAllRowsFit) area.setX(panelBounds().centre().x - rows->width() / 2);

    area.setTouchable(!friendsData_.empty()); // an empty list ignores touches
}

// Called when the player taps the heart in a friend's row. Sends a life to this friend.
void TopFriendsPanel::onSendLife(rt::Event& event) {
    // Disable the heart, so that the player does not send this friend a second life. The next update of the list enables it again
    // if the life was not sent.
    auto& row = static_cast<TopListItem&>(*event.currentTarget);
    row.setEnabled(false);

    // Show a spinner. It disappears when the life is sent, or by itself after seven seconds.
    LevelLoadingPanel::getInstance().showWithoutCook(LevelLoadingPanel::SpinnerTimeout::SevenSeconds);

    if (NetworkChecker::isOnline())
        sendLife(row.friendData().network_id);
    else
        NetworkChecker::showNoNetwork(); // shows a message in front of the spinner
}

void TopFriendsPanel::sendLife(const std::string& friendId) {
    // Called when the game server has got the life. There are quests in which the player must send lives.
    const auto onSent = [](const Connection::IdList&) { QuestManager::instance().trackProgress(QuestEvent::SEND_LIFE, 1); };
    constexpr int lifeCount = 1;
    Connection::friendRequest(friendId, Connection::FRIEND_REQUEST_SEND_LIFE, lifeCount, onSent);
}

// -- login and permission

// The panel shows the scores of the player's friends. This function shows a request instead if the game cannot see the friends:
// it asks a guest to log in, and a player on Facebook to give the permission to see them.
void TopFriendsPanel::showLoginOrPermissionRequest() {
    const bool mustLogIn = PellSocApi::isNO();
    const bool isOnFacebook = !mustLogIn && !PellSocApi::isRUSoc(); // "RUSoc": one of the three Russian social networks
    const bool mustGivePermission = isOnFacebook && !canSeeFriends();
    const bool showsFriends = !mustLogIn && !mustGivePermission;

    // Both requests have the same background and the same picture. The list of friends has neither.
    getChild(isPortrait_ ? "backTopPort" : "backTopLand").setVisible(!showsFriends);
    getChild("picture").setVisible(!showsFriends);

    // Show the text and the button of the right request. "tf" means "text field".
    getChild("tfConnection").setVisible(mustLogIn);
    getChild("tfAllow").setVisible(mustGivePermission);
    getChild("button_allow").setVisible(mustGivePermission);
    setTextOf("tfConnection", LangManager::get("bests_friends"));
    setTextOf("tfAllow", LangManager::get("solve_friends_4"));
    onPress("button_allow", LangManager::get("button_continue"), [this] { requestFriendsPermission(); });
    if (mustLogIn) showLoginButton();

    // On a landscape screen, the request for the permission is further to the left than the list of friends.
    if (mustGivePermission && !isPortrait_) setX(shownPosition().x - permissionRequestOffset);
}

// Adds a button with which a guest can log in to Facebook.
void TopFriendsPanel::showLoginButton() {
    const auto button = rt::make<SocNetworkButtonMobile>();
    button->init(*this); // adds the button to this panel

    // Put the button at its place. In a landscape panel, this is near the lower edge, in the middle of the visible background.
    if (isPortrait_) {
        button->setPosition(portraitLoginButtonPosition.x, portraitLoginButtonPosition.y);
    } else {
        const rt::Rect panel = panelBounds();
        button->setPosition(panel.centre().x - button->width() / 2 + backgroundCentreOffset,
                            panel.bottom() - buttonOffsetFactor * button->height());
    }

    // When the player has logged in, tell the window that contains this panel.
    button->on(SocNetworkButtonMobile::CONNECTED_EVENT, this, [this] { dispatch(SocNetworkButtonMobile::CONNECTED_EVENT); });
}

void TopFriendsPanel::requestFriendsPermission() {
    auto& permissions = FacebookPermissionManager::getInstance();
    permissions.on(FacebookPermissionManager::USER_FRIENDS, this, &TopFriendsPanel::onPermissionGranted);
    permissions.updatePermission(FacebookPermissionManager::USER_FRIENDS);
}

void TopFriendsPanel::onPermissionGranted() {
    FacebookPermissionManager::getInstance().off(FacebookPermissionManager::USER_FRIENDS, this);
    PellSocApi::friendsLoader->on(FriendsLoader::FRIENDS_LOADED, this, &TopFriendsPanel::onFriendsLoaded);
}

void TopFriendsPanel::onFriendsLoaded() {
    if (auto* const holder = dynamic_cast<ITopPanel*>(window_); holder && !window_->isClosingOrClosed())
        holder->refreshTopPanel();
}

} // namespace hollyfen
