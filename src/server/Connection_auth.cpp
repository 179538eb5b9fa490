#include "server/Connection.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "map/Map.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Json.h"
#include "server/KnownServerData.h"
#include "server/NetworkChecker.h"
#include "server/SaveRecord.h"
#include "server/TemporarySave.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace hollyfen {
namespace {

// If the device's clock is set back by more than this number of seconds, the game assumes that the player is cheating.
constexpr int toleratedClockRollback = 60;
// However, if the clock is set back by more than `maxCheatRollback`, the game assumes that the clock is wrong by accident. If the
// clock is still behind after `trustClockAfter`, the game accepts the new time.
constexpr int maxCheatRollback = 30 * Timestamp::DAY, trustClockAfter = 7 * Timestamp::DAY;
// A time before the first release of the game, in seconds since 1970. A clock that shows an earlier time is wrong.
constexpr std::int64_t firstReleaseTime = 1'500'000'000;

// Members of the save. `lastDeviceTimeKey`: the device's time at the last check. `clockBehindSinceKey`: the device's time when
// the game first noticed that the clock was reset.
constexpr std::string_view lastDeviceTimeKey = "lastRegisteredDeviceTime", clockBehindSinceKey = "clock_behind_since";

// -- amulets, which expire by the device's clock

bool isRunningAmulet(const rt::Value& entry) {
    return ShopListItems::isBoosterIsAmuletWithTime(entry["booster_id"].integer()) && entry["count"].integer() != 0;
}

void clearIfExpired(rt::Value entry) {
    if (!entry["days"].exists() || entry["days"].integer() > 0) return;
    Log::i("boosterExpired", entry["booster_id"].text());
    if (entry.has("first_vip")) entry.set("first_vip", 0);
    for (const char* const member : {"count", "days", "buyTime"}) entry.set(member, 0);
}

// Must be called if the account on the game server has reached a higher level than the save on this device. Moves the map to this
// level, unless the player is playing.
void moveMapToNewLevel() {
    if (Connection::startLevelBeenCalled || Map::IS_LEVEL_INFO_SHOWN || Main::player.currentLevel() == Main::player.level())
        return;
    Main::player.setCurrentLevel(Main::player.level());
    if (Display::isMap()) Map::getInstance().mapGoToCurrentLevel();
}

rt::Value loginParameters() {
    const std::string invitedBy = PellSocApi::startParams()["user_id"].text();
    const SocApiUserPtr& me = PellSocApi::socApiUser();
    const rt::Value person = me ? rt::Value::record({{"sex", me->sex}, {"bdate", me->birthDate}}) : rt::Value::record();
    const rt::Value user = Connection::load()["user"];
    return rt::Value::record({{"ref_user", invitedBy == PellSocApi::startParams()["viewer_id"].text() ? "" : invitedBy},
                              {"friends_list", FriendsManager::instance().appFriendIds()},
                              {"vk_referrer", PellSocApi::getVkReferrer()},
                              {"vk_user", rt::json::write(person)},
                              {"login_data", PellSocApi::loginData()},
                              {"level", user["level"]},
                              {"hero", user["hero"]}});
}

} // namespace

void Connection::applyUnconfirmedChanges() {
    applyUnreportedWin();
    unlockLevelAfterUpdate();
    applyUnconfirmedGold();
}

void Connection::applyUncertainChange(const std::function<void()>& change) {
    const rt::Value before = load().copy();
    change();
    const rt::Value save = load();
    if (const KnownServerData kept = KnownServerData::readFrom(save))
        kept.withVersionsOf(kept.withSameChanges(before, save)).writeTo(save);
}

void Connection::retryFailedAuth() {
    const bool hasFailed = TemporarySave::networkOfEndedLogin == PellSocApi::network() && TemporarySave::isTemporary(load());
    if (hasFailed && isOnline() && getUserID() != "0") auth(true);
}

