#include "social/StuckManager.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/GameUtils.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "level/BubbleMain.h"
#include "level/Game.h"
#include "map/Map.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>

namespace hollyfen {
namespace {

using rt::Value;

constexpr int requestPauseFrames = 300;                         // in units of 1/30 s
constexpr double fadeOutSeconds = 3, secondsBetweenPuffs = 0.2; // seconds
constexpr int puffCount = 3;

SocApiUserPtr friendById(const std::string& uid) {
    const auto& friends = FriendsManager::instance().allFriendsHash();
    const auto found = friends.find(uid);
    return found == friends.end() ? nullptr : found->second;
}

bool isStuck(const std::string& uid) {
    const SocApiUserPtr user = friendById(uid);
    return user && user->isStuck;
}

void receiveHelp(const std::string& helper) {
    Main::player.haveHelpOnJammedLevel = helper;
    if (Display::isMap()) Map::getInstance().updateLevelButton(Main::player.level());
    if (BubbleMain* const level = BubbleMain::getInstance(); level && Display::isGame()) level->checkJammed();
}

void fadeOut(rt::DisplayObject& part) {
    rt::clock()
        .tween(&part, fadeOutSeconds, rt::Ease::OutQuad)
        .scaleTo(2 * part.scaleX())
        .alphaTo(0)
        // Restore the old size and alpha, because the object is shown again if the friend gets stuck a second time.
        .onComplete([&part, oldScaleX = part.scaleX(), oldScaleY = part.scaleY(), oldAlpha = part.alpha()] {
            part.setVisible(false);
            part.setScaleX(oldScaleX);
            part.setScaleY(oldScaleY);
            part.setAlpha(oldAlpha);
        });
}

// Shows some clouds of dust beside the spider's web. Calculates the position of the clouds before the first cloud appears,
// because clouds enlarge the web's bounds.
void showDustClouds(rt::DisplayObject& web) {
    auto* const inside = dynamic_cast<rt::Sprite*>(&web);
    if (!inside) return;
    const rt::Rect box = web.localBounds();
    const rt::Point place{box.x + 1.2 * box.width, box.y + box.height / 3};
    for (int puff = 0; puff < puffCount; ++puff)
        rt::clock().afterSeconds(puff * secondsBetweenPuffs, inside, [inside, place] {
            ParticleManager::createParticles(*inside, ParticlesPreset::WEB_DUST, place.x, place.y);
        });
}

} // namespace

StuckManager& StuckManager::instance() {
    static StuckManager manager;
    return manager;
}

// -- the list of friends who are stuck on a level

void StuckManager::updateStuckList() {
    if (requestPause_ || PellSocApi::isNO() || PellSocApi::isRUSoc()) return;
    // Do not send another request in the next ten seconds, unless this request fails.
    pauseRequests();
    Connection::loadJammedFriends({this, [this](const Value& answer) { onStuckList(answer); }},
                                  {this, [this] { requestPause_.reset(); }});
}

void StuckManager::pauseRequests() {
    rt::Owner& newPause = requestPause_.emplace(); // destroys the previous pause, and with it the timer that would end it
    TimeoutUtil::callAfterFrames(
        &newPause, requestPauseFrames, [this] { requestPause_.reset(); }, TimeoutUtil::OnClear::Keep);
}

void StuckManager::onStuckList(const Value& answer) {
    pauseRequests();
    setStuckList(answer["friends_jammed"]);
    if (const Value helper = answer["help_jammed_level"]; helper.isText() || helper.isNumber()) receiveHelp(helper.text());
}

void StuckManager::setStuckList(const Value& list) {
    std::vector<StuckFriend> fresh;
    for (const Value& entry : list.items()) {
        if (entry.isRecord())
            fresh.push_back({entry["user_id"].text(), entry["level"].integer()});
        else
            Log::w("StuckManager.setStuckList: List of stuck friends is not valid, broken object=" + rt::json::write(entry));
    }
    // `isStuck` marks a friend who is stuck on a level. A login creates new profiles for all friends, without this mark. So set
    // the marks again after a login, even if the server has sent the same list as before.
    const bool isSameLogin = profileAtUpdate_.lock() == FriendsManager::instance().playerProfile;
    // Compares only the friends, not their levels. So a new level is ignored until another friend is added or removed.
    const bool areSameFriends = std::ranges::equal(fresh, stuckFriends_, {}, &StuckFriend::uid, &StuckFriend::uid);
    if (isSameLogin && areSameFriends) return;
    stuckFriends_ = std::move(fresh);
    profileAtUpdate_ = FriendsManager::instance().playerProfile;
    for (const SocApiUserPtr& user : FriendsManager::instance().allFriends()) user->isStuck = false;
    for (const StuckFriend& entry : stuckFriends_)
        if (const SocApiUserPtr user = friendById(entry.uid)) user->isStuck = true;
    Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::JAMMED_FRIENDS_UPDATED));
}

