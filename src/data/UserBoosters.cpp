#include "data/UserBoosters.h"

#include "app/Main.h"
#include "base/NetworkEvent.h"
#include "base/Timestamp.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "server/PlayerSave.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

namespace {

constexpr int countdownStepSeconds = 60;

rt::Value ownedItems = rt::Value::list();
rt::TimerId countdownTimer = 0;

int numericId(std::string_view id) { return rt::Value(id).integer(); }

// Finds the player's item with this id. Returns an absent value if there is none.
rt::Value findOwnedItem(int id) {
    for (const rt::Value& entry : ownedItems.items())
        if (entry["booster_id"].integer(-1) == id) return entry;
    return {};
}

constexpr const char* secondsLeftKey = "days"; // in spite of its name, this member of an item contains seconds
int secondsLeft(const rt::Value& entry) { return entry[secondsLeftKey].integer(); }

// Returns how many seconds a new item lasts. Returns 0 if the item never expires, or -1 for the booster BOOST_PLUS_1.
int initialSecondsLeft(int id) {
    const int seconds = ShopListItems::getInstance().getBoosterTimeById(std::to_string(id));
    return id == ShopListItems::BOOST_PLUS_1 ? -1 : seconds;
}

struct TimeLeft {
    int amount;
    std::string (*unitName)(int); // returns for example "days" for the amount 2
};

// Converts a duration to the number and the unit that the player sees, for example 2 days.
TimeLeft timeLeftWithUnit(int seconds) {
    const auto roundedTo = [seconds](int unit) { return int(std::floor(double(seconds) / unit + 0.5)); };
    if (seconds <= Timestamp::HOUR) return {std::max(1, roundedTo(Timestamp::MINUTE)), &LangManager::getMinutes};
    if (seconds <= Timestamp::DAY) return {roundedTo(Timestamp::HOUR), &LangManager::getHour};
    return {roundedTo(Timestamp::DAY), &LangManager::getDays};
}

// Returns the remaining time that the player sees. 0: no time is shown.
int displayedSecondsLeft(std::string_view id) {
    if (numericId(id) == ShopListItems::BOOST_PLUS_1) return 0; // this booster does not expire
    return secondsLeft(findOwnedItem(numericId(id)));
}

} // namespace

void UserBoosters::setList(const rt::Value& list) {
    ownedItems = list.isList() ? list : rt::Value::list();
    Log::i("Set list :", rt::json::write(ownedItems));
    if (!rt::timers().isRunning(countdownTimer))
        countdownTimer = rt::timers().everyMilliseconds(countdownStepSeconds * 1000, rt::permanentCallbackOwner(),
                                                        &UserBoosters::reduceRemainingTimes);
}

const rt::Value& UserBoosters::list() { return ownedItems; }

bool UserBoosters::isUserHave(int id) { return findOwnedItem(id).exists(); }

// Returns how many items of this kind the player has. For an item that expires, such as most amulets, returns the remaining
// seconds instead. Returns -1 if the player has never had the item.
int UserBoosters::getCountById(int id) {
    const rt::Value entry = findOwnedItem(id); // stays in the list when the player has used up the item
    constexpr int neverOwned = -1;
    if (!entry.exists()) return neverOwned;
    const bool expires = ShopListItems::isBoosterIsAmuletWithTime(id);
    return expires ? secondsLeft(entry) : entry["count"].integer();
}

bool UserBoosters::hasAmulet(std::string_view id) {
    if (getCountById(numericId(id)) > 0) return true;
    // The amulet of life raises the maximum number of lives. A player with this higher maximum has the amulet, even if the list
    // does not contain it.
    const bool isAmuletOfLife = numericId(id) == ShopListItems::AMULET_OF_LIFE;
    return isAmuletOfLife && Main::player.max_life == PlayerSave::MAX_LIVES_WITH_AMULET;
}

bool UserBoosters::hasSubscription() { return hasAmulet(std::to_string(ShopListItems::VIP_SUBSCRIPTION_NEW)); }

