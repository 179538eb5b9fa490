#include "server/SaveMerge.h"

#include "data/ShopListItems.h"
#include "data/Userlevels.h"
#include "server/SaveRecord.h"

#include <algorithm>
#include <string_view>

namespace hollyfen {
namespace {

int difference(const rt::Value& before, const rt::Value& now, std::string_view member) {
    return now[member].integer() - before[member].integer();
}

bool isAmulet(const rt::Value& booster) { return ShopListItems::isBoosterIsAmuletWithTime(booster["booster_id"].integer()); }

void addUserChanges(rt::Value serverSave, const rt::Value& before, const rt::Value& now) {
    rt::Value user = serverSave["user"];
    // These members never decrease. Use the higher value instead of the sum, because the player may have reached the same level
    // on another device too.
    for (const std::string_view member : {"level", "max_life", "first_vip"})
        if (user.has(member) && difference(before, now, member) > 0)
            user.set(member, std::max(user[member].integer(), now[member].integer()));
    if (user.has("coins")) SaveRecord::addGold(user, difference(before, now, "coins"));

    const int wonLives = difference(before, now, "life"); // negative: the player has lost lives
    if (wonLives == 0) return;
    const int maxLives = user["max_life"].integer(now["max_life"].integer());
    if (user.has("life")) user.set("life", std::clamp(user["life"].integer() + wonLives, 0, maxLives));
    // `my_time` is the time until the next life. The server has calculated it for a different number of lives.
    user.remove("my_time");
    serverSave.remove("my_time");
}

// An amulet has no count that could be added up. If the player has bought the same amulet on two devices, keeps the one that ends
// later.
void addAmulet(rt::Value serverBoosters, const rt::Value& amulet) {
    rt::Value serverAmulet = SaveRecord::boosterEntry(serverBoosters, amulet["booster_id"].integer());
    if (!serverAmulet.exists()) return serverBoosters.push(amulet.copy());
    if (SaveRecord::endsLater(serverAmulet, amulet)) return;
    for (const auto& [name, value] : amulet.members()) serverAmulet.set(name, value);
}

// The player has bought and used boosters on this device: `before` and `now` list the player's boosters before and after this.
// Makes the same changes in `serverBoosters`, the server's list.
void addBoosterChanges(rt::Value serverBoosters, const rt::Value& before, const rt::Value& now) {
    // The server leaves out boosters that the player has used up. Add them with a count of 0, so that each booster has an entry.
    for (const rt::Value& ownBoosters : {before, now}) SaveMerge::addUsedUpBoosters(serverBoosters, ownBoosters);

    for (const rt::Value& booster : now.items()) {
        const int id = booster["booster_id"].integer();
        const rt::Value firstEntry = SaveRecord::boosterEntry(now, id);
        const bool isDuplicate = !booster.isSameObject(firstEntry); // a damaged save may list a booster twice
        const rt::Value boosterBefore = SaveRecord::boosterEntry(before, id);
        if (isDuplicate || !SaveMerge::hasBoosterChanged(boosterBefore, booster)) continue;
        if (isAmulet(booster)) {
            addAmulet(serverBoosters, booster);
        } else {
            rt::Value serverBooster = SaveRecord::boosterEntry(serverBoosters, id);
            const int count = serverBooster["count"].integer() + difference(boosterBefore, booster, "count");
            serverBooster.set("count", std::max(0, count));
        }
    }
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
    if (serverSave.has("user_boosters"))
        addBoosterChanges(serverSave["user_boosters"], before["user_boosters"], now["user_boosters"]);
    addUserChanges(serverSave, before["user"], now["user"]);
    if (serverSave.has("levels")) addLevelResults(serverSave["levels"], before["levels"], now["levels"]);
}

// Also compares the times of purchase, because an amulet that was bought again has the same count as before.
bool SaveMerge::hasBoosterChanged(const rt::Value& before, const rt::Value& now) {
    return difference(before, now, "count") != 0 || before["buyTime"].longInteger() != now["buyTime"].longInteger();
}

void SaveMerge::addUsedUpBoosters(rt::Value boosters, const rt::Value& ownedBefore) {
    for (const rt::Value& booster : ownedBefore.items()) {
        const rt::Value id = booster["booster_id"];
        if (isAmulet(booster) || SaveRecord::boosterEntry(boosters, id.integer()).exists()) continue;
        boosters.push(rt::Value::record({{"booster_id", id.integer()}, {"user_id", booster["user_id"]}, {"count", 0}}));
    }
}

} // namespace hollyfen
