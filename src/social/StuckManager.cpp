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

constexpr int restFrames = 300;
constexpr double fadeTime = 3, betweenPuffs = 0.2; // seconds
constexpr int puffs = 3;

SocApiUserPtr friendOf(const std::string& uid) {
    const auto& friends = FriendsManager::instance().allFriendsHash();
    const auto found = friends.find(uid);
    return found == friends.end() ? nullptr : found->second;
}

bool isStuck(const std::string& uid) {
    const SocApiUserPtr user = friendOf(uid);
    return user && user->jammed;
}

void takeHelp(const std::string& helper) {
    Main::player.haveHelpOnJammedLevel = helper;
    if (Display::isMap()) Map::getInstance().updateLevel(Main::player.level());
    if (BubbleMain* const level = BubbleMain::getInstance(); level && Display::isGame()) level->checkJammed();
}

void fade(rt::DisplayObject& part) {
    rt::clock()
        .tween(&part, fadeTime, rt::Ease::OutQuad)
        .scale(2 * part.scaleX())
        .alpha(0)
        // Restore the old size and alpha, because the object is shown again if the friend gets stuck a second time.
        .onComplete([&part, across = part.scaleX(), down = part.scaleY(), alpha = part.alpha()] {
            part.setVisible(false);
            part.setScaleX(across);
            part.setScaleY(down);
            part.setAlpha(alpha);
        });
}

// Shows some clouds of dust beside the spider's web. Calculates the position of the clouds before the first cloud appears,
// because clouds enlarge the web's bounds.
void raiseDust(rt::DisplayObject& web) {
    auto* const inside = dynamic_cast<rt::Sprite*>(&web);
    if (!inside) return;
    const rt::Rect box = web.localBounds();
    const rt::Point place{box.x + 1.2 * box.width, box.y + box.height / 3};
    for (int puff = 0; puff < puffs; ++puff)
        rt::clock().after(puff * betweenPuffs, inside, [inside, place] {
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
    if (busy_ || PellSocApi::isNO() || PellSocApi::isRUSoc()) return;
    // Do not send another request in the next ten seconds, unless this request fails.
    stayBusy();
    Connection::loadJammedFriends({this, [this](const Value& answer) { onStuckList(answer); }},
                                  {this, [this] { busy_.reset(); }});
}

void StuckManager::stayBusy() {
    TimeoutUtil::timeout(
        &busy_.emplace(), restFrames, [this] { busy_.reset(); }, TimeoutUtil::OnClear::Keep);
}

void StuckManager::onStuckList(const Value& answer) {
    stayBusy();
    setStuckList(answer["friends_jammed"]);
    if (const Value helper = answer["help_jammed_level"]; helper.isText() || helper.isNumber()) takeHelp(helper.text());
}

void StuckManager::setStuckList(const Value& list) {
    std::vector<Stuck> fresh;
    for (const Value& entry : list.items()) {
        if (entry.isRecord())
            fresh.push_back({entry["user_id"].text(), entry["level"].integer()});
        else
            Log::w("StuckManager.setStuckList: List of stuck friends is not valid, broken object=" + rt::json::write(entry));
    }
    // `jammed` marks a friend who is stuck on a level. A login creates new profiles for all friends, without this mark. So set
    // the marks again after a login, even if the server has sent the same list as before.
    const bool isSameLogin = profileAtUpdate_.lock() == FriendsManager::instance().me;
    if (isSameLogin && std::ranges::equal(fresh, stuck_, {}, &Stuck::uid, &Stuck::uid)) return;
    stuck_ = std::move(fresh);
    profileAtUpdate_ = FriendsManager::instance().me;
    for (const SocApiUserPtr& user : FriendsManager::instance().allFriends()) user->jammed = false;
    for (const Stuck& entry : stuck_)
        if (const SocApiUserPtr user = friendOf(entry.uid)) user->jammed = true;
    Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::JAMMED_FRIENDS_UPDATED));
}

std::string StuckManager::getLevelType(const std::string& uid) const {
    const auto found = std::ranges::find(stuck_, uid, &Stuck::uid);
    return found == stuck_.end() ? "move" : Game::getLevelById(found->level)["type"].text("move");
}

// -- helping a stuck friend

void StuckManager::unstuck(const std::string& uid, const std::string& gameType, const std::vector<rt::DisplayPtr>& gui,
                           OwnedCall<> callback) {
    if (!isStuck(uid)) return Log::i("StuckManager.unstuck: this friend is not stuck:", uid);
    Help& help = helps_[uid] = {{}, gameType.empty() ? getLevelType(uid) : gameType, std::move(callback)};
    for (const rt::DisplayPtr& part : gui) help.gui.emplace_back(part.get());
    const auto notSent = [](const SocApiNetwork::Ids&) { Log::i("StuckManager.unstuck: the request was not sent"); };
    const auto sent = [this](const SocApiNetwork::Ids& reached) {
        if (!reached.empty()) sendHelp(reached.front());
    };
    const std::string text = LangManager::getText("post_invite_" + std::to_string(GameUtils::getRandom(12, 1)));
    PellSocApi::api->sendRequest(text, {uid}, {this, sent}, notSent, notSent);
}

void StuckManager::sendHelp(const std::string& uid) {
    const Value help = Value::record({{"action", "help"}, {"user_id", uid}});
    Connection::accept_help_jammed_level(Value::record({{"j_data", rt::json::write(help)}}),
                                         {this, [this](const Value& status) { onVerdict(status); }});
}

void StuckManager::onVerdict(const Value& status) {
    const Value verdict = status.isText() ? rt::json::parse(status.text()).value_or(Value()) : status;
    const bool helped = verdict.has("ok");
    if (!helped && !verdict.has("error_help_jammed_level"))
        return Log::w("StuckManager: the game server's response to the help is invalid");
    NotificationToaster::getInstance().show(LangManager::getText(helped ? "help_send" : "jammed_oooops"),
                                            helped ? NotificationToaster::CHECK_MARK : NotificationToaster::CROSS_MARK);
    clearWeb((helped ? verdict["ok"] : verdict["error_help_jammed_level"]).text(), helped);
}

void StuckManager::clearWeb(const std::string& uid, bool withDust) {
    const auto help = helps_.find(uid);
    if (!isStuck(uid) || help == helps_.end()) return;
    friendOf(uid)->jammed = false;
    const auto& gui = help->second.gui;
    if (withDust && !gui.empty() && gui.front()) raiseDust(*gui.front().get());
    for (const auto& part : gui)
        if (part) fade(*part.get());
    // Use a timer instead of the tween's `onComplete`, because `onComplete` is never called if the spider's web is disposed
    // before the tween has ended.
    rt::clock().after(fadeTime, this, [this, uid, callback = help->second.callback] {
        callback();
        helps_.erase(uid);
        Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UNJAMMED_FRIEND, Value::record({{"id", uid}})));
    });
}

} // namespace hollyfen