// An amulet is an item that helps the player for some days. Returns the number of seconds until the amulet expires. A negative
// result means that the player does not have the amulet now.
int UserBoosters::getAmuletExpire(std::string_view id) {
    for (const rt::Value& entry : ownedItems.items()) {
        const bool isThisAmulet = entry["booster_id"].integer(-1) == numericId(id);
        const int seconds = secondsLeft(entry);

        // An expired amulet can stay in the list with 0 seconds. Treat it as if it was not in the list.
        if (isThisAmulet && seconds != 0) return seconds;
    }
    return -1; // the player does not have the amulet
}

int UserBoosters::getAmuletTime(std::string_view id) {
    const int seconds = displayedSecondsLeft(id);
    return seconds != 0 ? timeLeftWithUnit(seconds).amount : -1;
}

std::string UserBoosters::getAmuletTimeDimensions(std::string_view id) {
    const int seconds = displayedSecondsLeft(id);
    if (seconds == 0) return {};
    const TimeLeft left = timeLeftWithUnit(seconds);
    return left.unitName(left.amount);
}

// Adds `amount` items of one kind to the player's items. `record` can contain more data about the item: when the player has
// bought it, how many seconds are left until it expires, and how many seconds it lasts in total.
void UserBoosters::addBooster(int id, int amount, const rt::Value& record) {
    // Find the entry for this kind of item. It is not a copy, so changes to `entry` change the player's list.
    rt::Value entry = findOwnedItem(id);

    // If the player has never had this item, add an entry with the count 0.
    if (!entry.exists()) {
        entry = rt::Value::record(
            {{"booster_id", id}, {"user_id", Main::player.network_id}, {"count", 0}, {secondsLeftKey, initialSecondsLeft(id)}});
        ownedItems.push(entry);
    }

    // Copy the additional data into the entry.
    for (const std::string_view key : {"buyTime", secondsLeftKey, "expiresDefault"})
        if (record[key].exists()) entry.set(key, record[key]);

    // Raise the count.
    entry.set("count", entry["count"].integer() + amount);
}

void UserBoosters::useBooster(std::string_view id) {
    for (rt::Value& entry : ownedItems.items()) {
        const int count = entry["count"].integer();
        if (entry["booster_id"].integer(-1) == numericId(id) && count > 0) entry.set("count", count - 1);
    }
}

// A player who has never had a certain booster gets one for free after some hours. Returns a new timer for each of these
// boosters. The waiting time starts now.
rt::Value UserBoosters::emptyTimersBoosters() {
    rt::Value timers = rt::Value::list();
    for (const auto& item : ShopListItems::getInstance().getListItems()) {
        // Skip items that are never free, and items that the player has or has had before.
        const bool isEverFree = item->hoursUntilFreeItem != 0 && item->numericId() != ShopListItems::SEEDS; // SEEDS is gold
        const bool wasOwnedBefore = isUserHave(item->numericId()); // also true if the player has used up the item
        if (!isEverFree || wasOwnedBefore) continue;

        // A timer consists of the booster's id, the waiting time in hours, and the current time.
        timers.push(
            rt::Value::record({{"id", item->id}, {"time", item->hoursUntilFreeItem}, {"start", Timestamp::serverTime()}}));
    }
    return timers;
}

// Called every minute. Reduces the remaining time of the player's amulets and subscriptions by one minute.
void UserBoosters::reduceRemainingTimes() {
    bool hasAnyExpired = false;
    for (rt::Value& entry : ownedItems.items()) {
        const int seconds = secondsLeft(entry);
        if (seconds <= 0) continue; // the item never expires, or has already expired
        entry.set(secondsLeftKey, seconds - countdownStepSeconds);

        // Remember if the item has expired in this minute.
        const bool hasExpired = seconds <= countdownStepSeconds;
        if (!hasExpired) continue;
        Log::i("Amulet ended:", entry["booster_id"].text());
        hasAnyExpired = true;
    }

    // If an item has expired, ask the game server for the player's items. Its answer also updates the screen. Otherwise, update
    // the screen now: the event tells the buttons and panels to show the new times.
    if (hasAnyExpired)
        Connection::updateAmulet();
    else
        Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent::UPDATE_USER_BOOSTERS);
}

} // namespace hollyfen
