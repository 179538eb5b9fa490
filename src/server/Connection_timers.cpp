#include "server/Connection.h"

#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "runtime/anim/Time.h"
#include "server/PlayerSave.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace hollyfen {
namespace {

// If the device's clock is set back by more than this number of seconds, the game assumes that the player is cheating.
constexpr int toleratedClockRollback = 60;
// However, if the clock is set back by more than `maxClockRollbackByCheater`, the game assumes that the clock is wrong by
// accident. It then waits for the time `clockCorrectionWait`, so that somebody can correct the clock.
constexpr int maxClockRollbackByCheater = 30 * Timestamp::DAY, clockCorrectionWait = 7 * Timestamp::DAY;
// A time before the first release of the game, in seconds since 1970. A clock that shows an earlier time is wrong.
constexpr std::int64_t firstReleaseTime = 1'500'000'000;

// Members of the save. `lastDeviceTimeKey`: the device's time at the last check. `clockWrongSinceKey`: the device's time when the
// game noticed that the clock is wrong, and began to wait for its correction.
constexpr std::string_view lastDeviceTimeKey = "lastRegisteredDeviceTime", clockWrongSinceKey = "clock_behind_since";

// Member of an amulet: the remaining time in seconds, in spite of its name.
constexpr std::string_view secondsLeftKey = "days";

// Returns the time that the device's clock shows, in seconds since 1970.
std::int64_t deviceTime() { return std::int64_t(std::floor(rt::wallClock())); }

// -- amulets, which expire by the device's clock

bool isActiveAmulet(const rt::Value& entry) {
    return ShopListItems::isBoosterIsAmuletWithTime(entry["booster_id"].integer()) && entry["count"].integer() != 0;
}

bool isExpired(const rt::Value& amulet) { return amulet[secondsLeftKey].exists() && amulet[secondsLeftKey].integer() <= 0; }

// Called when the time of an amulet is over. An amulet is an item that works for some days, for example a VIP subscription. It
// stays in the list of the player's items, but with a count of 0.
void endAmulet(rt::Value amulet) {
    Log::i("boosterExpired", amulet["booster_id"].text());
    amulet.set("count", 0);
    if (amulet.has("first_vip")) amulet.set("first_vip", 0); // the player's next VIP subscription is not the first one
    amulet.set(secondsLeftKey, 0);
    amulet.set("buyTime", 0);
}

// Treats the amulet as if the player had bought it at `buyTime`, for its remaining time.
void restartAmulet(rt::Value& amulet, std::int64_t buyTime) {
    amulet.set("expiresDefault", amulet[secondsLeftKey]); // the duration
    amulet.set("buyTime", buyTime);
}

// Calculates how long the amulet still lasts, and stores this in `amulet`. `now`: the device's time.
void updateSecondsLeft(rt::Value& amulet, std::int64_t now) {
    const std::int64_t buyTime = amulet["buyTime"].longInteger();
    const bool wasClockWrongAtPurchase = buyTime < firstReleaseTime || buyTime > now;
    if (wasClockWrongAtPurchase)
        restartAmulet(amulet, now); // the stored remaining time starts now
    else
        amulet.set(secondsLeftKey, PlayerSave::timeLeft(amulet));
}

// A server can send an amulet without its time of purchase. Only the server then updates the amulet's remaining time.
bool isTimedByServer(const rt::Value& amulet) { return !amulet["buyTime"].exists(); }

void updateOrEndAmulet(rt::Value amulet, std::int64_t now) {
    if (!isExpired(amulet) && !isTimedByServer(amulet)) updateSecondsLeft(amulet, now);
    if (isExpired(amulet)) endAmulet(amulet);
}

// The player has set back the device's clock by `clockSetBackBy` seconds, so that the amulet lasts longer. Instead, the amulet
// loses this time and one more day.
void punishCheating(rt::Value amulet, std::int64_t now, std::int64_t clockSetBackBy) {
    Log::w("player is cheating!");
    amulet.set(secondsLeftKey, amulet[secondsLeftKey].integer() - Timestamp::DAY);
    if (isExpired(amulet)) return endAmulet(amulet);
    if (!isTimedByServer(amulet)) restartAmulet(amulet, now - clockSetBackBy);
}

// Amulets are items that work for some days. Updates how long each amulet in the save still works. `now` is the time of the
// device's clock, in seconds since 1970.
void updateAmulets(rt::Value& save, std::int64_t now) {
    // The player may have set back the clock, so that the amulets work longer. The clock then shows an earlier time than at the
    // last check. A difference of up to one minute is normal.
    const std::int64_t timeOfLastCheck = save[lastDeviceTimeKey].longInteger();
    const bool isClockSetBack = now < timeOfLastCheck - toleratedClockRollback;

    // Update each amulet. If the player has set back the clock, the amulet loses a day as a punishment.
    const rt::Value boosters = save["user_boosters"]; // a part of the save, not a copy
    for (const rt::Value& booster : boosters.items()) {
        if (!isActiveAmulet(booster)) continue;
        if (isClockSetBack)
            punishCheating(booster, now, timeOfLastCheck - now);
        else
            updateOrEndAmulet(booster, now);
    }

    // Store the time for the next check.
    if (isClockSetBack)
        save.set(lastDeviceTimeKey, now); // the player is punished only once
    else
        save.set(lastDeviceTimeKey, std::max(now, timeOfLastCheck)); // the clock may be some seconds behind
}

// Shows one part of the save on the screen, with the function that normally shows new data from the server.
void showPartOfSave(const rt::Value& save, const char* part) {
    Connection::parseResponse(PlayerSave::selectMembers(save, {part}).copy());
}

// -- free boosters, see `Booster::hoursUntilFreeItem`

// Returns true if the player must get the booster now. `timer` contains its start in seconds, and its duration in hours.
bool hasEnded(const rt::Value& timer) {
    const double secondsPassed = double(Timestamp::serverTime()) - timer["start"].number();
    const bool isRunning = secondsPassed < timer["time"].number() * Timestamp::HOUR;
    return !isRunning;
}

// Replaces the list of timers in the player's save.
void storeTimers(const rt::Value& timers) { Connection::save(rt::Value::record({{"boosters_timers", timers}})); }

// Gives the player a booster for free. `save` is the player's save.
void giveFreeBooster(const rt::Value& save, int id) {
    Connection::uploadSaveWithNextCommand(); // otherwise the server's next answer would remove the booster again
    const rt::Value entryInSave = PlayerSave::boosterEntry(save["user_boosters"], id);
    UserBoosters::addBooster(id, 1, entryInSave);
}

} // namespace