void Connection::auth(bool quietly) {
    const std::string network = PellSocApi::network(), lastLogin = std::exchange(TemporarySave::networkOfEndedLogin, {});
    openOwnSave();
    applyUnconfirmedChanges();
    const rt::Value save = load();
    const bool interim = TemporarySave::isTemporary(save), repeated = interim && lastLogin == network;
    IS_QUESTS_ENABLE = SharedManager::getSetting(SharedManager::KEY_COOKIES, IS_QUESTS).boolean();
    IS_PACKS_ENABLE = SharedManager::getSetting(SharedManager::KEY_COOKIES, IS_PACKS).boolean();
    const bool isLocal = PellSocApi::isNO() || PellSocApi::isApiNO() || !isOnline();
    Main::player.socData = isLocal ? std::make_shared<SocApiUser>() : PellSocApi::socApiUser();
    if (isLocal) return authLocally(network);

    // Remove the previous account's data from memory. It would otherwise be shown and saved for the new account.
    if (!repeated) {
        Userlevels::setLevels(save["levels"]);
        UserBoosters::setList(rt::Value::list());
        GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, rt::Value::list()));
    }

    const auto answered = [network, quietly](const rt::Value& answer) {
        // If the game repeats a login by itself, show no error dialog, because the player has not started this login.
        if (quietly && answer["error"].isRecord()) return authLocally(network, quietly);
        UserBoosters::setList(load()["user_boosters"]); // start with the saved boosters, because the answer may contain none
        const bool isFurther = answer["user"]["level"].integer() > load()["user"]["level"].integer();
        if (isFurther) mergeGuestQuests(answer);
        if (!applyLoginResponse(answer).exists()) return authLocally(network, quietly);
        GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, UserBoosters::list()));
        GLOBAL_DISPATCHER().dispatch(NetworkEvent::AUTH_OK);
        rt::Value user = load()["user"];
        user.set("hero", Main::player.hasPlayedBefore);
        Connection::save(rt::Value::record({{"user", user}}));
        AuthSocReady = true;
        if (isFurther) moveMapToNewLevel();
        if (!TemporarySave::isTemporary(load()) && load()["lostNetOnSoc"].boolean())
            syncPlayerData(); // uploads the progress that was made on this device
        TemporarySave::networkOfEndedLogin = network;
    };
    sendCommand(COMMAND_AUTH, loginParameters(),
                {.onAnswer = answered, .onFailed = [network, quietly] { authLocally(network, quietly); }});
}

void Connection::loadFriendLevels() {
    const auto isUnknown = [](const SocApiUserPtr& user) { return user->level < 0; };
    if (std::ranges::none_of(FriendsManager::instance().appFriends(), isUnknown)) return;
    const auto answered = [](const rt::Value& news) {
        parseResponse(news);
        if (Map::hasInited) Map::getInstance().buildFriendChips();
    };
    sendCommand(COMMAND_AUTH, loginParameters(), {.onAnswer = answered, .onlyFriendsData = true});
}

// If the account has received the guest's progress, also adds the guest's quests to the account.
void Connection::mergeGuestQuests(const rt::Value& answer) {
    const rt::Value guest = load(PellSocApi::NO), user = guest["user"];
    const bool isHe = user["uid"].text() == getUserID() && user["level"].integer() == answer["user"]["level"].integer();
    if (!IS_QUESTS_ENABLE || !isHe || answer["quest_data"].exists() || !guest["questsData"].isRecord()) return;
    questStorage().syncFromSave(load(),
                                guest["questsData"]); // merges the quests, because the account may have quests of its own
    load().set(QuestMobileLocalStorage::UNSENT_CHANGES_KEY, true);
}

void Connection::authLocally(const std::string& network, bool quietly) {
    if (network != PellSocApi::network())
        return Log::w("auth:: EMULATE is not actual anymore! have been logged to another network", network,
                      PellSocApi::network());
    applyLocalAnswer(network, load());
    AuthSocReady = true;
    if (!quietly) GLOBAL_DISPATCHER().dispatch(NetworkEvent::AUTH_OK);
    if (!quietly && isOnline() && TemporarySave::isTemporary(load())) NetworkChecker::showAccountNotLoaded();
    // AUTH_OK is dispatched even if the login has failed, and its listeners may send commands. So set `networkOfEndedLogin` only
    // after AUTH_OK. Otherwise `sendCommand` would immediately repeat the failed login.
    TemporarySave::networkOfEndedLogin = network;
}

