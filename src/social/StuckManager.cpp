#include "social/StuckManager.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "level/BubbleMain.h"
#include "level/Game.h"
#include "map/Map.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "social/FriendsHelper.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>

namespace hollyfen {
namespace {

using rt::Value;

constexpr int framesBetweenRequests = 300; // in units of 1/30 s
constexpr double fadeOutSeconds = 3, secondsBetweenClouds = 0.2;
constexpr int cloudCount = 3;

SocApiUserPtr friendById(const std::string& uid) {
    const auto& friends = FriendsManager::instance().allFriendsHash();
    const auto found = friends.find(uid);
    return found == friends.end() ? nullptr : found->second;
}

bool isStuckOnLevel(const std::string& uid) {
    const SocApiUserPtr user = friendById(uid);
    return user && user->isStuckOnLevel;
}

void receiveHelp(const std::string& helper) {
    Main::player.haveHelpOnJammedLevel = helper;
    if (Display::isMap()) Map::getInstance().updateLevelButton(Main::player.level());
    if (BubbleMain* const level = BubbleMain::getInstance(); level && Display::isGame()) level->checkJammed();
}

// Enlarges the object while it fades out. Then hides it and restores its size and alpha, so that the game can show it again.
void fadeOut(rt::DisplayObject& object) {
    // This function is called at the end. It remembers the object's size and alpha from before the animation.
    const auto hideAndRestore = [&object, scaleX = object.scaleX(), scaleY = object.scaleY(), alpha = object.alpha()] {
        object.setVisible(false);
        object.setScaleX(scaleX);
        object.setScaleY(scaleY);
        object.setAlpha(alpha);
    };

    // Start the animation.
    rt::clock()
        .tween(&object, fadeOutSeconds, rt::Ease::OutQuad)
        .scaleTo(2 * object.scaleX())
        .alphaTo(0)
        .onComplete(hideAndRestore);
}

// A spider's web covers the picture of a friend who is stuck on a level. When the player helps this friend, the web disappears.
// This function shows some clouds of dust beside the web, one after another.
void showDustClouds(rt::DisplayObject& web) {
    auto* const sprite = dynamic_cast<rt::Sprite*>(&web); // only a sprite can contain the clouds
    if (!sprite) return;

    // The clouds appear to the right of the web, in its upper part. Measure the web before the first cloud appears, because the
    // clouds make it larger.
    const rt::Rect bounds = web.localBounds();
    const rt::Point place{bounds.x + 1.2 * bounds.width, bounds.y + bounds.height / 3};
    const auto showCloud = [sprite, place] {
        ParticleManager::createParticles(*sprite, ParticlesPreset::WEB_DUST, place.x, place.y);
    };

    for (int cloud = 0; cloud < cloudCount; ++cloud) rt::clock().afterSeconds(cloud * secondsBetweenClouds, sprite, showCloud);
}

} // namespace

StuckManager& StuckManager::instance() {
    static StuckManager manager;
    return manager;
}

// -- the list of friends who are stuck on a level

void StuckManager::updateStuckList() {
    const bool isOnFacebook = !PellSocApi::isNO() && !PellSocApi::isRUSoc();
    if (pauseBetweenRequests_ || !isOnFacebook) return;
    pauseRequests();
    const auto endPause = [this] { pauseBetweenRequests_.reset(); }; // after a failure, the next request can be sent immediately
    Connection::loadJammedFriends({this, [this](const Value& answer) { onStuckFriendsLoaded(answer); }}, {this, endPause});
}

// Prevents further requests for ten seconds. If there is already a pause, the ten seconds begin again.
void StuckManager::pauseRequests() {
    rt::CallbackOwner& pause = pauseBetweenRequests_.emplace(); // replaces the previous pause, and thereby cancels its timer
    const auto endPause = [this] { pauseBetweenRequests_.reset(); };
    TimeoutUtil::callAfterFrames(&pause, framesBetweenRequests, endPause, TimeoutUtil::Cancellable::No);
}

void StuckManager::onStuckFriendsLoaded(const Value& answer) {
    pauseRequests();
    setStuckList(answer["friends_jammed"]);
    if (const Value helper = answer["help_jammed_level"]; helper.isText() || helper.isNumber()) receiveHelp(helper.text());
}

// Reads the game server's list of the friends who are stuck on a level. Leaves out invalid entries.
std::vector<StuckManager::StuckFriend> StuckManager::readStuckFriends(const Value& list) {
    std::vector<StuckFriend> friends;
    for (const Value& entry : list.items()) {
        if (entry.isRecord())
            friends.push_back({entry["user_id"].text(), entry["level"].integer()});
        else
            Log::w("StuckManager.setStuckList: List of stuck friends is not valid, broken object=" + rt::json::write(entry));
    }
    return friends;
}

// Called when the game server has sent the list of friends who are stuck on a level. Marks these friends, so that the player can
// help them.
void StuckManager::setStuckList(const Value& list) {
    const std::vector<StuckFriend> newList = readStuckFriends(list);

    // Compare the new list with the previous list. A mark only says that a friend is stuck, and not on which level. So compare
    // only the ids of the friends.
    const bool areSameFriends = std::ranges::equal(newList, stuckFriends_, {}, &StuckFriend::uid, &StuckFriend::uid);

    // A login removes all marks, because the game then creates new objects for the player and the friends. So if the player's
    // object is not the same as at the last call, the player has logged in again.
    const SocApiUserPtr& playerProfile = FriendsManager::instance().playerProfile;
    const bool hasLoggedInAgain = playerProfile != lastPlayerProfile_.lock();

    // If the right friends are already marked, there is nothing to do.
    if (areSameFriends && !hasLoggedInAgain) return;

    // Remember the list and the player's object for the next call.
    stuckFriends_ = newList;
    lastPlayerProfile_ = playerProfile;

    // Remove all old marks, and then mark the friends in the list.
    for (const SocApiUserPtr& user : FriendsManager::instance().allFriends()) user->isStuckOnLevel = false;
    for (const StuckFriend& entry : stuckFriends_)
        if (const SocApiUserPtr user = friendById(entry.uid)) user->isStuckOnLevel = true;

    // Tell the map, which shows who is stuck.
    Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::JAMMED_FRIENDS_UPDATED));
}

