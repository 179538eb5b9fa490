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
constexpr double loginButtonRise = 1.9; // distance from the login button's top to the panel's lower edge, in button heights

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

void TopFriendsPanel::init(Dialog& window) {
    window_ = &window;
    setName("topFriends");
    getChild("gizmo").setTouchable(false); // this invisible object only marks the panel's bounds
    rankFriends();
    const rt::Point place = shownPosition();
    setPosition(place.x, place.y);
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
    // A position is always relative to the parent, so convert the place on the screen to the parent's coordinates.
    return Dialog::layer()->convertPoint(place, *parent());
}

// The panel's place before it slides in: just outside the same edge of the screen.
rt::Point TopFriendsPanel::hiddenPosition() const {
    const rt::Rect panel = panelBounds(), screen = Dim::guiRect;
    const rt::Point place = isPortrait_ ? rt::Point{(screen.width - panel.width) / 2, screen.height}
                                        : rt::Point{screen.width, (screen.height - panel.height) / 2};
    return Dialog::layer()->convertPoint(place, *parent());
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

void TopFriendsPanel::rankFriends() {
    const SocApiUsers& friends = FriendsManager::instance().appFriends();
    if (!canSeeFriends() || friends.empty()) return;
    const rt::Value& table = Main::instance->getTopScoresByLevel(levelId_);
    const std::string& id = Main::player.user_id; // empty until the game server has sent the player's data
    const int oldScore = scoreIn(table, id.empty() ? PellSocApi::network_user_id() : id);
    const bool hasPlayerScore = oldScore > 0 || newScore_;
    if (hasPlayerScore) {
        FriendData player = Main::player.socData ? FriendData(*Main::player.socData) : FriendData();
        player.isPlayer = true;
        player.currentLevelScore = std::max(oldScore, newScore_.value_or(0));
        friendsData_.push_back(player);
    }
    for (const SocApiUserPtr& user : friends) {
        FriendData data(*user);
        data.currentLevelScore = scoreIn(table, user->network_id);
        friendsData_.push_back(data);
    }
    std::ranges::stable_sort(friendsData_, std::greater(), &FriendData::currentLevelScore);
    friendsData_.resize(std::min(friendsData_.size(), MAX_ROWS));
    storeTopScoringFriends();
}

// Stores the two friends with the highest scores on this level. If the player reaches an even higher score, the game shows these
// friends in BeatFriendOnLevelDialog.
void TopFriendsPanel::storeTopScoringFriends() const {
    std::vector<FriendData> best; // the highest score comes first, as in `friendsData_`
    std::ranges::copy_if(friendsData_, std::back_inserter(best),
                         [](const FriendData& data) { return !data.isPlayer && data.currentLevelScore > 0; });
    best.resize(2); // adds empty entries if fewer than two friends have a score
    BubbleMain::friendMaxScoreOnCurrentLevel = std::make_shared<FriendData>(best[0]);
    BubbleMain::friendBeforeTheTopCurrentLevel = std::make_shared<FriendData>(best[1]);
    BubbleMain::levelOfFriendScores = levelId_;
}

void TopFriendsPanel::showRows() {
    const BubbleMain* const runningLevel = Display::isGame() ? BubbleMain::getInstance() : nullptr;
    const auto rows = rt::make<rt::Sprite>();
    for (FriendData data : friendsData_) {
        if (data.isPlayer && runningLevel)
            data.currentLevelScore = std::max(data.currentLevelScore, runningLevel->gameState->score);
        rows->add(TopListItem::create(data))->on(TopListItem::TRIGGERED, this, &TopFriendsPanel::onSendLife);
    }
    auto& scroll = getChild<MobileScroll>("scroll");
    auto& area = getChild<rt::Sprite>("items_holder");
    scroll.orientation = isPortrait_ ? MobileScroll::HORIZONTAL : MobileScroll::VERTICAL;
    scroll.setContent(area, *rows);
    scroll.scrollTo(0);
    const bool doAllRowsFit = scroll.scrollMax == 0;
    if (isPortrait_ && doAllRowsFit) area.setX(panelBounds().centre().x - rows->width() / 2); // centres the rows
    area.setTouchable(!friendsData_.empty());
}

// Sends a life to the friend in this row. If the device is offline, the row stays disabled until the panel is opened again or the
// event UI_UPDATE_FRIENDS is dispatched.
void TopFriendsPanel::onSendLife(rt::Event& event) {
    auto& row = static_cast<TopListItem&>(*event.currentTarget);
    row.setEnabled(false);
    LevelLoadingPanel::getInstance().showWithoutCook(); // shows a spinner until friendRequest() hides it, or for seven seconds
    const bool isOnline = NetworkChecker::getInstance().networkAvailable(); // if not, this call also shows a message
    if (!isOnline) return;
    constexpr int lifeCount = 1;
    Connection::friendRequest(row.friendData().network_id, Connection::FRIEND_REQUEST_SEND_LIFE, lifeCount,
                              [](const Connection::Ids&) { QuestManager::instance().trackProgress(QuestEvent::SEND_LIFE, 1); });
}

// -- login and permission

void TopFriendsPanel::showLoginOrPermissionRequest() {
    const bool isGuest = PellSocApi::isNO();
    const bool isOnFacebook = !isGuest && !PellSocApi::isRUSoc();
    const bool needsPermission = isOnFacebook && !canSeeFriends();
    getChild(isPortrait_ ? "backTopPort" : "backTopLand").setVisible(isGuest || needsPermission);
    getChild("picture").setVisible(isGuest || needsPermission);
    getChild("tfConnection").setVisible(isGuest);
    getChild("tfAllow").setVisible(needsPermission);
    getChild("button_allow").setVisible(needsPermission);
    setTextOf("tfConnection", LangManager::get("bests_friends"));
    setTextOf("tfAllow", LangManager::get("solve_friends_4"));
    onPress("button_allow", LangManager::get("button_continue"), [this] { onAllow(); });
    if (isGuest) showLoginButton();
    if (needsPermission && !isPortrait_) setX(x() - permissionRequestOffset); // init() has just set the usual position
}

void TopFriendsPanel::showLoginButton() {
    const auto button = rt::make<SocNetworkButtonMobile>();
    button->init(*this);
    if (isPortrait_) {
        button->setPosition(portraitLoginButtonPosition.x, portraitLoginButtonPosition.y);
    } else {
        const rt::Rect panel = panelBounds();
        button->setPosition(panel.centre().x - button->width() / 2 + backgroundCentreOffset,
                            panel.bottom() - loginButtonRise * button->height());
    }
    button->on(SocNetworkButtonMobile::CONNECTED_EVENT, this, [this] { dispatch(SocNetworkButtonMobile::CONNECTED_EVENT); });
}

void TopFriendsPanel::onAllow() {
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
