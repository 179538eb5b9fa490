#include "server/SaveMerge.h"

#include "data/ShopListItems.h"
#include "data/Userlevels.h"
#include "server/PlayerSave.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace hollyfen {
namespace {

int difference(const rt::Value& before, const rt::Value& now, std::string_view member) {
    return now[member].integer() - before[member].integer();
}

// Returns the id of each booster in the list. A damaged save can list a booster twice, but the result contains its id only once.
std::vector<int> boosterIds(const rt::Value& boosters) {
    std::vector<int> ids;
    for (const rt::Value& booster : boosters.items()) {
        const int id = booster["booster_id"].integer();
        if (std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
    }
    return ids;
}

bool isAmulet(const rt::Value& booster) { return ShopListItems::isBoosterIsAmuletWithTime(booster["booster_id"].integer()); }

// Called when the player has won or lost lives on this device. Makes the same change in `serverSave`, the player's data from the
// server. `wonLives` is negative if the player has lost lives.
void addLives(rt::Value& serverSave, int wonLives, int maxLivesOnDevice) {
    // Change the number of lives. `user` is a part of `serverSave`, not a copy.
    rt::Value user = serverSave["user"];
    const int maxLives = user["max_life"].integer(maxLivesOnDevice);
    if (user.has("life")) user.set("life", std::clamp(user["life"].integer() + wonLives, 0, maxLives));

    // Remove the time until the next life, which the server has calculated for the old number of lives. The server sends this
    // time in two places.
    user.remove("my_time");
    serverSave.remove("my_time");
}

// Called when the player has won or spent something on this device, for example gold. `before` and `now` are the player's record
// before and after this. Makes the same changes in `serverSave`, the player's data from the server.
void addUserChanges(rt::Value& serverSave, const rt::Value& before, const rt::Value& now) {
    rt::Value user = serverSave["user"]; // a part of `serverSave`, not a copy

    // The player may have reached the same level on another device too. So use the higher level instead of the sum. The same
    // applies to `max_life` and to `first_vip`, which is 1 as soon as the player has used the offer for new players.
    for (const std::string_view member : {"level", "max_life", "first_vip"})
        if (user.has(member) && difference(before, now, member) > 0)
            user.set(member, std::max(user[member].integer(), now[member].integer()));

    // Add the gold and the lives that the player has won here, or subtract what they have spent.
    if (user.has("coins")) PlayerSave::addGold(user, difference(before, now, "coins"));
    const int wonLives = difference(before, now, "life");
    if (wonLives != 0) addLives(serverSave, wonLives, now["max_life"].integer());
}

// An amulet has no count that could be added up. If the player has bought the same amulet on two devices, keeps the one that ends
// later.
void addAmulet(rt::Value& serverBoosters, const rt::Value& amulet) {
    rt::Value serverAmulet = PlayerSave::boosterEntry(serverBoosters, amulet["booster_id"].integer());
    if (!serverAmulet.exists()) return serverBoosters.push(amulet.copy());
    if (PlayerSave::endsLater(serverAmulet, amulet)) return;
    for (const auto& [name, value] : amulet.members()) serverAmulet.set(name, value);
}

// `addedCount` is negative if the player has used more boosters than they have bought.
void addToCount(rt::Value& serverBoosters, int boosterId, int addedCount) {
    rt::Value entry = PlayerSave::boosterEntry(serverBoosters, boosterId);
    entry.set("count", std::max(0, entry["count"].integer() + addedCount));
}

// The player may have bought or used a booster on this device. `before` and `now` are its entries in the save before and after
// this. Makes the same change in `serverBoosters`, the server's list.
void addBoosterChange(rt::Value& serverBoosters, const rt::Value& before, const rt::Value& now) {
    if (!SaveMerge::hasBoosterChanged(before, now)) return;
    if (isAmulet(now)) // a booster that works for some days, so it has no count
        addAmulet(serverBoosters, now);
    else
        addToCount(serverBoosters, now["booster_id"].integer(), difference(before, now, "count"));
}

// The player has bought and used boosters on this device: `before` and `now` list the player's boosters before and after this.
// Makes the same changes in `serverBoosters`, the server's list.
void addBoosterChanges(rt::Value& serverBoosters, const rt::Value& before, const rt::Value& now) {
    // The server's list lacks boosters that are used up. Add them with a count of 0, so that `addBoosterChange` finds them.
    for (const rt::Value& boosters : {before, now}) SaveMerge::addEmptyBoosterEntries(serverBoosters, boosters);
    for (const int id : boosterIds(now)) // `now` also lists used-up boosters, with a count of 0
        addBoosterChange(serverBoosters, PlayerSave::boosterEntry(before, id), PlayerSave::boosterEntry(now, id));
}

// Adds each level that was won, and each score that was improved, between `before` and `now`.
void addLevelResults(rt::Value serverLevels, const rt::Value& before, const rt::Value& now) {
    for (const rt::Value& result : now.items()) {
        const int level = result["level_id"].integer();
        const rt::Value resultBefore = Userlevels::getLevelById(level, before);
        const bool isImproved = !resultBefore.exists() || difference(resultBefore, result, "score") > 0;
        if (isImproved) Userlevels::saveLevelRecord(level, result["score"].integer(), serverLevels); // keeps the better score
    }
}

} // namespace

void SaveMerge::addLocalChanges(rt::Value serverSave, const rt::Value& before, const rt::Value& now) {
    if (serverSave.has("user_boosters")) {
        rt::Value serverBoosters = serverSave["user_boosters"];
        addBoosterChanges(serverBoosters, before["user_boosters"], now["user_boosters"]);
    }
    addUserChanges(serverSave, before["user"], now["user"]);
    if (serverSave.has("levels")) addLevelResults(serverSave["levels"], before["levels"], now["levels"]);
}

// Also compares the times of purchase, because an amulet that was bought again has the same count as before.
bool SaveMerge::hasBoosterChanged(const rt::Value& before, const rt::Value& now) {
    return difference(before, now, "count") != 0 || before["buyTime"].longInteger() != now["buyTime"].longInteger();
}

void SaveMerge::addEmptyBoosterEntries(rt::Value boosters, const rt::Value& ownedBefore) {
    for (const rt::Value& booster : ownedBefore.items()) {
        const rt::Value id = booster["booster_id"];
        if (isAmulet(booster) || PlayerSave::boosterEntry(boosters, id.integer()).exists()) continue;
        boosters.push(rt::Value::record({{"booster_id", id.integer()}, {"user_id", booster["user_id"]}, {"count", 0}}));
    }
}

} // namespace hollyfen