std::string StuckManager::getLevelType(const std::string& uid) const {
    const auto found = std::ranges::find(stuckFriends_, uid, &StuckFriend::uid);
    return found == stuckFriends_.end() ? "move" : Game::getLevelById(found->level)["type"].text("move");
}

// -- helping a stuck friend

void StuckManager::helpFriend(const std::string& uid, const std::string& gameType, const std::vector<rt::DisplayPtr>& gui,
                              OwnedCallback<> callback) {
    if (!isStuck(uid)) return Log::i("StuckManager.unstuck: this friend is not stuck:", uid);
    PendingHelp help; // removeSpiderWeb() needs this data when the game server has responded
    for (const rt::DisplayPtr& part : gui) help.objectsToFadeOut.emplace_back(part.get());
    help.gameType = gameType.empty() ? getLevelType(uid) : gameType;
    help.callback = std::move(callback);
    pendingHelp_[uid] = std::move(help);

    const auto notSent = [](const SocApiNetwork::Ids&) { Log::i("StuckManager.unstuck: the request was not sent"); };
    const auto sent = [this](const SocApiNetwork::Ids& reached) {
        if (!reached.empty()) sendHelp(reached.front());
    };
    const int textNumber = GameUtils::getRandom(12, 1); // there are twelve texts for such a request
    const std::string text = LangManager::getText("post_invite_" + std::to_string(textNumber));
    PellSocApi::api->sendRequest(text, {uid}, {this, sent}, notSent, notSent);
}

void StuckManager::sendHelp(const std::string& uid) {
    const Value help = Value::record({{"action", "help"}, {"user_id", uid}});
    Connection::accept_help_jammed_level(Value::record({{"j_data", rt::json::write(help)}}),
                                         {this, [this](const Value& status) { onHelpResponse(status); }});
}

void StuckManager::onHelpResponse(const Value& status) {
    // The response contains the friend's id, either as "ok" or as "error_help_jammed_level".
    const Value response = status.isText() ? rt::json::parse(status.text()).value_or(Value()) : status;
    const bool helped = response.has("ok");
    const char* const result = helped ? "ok" : "error_help_jammed_level";
    if (!response.has(result)) return Log::w("StuckManager: the game server's response to the help is invalid");
    NotificationToaster::getInstance().show(LangManager::getText(helped ? "help_send" : "jammed_oooops"),
                                            helped ? NotificationToaster::CHECK_MARK : NotificationToaster::CROSS_MARK);
    // Remove the web even after an error, which means that somebody else has already helped this friend.
    removeSpiderWeb(response[std::string_view(result)].text(), helped);
}

// Fades out the spider's web that covers the picture of a friend who is stuck on a level.
void StuckManager::removeSpiderWeb(const std::string& uid, bool withDust) {
    const auto help = pendingHelp_.find(uid);
    if (!isStuck(uid) || help == pendingHelp_.end()) return;
    friendById(uid)->isStuck = false;
    const auto& objects = help->second.objectsToFadeOut; // the first object is the web
    if (withDust && !objects.empty() && objects.front()) showDustClouds(*objects.front().get());
    for (const auto& object : objects)
        if (object) fadeOut(*object.get());
    // Use a timer instead of the tween's `onComplete`, because `onComplete` is never called if the spider's web is disposed
    // before the tween has ended.
    rt::clock().afterSeconds(fadeOutSeconds, this, [this, uid, callback = help->second.callback] {
        callback();
        pendingHelp_.erase(uid);
        Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UNJAMMED_FRIEND, Value::record({{"id", uid}})));
    });
}

} // namespace hollyfen
