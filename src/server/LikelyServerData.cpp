#include "server/LikelyServerData.h"

#include "data/ShopListItems.h"
#include "server/SaveRecord.h"

#include <algorithm>
#include <set>
#include <string_view>
#include <vector>

namespace hollyfen {
namespace {

// A version of the player's data that the server may have had.
struct Version {
    rt::Value data;
    int differenceScore; // how much the data differs from the server's answer
};

// Returns a copy of `version` that also contains what the player has received automatically since then: refilled lives, and the
// free boosters for new levels up to `reachedLevel`.
rt::Value broughtUpToDate(const rt::Value& version, int reachedLevel = 0) {
    const rt::Value data = version.copy();
    SaveRecord::refillLives(data["user"]);
    for (int level = data["user"]["level"].integer() + 1; level <= reachedLevel; ++level)
        SaveRecord::giveFreeBooster(data, level);
    return data;
}

// Returns how much `version` differs from the server's answer. The result is very high if the answer contains a lower level,
// because the player's level never decreases.
int differenceOrPenalty(const rt::Value& version, const rt::Value& answer) {
    const int penalty = LikelyServerData::hasLowerLevel(answer, version) ? 1000 : 0;
    return LikelyServerData::differenceScore(version, answer) + penalty;
}

int boosterCountIn(const rt::Value& data, int id) {
    return SaveRecord::boosterEntry(data["user_boosters"], id)["count"].integer();
}

void setBoosterCount(rt::Value data, int id, int count) {
    rt::Value boosters = data["user_boosters"], entry = SaveRecord::boosterEntry(boosters, id);
    if (!entry.exists()) {
        entry = rt::Value::record({{"booster_id", id}});
        boosters.push(entry);
    }
    entry.set("count", count);
}

std::set<int> boosterIdsIn(std::initializer_list<rt::Value> versions) {
    std::set<int> ids;
    for (const rt::Value& version : versions) {
        const rt::Value boosters = version["user_boosters"];
        for (const rt::Value& booster : boosters.items()) ids.insert(booster["booster_id"].integer());
    }
    return ids;
}

// Example: the player had 100 gold and has bought an item for 30, but the server's answer was lost. So the server has either 100
// or 70 gold. Returns the amount that fits the server's next answer, `answer`. If both amounts fit, returns the lower one, so
// that the player gets too much rather than too little: the game later adds everything above this amount to the account.
template <class AmountIn>
int likelyAmount(const std::vector<Version>& versions, const rt::Value& answer, const AmountIn& amountIn) {
    const int smallestDifference = std::ranges::min(versions, {}, &Version::differenceScore).differenceScore;
    std::vector<int> fittingAmounts;
    for (const Version& version : versions) {
        const int amount = amountIn(version.data);
        const bool isAmountInAnswer = amount == amountIn(answer);
        // The amount may have changed again before the answer. So it also fits if the player's data as a whole is most similar.
        const bool isMostSimilar = version.differenceScore == smallestDifference;
        if (isAmountInAnswer || isMostSimilar) fittingAmounts.push_back(amount);
    }
    return std::ranges::min(fittingAmounts);
}

// If the server has not answered a purchase, the game does not know whether the server has taken the gold and added the item.
// `versions` contains the player's data for both cases. Returns the data that fits the server's next answer, `answer`, best.
rt::Value combineVersions(const std::vector<Version>& versions, const rt::Value& answer) {
    const rt::Value combined = versions.front().data.copy();
    rt::Value user = combined["user"];
    for (const char* const member : LikelyServerData::comparedUserMembers) { // gold, lives and the like
        const auto amountIn = [member](const rt::Value& data) { return data["user"][member].integer(); };
        user.set(member, likelyAmount(versions, answer, amountIn));
    }
    for (const Version& version : versions)
        for (const int id : boosterIdsIn({version.data})) {
            const bool isAmulet = ShopListItems::isBoosterIsAmuletWithTime(id);
            if (isAmulet) continue; // an amulet works until a certain time, so it has no amount
            const auto countIn = [id](const rt::Value& data) { return boosterCountIn(data, id); };
            setBoosterCount(combined, id, likelyAmount(versions, answer, countIn));
        }
    return combined;
}

} // namespace

rt::Value LikelyServerData::findDataBefore(const rt::Value& answer, const rt::Value::Items& versions, int commonLevel) {
    std::vector<Version> ratedVersions;
    for (const rt::Value& version : versions)
        ratedVersions.push_back({broughtUpToDate(version, commonLevel), differenceOrPenalty(version, answer)});
    return combineVersions(ratedVersions, answer);
}

rt::Value LikelyServerData::withLowestAmounts(const rt::Value::Items& versions) {
    constexpr int sameScore = 0; // all versions are equally likely
    std::vector<Version> ratedVersions;
    for (const rt::Value& version : versions) ratedVersions.push_back({broughtUpToDate(version), sameScore});
    const rt::Value noAnswer;
    return combineVersions(ratedVersions, noAnswer);
}

int LikelyServerData::differenceScore(const rt::Value& version, const rt::Value& answer) {
    rt::Value userBefore = version["user"].copy();
    SaveRecord::refillLives(userBefore); // the server refills lives, too
    const rt::Value user = answer["user"];
    const auto differsIn = [&](std::string_view member) {
        return user.has(member) && user[member].integer() != userBefore[member].integer();
    };
    int score = 0;
    if (differsIn("level")) score += 2;
    if (differsIn("coins")) score += 2;
    if (differsIn("life")) score += 1; // counts only half, because lives refill by themselves
    if (!answer["user_boosters"].isList()) return score;
    for (const int id : boosterIdsIn({version, answer}))
        if (boosterCountIn(version, id) != boosterCountIn(answer, id)) score += 2;
    return score;
}

bool LikelyServerData::hasLowerLevel(const rt::Value& answer, const rt::Value& version) {
    return answer["user"].has("level") && answer["user"]["level"].integer() < version["user"]["level"].integer();
}

} // namespace hollyfen
