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

// Member of an amulet: the remaining time in seconds, in spite of its name.
constexpr std::string_view secondsLeftKey = "days";

// -- amulets, which expire by the device's clock

bool isRunningAmulet(const rt::Value& entry) {
    return ShopListItems::isBoosterIsAmuletWithTime(entry["booster_id"].integer()) && entry["count"].integer() != 0;
}

void clearIfExpired(rt::Value amulet) {
    if (!amulet[secondsLeftKey].exists() || amulet[secondsLeftKey].integer() > 0) return;
    Log::i("boosterExpired", amulet["booster_id"].text());
    if (amulet.has("first_vip")) amulet.set("first_vip", 0);
    amulet.set("count", 0);
    amulet.set(secondsLeftKey, 0);
    amulet.set("buyTime", 0);
}

// `now`: the device's time. `clockSetBackBy`: the number of seconds by which the player has set back the device's clock, which
// would make the amulet last longer.
void updateRemainingTime(rt::Value amulet, std::int64_t now, std::int64_t clockSetBackBy) {
    const bool isCheating = clockSetBackBy > 0;
    if (isCheating) {
        Log::w("player is cheating!");
        amulet.set(secondsLeftKey, amulet[secondsLeftKey].integer() - Timestamp::DAY); // the penalty is one day
    }
    clearIfExpired(amulet);
    if (!isRunningAmulet(amulet) || !amulet["buyTime"].exists()) return;
    const std::int64_t buyTime = amulet["buyTime"].longInteger();
    const bool isBuyTimeValid = buyTime >= firstReleaseTime && buyTime <= now;
    if (isBuyTimeValid && !isCheating) {
        amulet.set(secondsLeftKey, SaveRecord::timeLeft(amulet));
        clearIfExpired(amulet);
        return;
    }
    // The clock was set back, or was wrong at the time of purchase. So treat the amulet as if the player had just bought it, but
    // let it last only for its remaining time (`expiresDefault`). If the clock was set back, the amulet also loses this time: the
    // earlier the time of purchase, the earlier the amulet expires.
    amulet.set("expiresDefault", amulet[secondsLeftKey]);
    amulet.set("buyTime", now - clockSetBackBy);
}

// Must be called if the account on the game server has reached a higher level than the save on this device. Moves the map to this
// level, unless the player is playing.
void moveMapToNewLevel() {
    const bool isPlaying = Connection::startLevelBeenCalled || Map::IS_LEVEL_INFO_SHOWN;
    if (isPlaying || Main::player.currentLevel() == Main::player.level()) return;
    Main::player.setCurrentLevel(Main::player.level());
    if (Display::isMap()) Map::getInstance().mapGoToCurrentLevel();
}