std::string StuckManager::getLevelType(const std::string& uid) const {
    const auto found = std::ranges::find(stuckFriends_, uid, &StuckFriend::uid);
    return found == stuckFriends_.end() ? "move" : Game::getLevelById(found->level)["type"].text("move");
}

// -- helping a stuck friend

// Called when the player taps a friend who is stuck on a level. Sends the friend a message on the social network, and then sends
// the help to the game server. If the message cannot be sent, the friend stays stuck, and the player can tap the friend again.
// - gui: the objects that show that the friend is stuck, such as the spider's web over the friend's picture
// - callback: called when the friend has got help and these objects have disappeared
void StuckManager::helpFriend(const std::string& uid, const std::string& /*gameType*/,
                              const std::vector<rt::DisplayObjectPtr>& gui, OwnedCallback<> callback) {
    if (!isStuckOnLevel(uid)) return Log::i("StuckManager.unstuck: this friend is not stuck:", uid);

    // Remember what must happen when the friend has got help. A second tap on the same friend replaces this.
    HelpedFriend help;
    for (const rt::DisplayObjectPtr& part : gui) help.objectsToFadeOut.emplace_back(part.get());
    help.onHelped = std::move(callback);
    helpedFriends_[uid] = std::move(help);

    // Send the message. If the friend has got it, send the help. `reached` contains the ids of the friends who have got it.
    const auto onSent = [this](const SocApiNetwork::UserIds& reached) {
        if (!reached.empty()) sendHelp(reached.front());
    };
    const auto onNotSent = [](const SocApiNetwork::UserIds&) { Log::i("StuckManager.unstuck: the request was not sent"); };
    const std::string message = LangManager::getText(FriendsHelper::randomMessageKey());
    PellSocApi::api->sendRequest(message, {uid}, {this, onSent}, /*failed=*/onNotSent, /*cancelled=*/onNotSent);
}

void StuckManager::sendHelp(const std::string& uid) {
    const Value help = Value::record({{"action", "help"}, {"user_id", uid}});
    Connection::accept_help_jammed_level(Value::record({{"j_data", rt::json::write(help)}}),
                                         {this, [this](const Value& status) { onHelpResponse(status); }});
}

// The player has sent help to a friend who is stuck on a level. Called when the game server has answered. Shows the result, and
// removes the spider's web that covers this friend's picture.
void StuckManager::onHelpResponse(const Value& status) {
    // The server sends a record, or a text that contains the record.
    const Value response = status.isText() ? rt::json::parse(status.text()).value_or(Value()) : status;

    if (response.has("ok")) { // the friend gets the help
        const std::string friendId = response["ok"].text();
        NotificationToaster::getInstance().show(LangManager::getText("help_send"), NotificationToaster::CHECK_MARK);
        removeSpiderWeb(friendId, DustEffect::Show);
    } else if (response.has("error_help_jammed_level")) { // somebody else has already helped this friend
        const std::string friendId = response["error_help_jammed_level"].text();
        NotificationToaster::getInstance().show(LangManager::getText("jammed_oooops"), NotificationToaster::CROSS_MARK);
        removeSpiderWeb(friendId, DustEffect::None);
    } else {
        Log::w("StuckManager: the game server's response to the help is invalid");
    }
}

// Called when somebody has helped a friend who is stuck on a level. Fades out the spider's web that covers this friend's picture.
// `dust`: whether clouds of dust appear beside the web.
void StuckManager::removeSpiderWeb(const std::string& uid, DustEffect dust) {
    // helpFriend() has stored the objects that must fade out.
    const auto help = helpedFriends_.find(uid);
    if (!isStuckOnLevel(uid) || help == helpedFriends_.end()) return;
    friendById(uid)->isStuckOnLevel = false;

    // Fade out the web and the other objects that show that the friend is stuck. The web is the first object.
    const auto& objects = help->second.objectsToFadeOut;
    const bool hasWeb = !objects.empty() && objects.front();
    if (dust == DustEffect::Show && hasWeb) showDustClouds(*objects.front().get());
    for (const auto& object : objects)
        if (object) fadeOut(*object.get()); // null: the object does not exist any more

    // After the fade-out, tell the game that the friend has got help. Use a timer for this, because it also works if the web is
    // destroyed before the end of the fade-out.
    rt::clock().afterSeconds(fadeOutSeconds, this, [this, uid, callback = help->second.onHelped] {
        callback(); // the caller of helpFriend() has passed this function
        helpedFriends_.erase(uid);
        Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UNJAMMED_FRIEND, Value::record({{"id", uid}})));
    });
}

} // namespace hollyfen