bool Connection::isClockWrong(const rt::Value& save) { return isClockWrong(save, deviceTime()); }

bool Connection::isClockWrong(const rt::Value& save, std::int64_t now) {
    const std::int64_t latestTime = std::max(save[lastDeviceTimeKey].longInteger(), firstReleaseTime);
    return double(latestTime) - double(now) > maxClockRollbackByCheater;
}

// Some of the player's items work only for some days. Called before the game looks at the device's clock to find out which of
// them have expired. Returns false if the clock is probably wrong. `now` is the time that the clock shows, in seconds since 1970.
//
// The clock is wrong if it was set back by more than 30 days, for example from May 2024 to January 2022. The game then waits for
// a week, so that somebody can correct the clock. If nobody does this, the game accepts the time in 2022.
bool Connection::canTrustClock(rt::Value& save, std::int64_t now) {
    if (!isClockWrong(save, now)) {
        save.remove(clockWrongSinceKey);
        return true;
    }

    // Store since when the clock has been wrong. If the clock was set back once more, begin again at `now`.
    const std::int64_t wrongSince = std::min(now, save[clockWrongSinceKey].longInteger(/*fallback=*/now));
    save.set(clockWrongSinceKey, wrongSince);

    // Wait for a week. Never accept a time at which the game did not exist yet.
    const bool isWeekOver = now - wrongSince >= clockCorrectionWait;
    if (!isWeekOver || now < firstReleaseTime) return false;

    // Accept the time.
    save.set(lastDeviceTimeKey, now); // isClockWrong() compares the clock with this time
    save.remove(clockWrongSinceKey);
    return true;
}

// Amulets are items that work for some days. Updates how long the player's amulets still work, and ends those whose time is over.
// Called, for example, when the player starts a level or opens the shop.
//
// "Emulate" means that the game does this itself, with the device's clock, and does not ask a server.
void Connection::emulateBoostersTimersChecking() {
    const SaveTransaction together; // writes all changes to the disk at the end of this function
    rt::Value save = load();        // the player's save itself, not a copy

    // If the device's clock is probably wrong, change nothing. Otherwise, the player could lose an amulet too early.
    const std::int64_t now = deviceTime();
    if (!canTrustClock(save, now)) return;

    // Update the amulets in the save.
    updateAmulets(save, now);
    Connection::save(save); // marks the save as changed, so that it is written to the disk

    // Show the new times of the amulets, and then the lives. This order matters, because some amulets give endless lives.
    showPartOfSave(save, "user_boosters"); // the amulets
    showPartOfSave(save, "user");          // the lives
}

// -- free boosters

// Called when the game has new data about the player. Each player gets some boosters once for free, after some hours. The save
// contains a timer for each of these boosters. Gives the player the boosters whose timers have ended.
void Connection::updateBoostersTimers() {
    const rt::Value save = load(), timers = save["boosters_timers"];
    if (!timers.isList()) return; // no timer was ever started

    // Look at each timer. If it has ended, give the player the booster. Otherwise, keep the timer.
    rt::Value runningTimers = rt::Value::list();
    for (const rt::Value& timer : timers.items()) {
        if (hasEnded(timer))
            giveFreeBooster(save, timer["id"].integer());
        else
            runningTimers.push(timer);
    }
    storeTimers(runningTimers);
}

// Called when the game has new data about the player. If the player has never had a certain booster, they get one for free after
// some hours. Starts a timer for each of these boosters, and stores the timers in the save.
void Connection::saveBoostersTimers() {
    rt::Value timers = load()["boosters_timers"];                    // the timers that are already running
    const rt::Value newTimers = UserBoosters::emptyTimersBoosters(); // one for each booster that the player has never had

    // If the save contains no list of timers yet, store the new timers.
    if (!timers.isList()) return storeTimers(newTimers);
    if (newTimers.empty()) return;

    // Otherwise, add the new timers to the list. Leave out boosters whose timer is already running.
    std::set<int> boostersWithTimer;
    for (const rt::Value& timer : timers.items()) boostersWithTimer.insert(timer["id"].integer());
    for (const rt::Value& timer : newTimers.items())
        if (!boostersWithTimer.contains(timer["id"].integer())) timers.push(timer);
    storeTimers(timers);
}

} // namespace hollyfen