rt::Value loginParameters() {
    // In the start parameters, `viewer_id` is the player, and `user_id` is the friend who has invited the player.
    const rt::Value& startParams = PellSocApi::startParams();
    const std::string invitedBy = startParams["user_id"].text(), player = startParams["viewer_id"].text();
    const SocApiUserPtr& me = PellSocApi::socApiUser();
    // In spite of its name, `vk_user` is sent for each social network.
    const rt::Value person = me ? rt::Value::record({{"sex", me->sex}, {"bdate", me->birthDate}}) : rt::Value::record();
    const rt::Value user = Connection::load()["user"];
    return rt::Value::record({{"ref_user", invitedBy == player ? "" : invitedBy},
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
    // The save contains a copy of the server's data. Store a second version of this copy, in which the server knows the change.
    const KnownServerData withoutChange = KnownServerData::readFrom(save);
    if (withoutChange) KnownServerData::eitherOf(withoutChange, withoutChange.withSameChanges(before, save)).writeTo(save);
}

void Connection::retryFailedAuth() {
    // The save stays temporary until the game server has sent the account's data.
    const bool hasFailed = TemporarySave::networkOfEndedLogin == PellSocApi::network() && TemporarySave::isTemporary(load());
    if (hasFailed && isOnline() && getUserID() != "0") auth(LoginAttempt::Retry);
}

// Logs the player in to the game server, which then sends the account's data (`onLoginAnswer`). Without an account or without a
// connection, the player continues with the save on this device (`authLocally`).
void Connection::auth(LoginAttempt attempt) {
    const std::string network = PellSocApi::network();
    // Clear `networkOfEndedLogin`, because a login is running from now on. `retryFailedAuth` then starts no other login.
    const std::string networkOfLastLogin = std::exchange(TemporarySave::networkOfEndedLogin, {});
    openOwnSave();
    applyUnconfirmedChanges();
    const rt::Value save = load();
    IS_QUESTS_ENABLE = SharedManager::getSetting(SharedManager::KEY_COOKIES, IS_QUESTS).boolean();
    IS_PACKS_ENABLE = SharedManager::getSetting(SharedManager::KEY_COOKIES, IS_PACKS).boolean();
    const bool isGuest = PellSocApi::isNO(), isSocialLoginPending = PellSocApi::isApiNO();
    const bool isLocal = isGuest || isSocialLoginPending || !isOnline();
    Main::player.socData = isLocal ? std::make_shared<SocApiUser>() : PellSocApi::socApiUser();
    if (isLocal) return authLocally(network); // never happens for a repeated login, see `retryFailedAuth`

    // Remove the previous account's data from memory. It would otherwise be shown and saved for the new account. If the last
    // login to this account has failed, the data in memory already belongs to this account. The save is then still temporary,
    // because the server has not sent the account's data.
    const bool hasLastLoginFailed = networkOfLastLogin == network && TemporarySave::isTemporary(save);
    if (!hasLastLoginFailed) {
        Userlevels::setLevels(save["levels"]);
        UserBoosters::setList(rt::Value::list());
        GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, rt::Value::list()));
    }
    sendCommand(COMMAND_AUTH, loginParameters(),
                {.onAnswer = [network, attempt](const rt::Value& answer) { onLoginAnswer(network, attempt, answer); },
                 .onFailed = [network, attempt] { authLocally(network, attempt); }});
}

void Connection::onLoginAnswer(const std::string& network, LoginAttempt attempt, const rt::Value& answer) {
    // If the game repeats a login by itself, show no error dialog, because the player has not started this login.
    if (attempt == LoginAttempt::Retry && answer["error"].isRecord()) return authLocally(network, attempt);
    UserBoosters::setList(load()["user_boosters"]); // start with the saved boosters, because the answer may contain none
    const bool hasNewLevels = answer["user"]["level"].integer() > load()["user"]["level"].integer();
    if (hasNewLevels) mergeGuestQuests(answer);
    const bool isApplied = applyLoginResponse(answer).exists();
    if (!isApplied) return authLocally(network, attempt);

    GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, UserBoosters::list()));
    GLOBAL_DISPATCHER().dispatch(NetworkEvent::AUTH_OK);
    rt::Value user = load()["user"];
    user.set("hero", Main::player.hasPlayedBefore); // `hero` is the server's name for this number
    Connection::save(rt::Value::record({{"user", user}}));
    AuthSocReady = true;
    if (hasNewLevels) moveMapToNewLevel();
    const bool hasUnsentProgress = !TemporarySave::isTemporary(load()) && !KnownServerData::isSynchronized(load());
    if (hasUnsentProgress) syncPlayerData();
    TemporarySave::networkOfEndedLogin = network; // the login has ended, so `retryFailedAuth` may now repeat it if necessary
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
    // The guest's save contains the id of the account to which the guest has logged in (`uid`). If this account now has the
    // guest's level, it has received the guest's progress.
    const bool hasGuestLoggedIn = user["uid"].text() == getUserID();
    const bool hasGuestProgress = hasGuestLoggedIn && user["level"].integer() == answer["user"]["level"].integer();
    const bool hasServerQuests = answer["quest_data"].exists();
    if (!IS_QUESTS_ENABLE || !hasGuestProgress || hasServerQuests || !guest["questsData"].isRecord()) return;
    // Merge the quests instead of replacing them, because the account's save on this device may contain quests, too.
    questStorage().syncFromSave(load(), guest["questsData"]);
    load().set(QuestMobileLocalStorage::UNSENT_CHANGES_KEY, true);
}

