#include "server/PlayerSave.h"

#include "assets/Res.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "data/User.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Json.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string_view>

namespace hollyfen {
namespace {

constexpr int lifeRefillTime = User::DEFAULT_LIFE_REFILL_TIME;
constexpr double maxLevel = 9999; // higher than the number of levels, because a newer version of the game may have more levels
// Limits for the numbers below: the earliest and the latest time, in seconds since 1970, and the longest duration in seconds.
constexpr double minTimestamp = 1e9, maxTimestamp = 4294967295.0, maxDuration = 1e12;
constexpr double maxAmount = PlayerSave::MAX_GOLD;

// The valid range of a number in a save or in a server's answer, for example of the player's level. The number must be an
// integer, but it may be written as text.
struct NumberValidationRule {
    std::string_view name;
    double low, high;
    bool isRequired = false; // true if the number must not be missing

    bool accepts(const rt::Value& value) const {
        const double number = value.number(std::nan(""));
        return number >= low && number <= high && number == std::floor(number);
    }
};

constexpr NumberValidationRule answerDataRules[] = {
    {"my_time", 0, lifeRefillTime},
    {"lock_time", 0, maxAmount},
    {"new_year_amulet_time", 0, maxAmount},
};
constexpr NumberValidationRule userDataRules[] = {
    {"level", 1, maxLevel},
    {"life", 0, 99},
    {"max_life", 1, 99},
    {"life_time", 0, maxTimestamp},
    {"my_time", 0, lifeRefillTime},
    {"coins", 0, maxAmount},
    {"seeds", 0, maxAmount},
    {"first_vip", 0, 1},
    {"first_vip_duration", -maxDuration, maxAmount},
    {"action_seeds", 0, 1},
    {"hero", 0, maxAmount},
    {"score", 0, maxAmount},
    {"currentLevel", 1, maxLevel},
    {"timeLeftForNewLife", 0, lifeRefillTime},
};
constexpr NumberValidationRule levelEntryRules[] = {{"level_id", 1, maxLevel, true}, {"score", 0, maxAmount}};
constexpr NumberValidationRule boosterEntryRules[] = {
    {"booster_id", 1, 99999, true},      {"count", 0, 999'999},
    {"days", -maxDuration, maxDuration}, {"buyTime", -maxDuration, maxDuration},
    {"expiresDefault", 0, maxDuration},  {"first_vip", 0, 1},
};
constexpr NumberValidationRule friendEntryRules[] = {{"level", 0, maxLevel}};
constexpr NumberValidationRule timestampRule{"timestamp", minTimestamp, maxTimestamp},
    playCountRule{"level_played", 0, maxAmount};

bool isValidEntry(const rt::Value& entry, std::span<const NumberValidationRule> ranges) {
    return entry.isRecord() && std::ranges::all_of(ranges, [&entry](const NumberValidationRule& range) {
               return entry[range.name].exists() ? range.accepts(entry[range.name]) : !range.isRequired;
           });
}

// Returns the remaining time of an amulet when the save was last updated. The save calls these seconds "days".
std::int64_t storedSecondsLeft(const rt::Value& amulet) { return amulet["days"].longInteger(); }

// When an amulet expires, the game sets both its count and its stored remaining time to 0.
bool isMarkedAsExpired(const rt::Value& amulet) {
    return amulet["count"].integer(/*ifMissing=*/1) == 0 && storedSecondsLeft(amulet) <= 0;
}

bool isOwned(const rt::Value& entry) {
    const bool isAmulet = ShopListItems::isBoosterIsAmuletWithTime(entry["booster_id"].integer());
    return isAmulet ? storedSecondsLeft(entry) > 0 : entry["count"].integer() > 0;
}

// Returns how many of the records and lists with the player's data `record` contains.
int countExistingParts(const rt::Value& record) {
    int count = 0;
    for (const std::string_view member : {"user", "user_boosters", "levels"})
        if (record[member].exists()) ++count;
    return count;
}

struct ListValidationRule {
    std::string_view name;
    bool (*isEntryValid)(const rt::Value& entry);
    bool (*isWorthKeeping)(const rt::Value& entry); // true if an empty list from a server must not delete this entry of the save
};
constexpr ListValidationRule rulesForLists[] = {
    {"levels", [](const rt::Value& entry) { return isValidEntry(entry, levelEntryRules); },
     [](const rt::Value&) { return true; }},
    {"user_boosters",
     [](const rt::Value& entry) {
         return isValidEntry(entry, boosterEntryRules) && (entry["count"].exists() || entry["days"].exists());
     },
     isOwned},
    {"friends_level",
     [](const rt::Value& entry) { return isValidEntry(entry, friendEntryRules) && !entry["user_id"].text().empty(); },
     [](const rt::Value&) { return false; }},
};

// Removes the member `name` unless `isValid` is true. Logs no warning for null, because the server sends null for missing values.
void removeUnlessValid(rt::Value record, std::string_view name, bool isValid) {
    if (isValid || !record.has(name)) return;
    if (record[name].exists()) Log::w("[SaveRecord] check :: removed an invalid value:", name);
    record.remove(name);
}

void removeInvalidNumbers(const rt::Value& record, std::span<const NumberValidationRule> ranges) {
    for (const NumberValidationRule& range : ranges) removeUnlessValid(record, range.name, range.accepts(record[range.name]));
}

void removeInvalidTimestamp(rt::Value record) {
    const rt::Value timestamp = record[timestampRule.name];
    if (timestamp == rt::Value(0)) record.remove(timestampRule.name); // 0 means that the save was never written to disk
    removeUnlessValid(record, timestampRule.name, timestampRule.accepts(std::floor(timestamp.number())));
}

// The member `level_played` contains how often the player has started each level.
void removeInvalidPlayCounts(rt::Value user) {
    const rt::Value counts = user[playCountRule.name];
    const auto isValid = [](const rt::Value& count) { return !count.exists() || playCountRule.accepts(count); };
    removeUnlessValid(user, playCountRule.name, counts.isList() && std::ranges::all_of(counts.items(), isValid));
}

// `record` may replace the data in `save`. So an empty list is also invalid if it would delete the player's levels or boosters.
void removeInvalidLists(const rt::Value& record, const rt::Value& save) {
    for (const ListValidationRule& rule : rulesForLists) {
        const rt::Value list = record[rule.name], savedList = save[rule.name];
        const bool areEntriesValid = list.isList() && std::ranges::all_of(list.items(), rule.isEntryValid);
        const bool wouldDeleteEntries = list.empty() && std::ranges::any_of(savedList.items(), rule.isWorthKeeping);
        removeUnlessValid(record, rule.name, areEntriesValid && !wouldDeleteEntries);
    }
}

// The VIP subscription is an item that works for some days. A player can have only one VIP subscription, so this function keeps
// only the one that ends last. `record` contains the list of all items that the player has.
void removeExtraVipSubscriptions(rt::Value& record) {
    constexpr int vip = ShopListItems::VIP_SUBSCRIPTION;
    rt::Value boosters = record["user_boosters"]; // the list in `record`, not a copy
    rt::Value longest;                            // the subscription that ends last
    for (rt::Value entry : boosters.items()) {
        // Subscriptions for one day and for seven days have their own item ids. Replace these ids by the usual id. First store
        // how long the subscription works ("expiresDefault"), because the usual id does not show this.
        const int id = entry["booster_id"].integer();
        if (id == ShopListItems::VIP_SUBSCRIPTION_1_DAY || id == ShopListItems::VIP_SUBSCRIPTION_7_DAY) {
            Log::i("[Connection.parseResonse] change amulet", id, "to", vip);
            entry.set("expiresDefault", PlayerSave::amuletDuration(entry));
            entry.set("booster_id", vip);
        } else if (id != vip) {
            continue; // this item is not a VIP subscription
        }

        if (!longest.exists() || PlayerSave::endsLater(entry, longest)) longest = entry;
    }

    // Remove all other VIP subscriptions from the list.
    std::erase_if(boosters.items(), [&longest](const rt::Value& entry) {
        return entry["booster_id"].integer() == vip && !entry.isSameObject(longest);
    });
}

} // namespace

// `record` contains new data about the player, usually from a server. The game will copy it into the player's save. So removes
// everything from `record` that would damage the save, for example a negative amount of gold.
//
// The main parts of the data are the record "user", the list of boosters and the list of levels. Returns false if one of these
// parts was removed completely.
bool PlayerSave::removeInvalidMembers(rt::Value& record, const rt::Value& save) {
    const int mainPartsBefore = countExistingParts(record); // 0 to 3, because an answer may contain only some of them

    // Remove numbers that are too low or too high. The lists of valid ranges are at the beginning of this file. The record "user"
    // contains the player's gold, lives and the like.
    removeUnlessValid(record, "user", record["user"].isRecord());
    removeInvalidTimestamp(record);
    removeInvalidNumbers(record, answerDataRules);
    removeInvalidNumbers(record["user"], userDataRules);
    removeInvalidPlayCounts(record["user"]);

    // Remove each list that contains an invalid entry. Also remove an empty list if `save` contains levels or boosters that the
    // player would lose.
    removeInvalidLists(record, save);
    removeExtraVipSubscriptions(record); // a player can have only one VIP subscription

    const bool areMainPartsKept = countExistingParts(record) == mainPartsBefore;
    return areMainPartsKept;
}

bool PlayerSave::hasValidPlayerData(const rt::Value& record) {
    rt::Value copy = record.copy(); // `record` must not change
    return removeInvalidMembers(copy);
}

bool PlayerSave::isComplete(const rt::Value& save) {
    rt::Value checked = save.copy();
    return removeInvalidMembers(checked) && checked["user"].has("level") && checked["user"].has("coins");
}

// Adds the lives that the player has got back by waiting. Each missing life takes 25 minutes, one after the other. `user` is the
// part of the save that contains the lives:
// - `life`: how many lives the player has
// - `life_time`: when the next life began to refill, in seconds since 1970. If no life is missing, this time has no meaning.
// - `my_time`: how many seconds the next life still needs. The map shows this time. If no life is missing, it is 0.
//
// For example, the player had 1 life, and the next life began to refill 60 minutes ago. The comments below continue this example.
void PlayerSave::refillLives(rt::Value user) {
    const std::int64_t livesBefore = user["life"].integer(), maxLives = user["max_life"].integer(MAX_LIVES);
    const std::int64_t now = std::int64_t(Timestamp::serverTime());
    std::int64_t refillStart = user["life_time"].longInteger();

    // A time in the future is wrong: the clock was set back. Then the next life begins to refill now.
    if (refillStart > now) {
        refillStart = now;
        const bool isLifeMissing = livesBefore < maxLives;
        if (isLifeMissing) user.set("life_time", refillStart);
    }

    // Calculate how many lives have refilled: in 60 minutes, 2 lives. They have taken 50 minutes. So the next life began to
    // refill 10 minutes ago.
    const std::int64_t refilledLives = (now - refillStart) / lifeRefillTime;
    if (refilledLives > 0) {
        refillStart += refilledLives * lifeRefillTime;
        user.set("life_time", refillStart);
    }

    // Add these lives, but not more than the player can have. The player now has 3 lives.
    const std::int64_t lives = std::min(livesBefore + refilledLives, maxLives);
    user.set("life", lives);

    // Store how long the next life still needs: 25 - 10 = 15 minutes.
    const std::int64_t secondsUntilNextLife = refillStart + lifeRefillTime - now;
    user.set("my_time", lives == maxLives ? 0 : secondsUntilNextLife);
}

void PlayerSave::addGold(rt::Value user, double amount) {
    user.set("coins", std::clamp(user["coins"].integer() + amount, 0.0, maxAmount));
}

rt::Value PlayerSave::boosterEntry(const rt::Value& list, int id) {
    const auto entry = std::ranges::find(list.items(), id, [](const rt::Value& each) { return each["booster_id"].integer(); });
    return entry == list.items().end() ? rt::Value() : *entry;
}

bool PlayerSave::hasBooster(const rt::Value& boosters, int id) { return isOwned(boosterEntry(boosters, id)); }

bool PlayerSave::hasEndlessLives(const rt::Value& boosters) {
    return hasBooster(boosters, ShopListItems::VIP_SUBSCRIPTION) || hasBooster(boosters, ShopListItems::AMULET_FROZEN_HEART);
}

// Called when the player uses a booster. Takes one booster of this kind from the save, which contains the player's progress.
// Returns false if the player has no such booster.
bool PlayerSave::spendBooster(const rt::Value save, int id) {
    bool isSpent = false;
    const rt::Value boosters = save["user_boosters"]; // not a copy: the changes below change the save

    // Do not stop at the first entry. If the save lists a booster twice, both entries stand for the same boosters.
    for (rt::Value entry : boosters.items()) {
        if (entry["booster_id"].integer() != id || entry["count"].integer() <= 0) continue;
        entry.set("count", entry["count"].integer() - 1);
        isSpent = true;
    }
    return isSpent;
}

int PlayerSave::amuletDuration(const rt::Value& entry) {
    if (const int boughtDuration = entry["expiresDefault"].integer(); boughtDuration > 0) return boughtDuration;
    const int id = entry["booster_id"].integer();
    const bool isFirstVip = id == ShopListItems::VIP_SUBSCRIPTION && entry["first_vip"].integer() == 1;
    return ShopListItems::getInstance().getBoosterTimeById(std::to_string(id), isFirstVip);
}

// An amulet is an item that works for a limited time. Returns for how many seconds it still works. 0: it has expired.
std::int64_t PlayerSave::timeLeft(const rt::Value& amulet) {
    if (isMarkedAsExpired(amulet)) return 0;

    // Calculate the remaining time from the time of purchase. For example, if the player bought an amulet for 7 days 2 days ago,
    // it still works for 5 days.
    const std::int64_t now = std::int64_t(rt::wallClock()), duration = amuletDuration(amulet);
    const std::int64_t buyTime = amulet["buyTime"].longInteger();
    const bool canCalculateEnd = buyTime > 0 && buyTime <= now && duration > 0;

    // If the time of purchase is missing or wrong, use the stored remaining time, which may be outdated.
    const std::int64_t secondsLeft = canCalculateEnd ? buyTime + duration - now : storedSecondsLeft(amulet);
    return std::max<std::int64_t>(0, secondsLeft);
}

bool PlayerSave::endsLater(const rt::Value& amulet, const rt::Value& other) { return timeLeft(amulet) > timeLeft(other); }

// At some levels, the player unlocks a new kind of booster and gets one for free. Returns the id of the booster that they get at
// this level. Returns 0 if there is none.
int PlayerSave::freeBoosterForLevel(int level) {
    // Read the list of items that is part of the game.
    const rt::Value items = rt::json::parse(Res::boosters).value_or(rt::Value());

    // `need` is the level that unlocks the item. isBoosterToAdd() returns true if the player gets the first one for free.
    for (const auto& [id, item] : items.members())
        if (item["need"].integer() == level && ShopListItems::isBoosterToAdd(item["id"].integer())) return item["id"].integer();
    return 0;
}

// Called when the player has reached the new level `level`. At some levels, the player gets a free booster. Adds this booster to
// the save.
void PlayerSave::giveFreeBooster(const rt::Value save, int level) {
    const int id = freeBoosterForLevel(level);
    if (id == 0) return; // there is no free booster at this level

    // If the save already contains this kind of booster, increase its count. Otherwise, add a new entry. `boosters` and `entry`
    // are parts of the save, not copies.
    rt::Value boosters = save["user_boosters"], entry = boosterEntry(boosters, id);
    if (entry.exists())
        entry.set("count", entry["count"].integer() + 1);
    else
        boosters.push(rt::Value::record({{"user_id", save["user"]["uid"].text()}, {"booster_id", id}, {"count", 1}}));
}

rt::Value PlayerSave::selectMembers(const rt::Value& record, std::initializer_list<const char*> members) {
    rt::Value chosen = rt::Value::record();
    for (const std::string_view name : members)
        if (record.has(name)) chosen.set(name, record[name]);
    return chosen;
}

} // namespace hollyfen