bool Connection::isClockWrong(const rt::Value& save) {
    const std::int64_t last = std::max(save[lastDeviceTimeKey].longInteger(), firstReleaseTime);
    return double(last) - rt::wallClock() > maxCheatRollback;
}

void Connection::emulateBoostersTimersChecking() {
    const SaveTransaction together;
    rt::Value save = load();
    const auto now = std::int64_t(std::floor(rt::wallClock()));
    if (isClockWrong(save)) {
        const std::int64_t since = std::min(now, save[clockBehindSinceKey].longInteger(now));
        save.set(clockBehindSinceKey, since);
        if (now < firstReleaseTime || now - since < trustClockAfter) return;
        // For a week, the clock has shown earlier times than the stored time. So the stored time was wrong.
        save.set(lastDeviceTimeKey, now);
    }
    save.remove(clockBehindSinceKey);
    const std::int64_t last = save[lastDeviceTimeKey].longInteger();
    const rt::Value boosters = save["user_boosters"];
    // If the clock was set back, each amulet's remaining time is reduced by one day, and also by the time by which the clock was
    // set back.
    const bool setBack = now < last - toleratedClockRollback;
    const std::int64_t setBackBy = setBack ? last - now : 0; // seconds
    for (rt::Value entry : boosters.items()) {
        if (!isRunningAmulet(entry)) continue;
        if (setBack) {
            Log::w("player is cheating!");
            entry.set("days", entry["days"].integer() - Timestamp::DAY);
        }
        clearIfExpired(entry);
        if (!isRunningAmulet(entry) || !entry["buyTime"].exists()) continue;
        const std::int64_t bought = entry["buyTime"].longInteger();
        if (!setBack && bought >= firstReleaseTime && bought <= now) {
            entry.set("days", SaveRecord::timeLeft(entry));
            clearIfExpired(entry);
        } else {
            // The clock was set back, or was wrong at the time of purchase. So treat the amulet as if the player had just bought
            // it, but let it last only for its remaining time (`days`).
            entry.set("expiresDefault", entry["days"]);
            entry.set("buyTime", now - setBackBy); // an earlier time of purchase shortens the remaining time
        }
    }
    save.set(lastDeviceTimeKey, setBack ? now : std::max(now, last));
    Connection::save(save);
    for (const char* const member : {"user_boosters", "user"})
        applyLocalAnswer(PellSocApi::network(), SaveRecord::selectMembers(save, {member}));
}

// -- free boosters
//
// A player who has never had a certain booster gets one for free after some hours, see `Booster::hoursUntilFreeItem`.

void Connection::updateBoostersTimers() {
    const rt::Value save = load(), timers = save["boosters_timers"];
    if (!timers.isList()) return;
    rt::Value waiting = rt::Value::list();
    for (const rt::Value& timer : timers.items()) {
        const double elapsed = double(Timestamp::serverTime()) - timer["start"].number();
        if (elapsed < timer["time"].number() * Timestamp::HOUR) {
            waiting.push(timer);
            continue;
        }
        const int id = timer["id"].integer();
        // The server does not know about this free booster. So mark the save as changed before the booster is added. Otherwise
        // the server's next answer would remove the booster.
        checkSocNetLost();
        UserBoosters::addBooster(id, 1, SaveRecord::boosterEntry(save["user_boosters"], id));
    }
    Connection::save(rt::Value::record({{"boosters_timers", waiting}}));
}

void Connection::saveBoostersTimers() {
    const rt::Value stored = load()["boosters_timers"], candidates = UserBoosters::emptyTimersBoosters();
    if (!stored.isList()) return void(Connection::save(rt::Value::record({{"boosters_timers", candidates}})));
    if (candidates.empty()) return;
    std::set<int> known;
    for (const rt::Value& timer : stored.items()) known.insert(timer["id"].integer());
    rt::Value timers = stored;
    for (const rt::Value& candidate : candidates.items())
        if (!known.contains(candidate["id"].integer())) timers.push(candidate);
    Connection::save(rt::Value::record({{"boosters_timers", timers}}));
}

} // namespace hollyfen