void Connection::authLocally(const std::string& network, LoginAttempt attempt) {
    const bool hasSwitchedNetwork = network != PellSocApi::network(); // true if another login has started in the meantime
    if (hasSwitchedNetwork)
        return Log::w("auth:: EMULATE is not actual anymore! have been logged to another network", network,
                      PellSocApi::network());
    applyLocalAnswer(network, load()); // the save takes the place of the server's answer
    AuthSocReady = true;
    if (attempt == LoginAttempt::First) {
        GLOBAL_DISPATCHER().dispatch(NetworkEvent::AUTH_OK);
        if (isOnline() && TemporarySave::isTemporary(load())) NetworkChecker::showAccountNotLoaded();
    }
    // As soon as `networkOfEndedLogin` is set, `sendCommand` repeats a failed login before each command. So set it last: the
    // listeners of AUTH_OK may send commands, and the login has only just failed.
    TemporarySave::networkOfEndedLogin = network;
}

bool Connection::isClockWrong(const rt::Value& save) {
    const std::int64_t latestTime = std::max(save[lastDeviceTimeKey].longInteger(), firstReleaseTime);
    return double(latestTime) - rt::wallClock() > maxCheatRollback;
}

// Updates the remaining time of all amulets by the device's clock. Some players set back this clock, so that their amulets last
// longer. To notice this, the save contains the time of the last check.
void Connection::emulateBoostersTimersChecking() {
    const SaveTransaction together;
    rt::Value save = load();
    const auto now = std::int64_t(std::floor(rt::wallClock()));
    if (isClockWrong(save)) { // the clock is so far behind that it is probably an accident
        const std::int64_t wrongSince = std::min(now, save[clockBehindSinceKey].longInteger(now));
        save.set(clockBehindSinceKey, wrongSince);
        const bool canTrustClock = now >= firstReleaseTime && now - wrongSince >= trustClockAfter;
        if (!canTrustClock) return;
        // For a week, the clock has shown earlier times than the stored time. So the stored time was wrong.
        save.set(lastDeviceTimeKey, now);
    }
    save.remove(clockBehindSinceKey);

    const std::int64_t lastTime = save[lastDeviceTimeKey].longInteger();
    const bool isClockSetBack = now < lastTime - toleratedClockRollback;
    const std::int64_t clockSetBackBy = isClockSetBack ? lastTime - now : 0;
    const rt::Value boosters = save["user_boosters"];
    for (const rt::Value& booster : boosters.items())
        if (isRunningAmulet(booster)) updateRemainingTime(booster, now, clockSetBackBy);
    save.set(lastDeviceTimeKey, isClockSetBack ? now : std::max(now, lastTime));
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
    rt::Value runningTimers = rt::Value::list();
    for (const rt::Value& timer : timers.items()) {
        const double elapsed = double(Timestamp::serverTime()) - timer["start"].number();
        const bool isRunning = elapsed < timer["time"].number() * Timestamp::HOUR;
        if (isRunning) {
            runningTimers.push(timer);
            continue;
        }
        const int id = timer["id"].integer();
        // The server does not know about this free booster. Without `checkSocNetLost`, which marks the save as changed, the
        // server's next answer would remove the booster.
        checkSocNetLost();
        UserBoosters::addBooster(id, 1, SaveRecord::boosterEntry(save["user_boosters"], id));
    }
    Connection::save(rt::Value::record({{"boosters_timers", runningTimers}}));
}

// The player gets one booster of each kind for free some hours after the start of a timer. Starts this timer for each kind that
// the player has never had, unless the save already contains a timer for it.
void Connection::saveBoostersTimers() {
    rt::Value timers = load()["boosters_timers"];
    const rt::Value newTimers = UserBoosters::emptyTimersBoosters(); // a new timer for each kind that the player has never had
    if (!timers.isList()) {
        Connection::save(rt::Value::record({{"boosters_timers", newTimers}}));
        return;
    }
    if (newTimers.empty()) return;
    std::set<int> boostersWithTimer;
    for (const rt::Value& timer : timers.items()) boostersWithTimer.insert(timer["id"].integer());
    for (const rt::Value& timer : newTimers.items())
        if (!boostersWithTimer.contains(timer["id"].integer())) timers.push(timer);
    Connection::save(rt::Value::record({{"boosters_timers", timers}}));
}

} // namespace hollyfen
