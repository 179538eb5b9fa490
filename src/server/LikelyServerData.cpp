#include "server/LikelyServerData.h"

#include "data/ShopListItems.h"
#include "server/SaveRecord.h"

#include <algorithm>
#include <set>
#include <string_view>
#include <vector>

namespace hollyfen {
namespace {

// A version of the player's data that the server may have had before its answer.
struct Version {
    rt::Value data;
    bool isMostLikely; // true if no other version is more similar to the answer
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

// For example, the player has bought a booster for 30 gold, and the server's answer was lost. If the server has received this
// purchase, it now has 70 gold, otherwise 100. These are the two `versions`. `answer` is the server's next answer.
//
// Returns how much gold the server probably had before this answer. `amountIn` reads the gold from a version or from the answer.
// With a different `amountIn`, the function does the same for the lives or for a kind of booster.
template <class AmountIn>
int lowestLikelyAmount(const std::vector<Version>& versions, const rt::Value& answer, const AmountIn& amountIn) {
    // Collect the likely amounts. A version's amount is likely in two cases:
    // - The version is marked as `isMostLikely`, because it is most similar to the answer. At least one version has this mark.
    // - The answer contains the same amount.
    std::vector<int> likelyAmounts;
    for (const Version& version : versions) {
        const int amount = amountIn(version.data);
        const bool isSameInAnswer = amount == amountIn(answer);
        if (version.isMostLikely || isSameInAnswer) likelyAmounts.push_back(amount);
    }

    // If both amounts are likely, choose the lower one, so that the player does not pay twice. The save on this device already
    // contains only 70 gold. If this function returned 100, the game would think that the server does not know the purchase, and
    // would take the 30 gold from the server's gold again. With 70, the worst case is that the player does not pay at all.
    return std::ranges::min(likelyAmounts);
}

// For example, the player has bought a booster for 30 gold, and the server's answer was lost. The game does not know whether the
// server has received this purchase. So there are two `versions` of the server's data: 100 gold, or 70 gold and the booster.
// `answer` is the server's next answer.
//
// Returns the data that the server probably had before this answer. If an amount is still uncertain, the result contains the
// lowest one, here 70 gold. This is best for the player: with 100 gold, the game would think that the server does not know the
// purchase, and the player could pay twice.
rt::Value combineVersions(const std::vector<Version>& versions, const rt::Value& answer) {
    // Begin with a copy of the first version. The next steps replace all amounts in it.
    const rt::Value combined = versions.front().data.copy();
    rt::Value user = combined["user"]; // not a copy: a change of `user` also changes `combined`

    // Choose the amounts of gold and lives, the level and the like.
    for (const char* const member : LikelyServerData::comparedUserMembers) {
        const auto amountIn = [member](const rt::Value& data) { return data["user"][member].integer(); };
        user.set(member, lowestLikelyAmount(versions, answer, amountIn));
    }

    // Choose the number of boosters of each kind that occurs in one of the versions.
    for (const Version& version : versions)
        for (const int id : boosterIdsIn({version.data})) {
            const bool isAmulet = ShopListItems::isBoosterIsAmuletWithTime(id);
            if (isAmulet) continue; // an amulet works until a certain time, so it has no amount
            const auto countIn = [id](const rt::Value& data) { return boosterCountIn(data, id); };
            setBoosterCount(combined, id, lowestLikelyAmount(versions, answer, countIn));
        }
    return combined;
}

// Called when the server has sent `answer`. For example, the player has bought a booster for 30 gold before, and the answer to
// this purchase was lost. So there are two `versions` of the data that the server had before `answer`:
// - 100 gold, without the purchase
// - 70 gold and the booster, with the purchase
//
// Returns all versions, and marks the version that is most similar to the answer. If several versions are equally similar, marks
// all of them.
std::vector<Version> compareWithAnswer(const rt::Value::Items& versions, const rt::Value& answer) {
    // Calculate how much each version differs from the answer. 0 means that they agree. If the player's level is higher in a
    // version than in the answer, this version must be wrong, because the level never decreases. The function then adds 1000 (the
    // "penalty").
    std::vector<int> differences;
    for (const rt::Value& version : versions) differences.push_back(differenceOrPenalty(version, answer));

    // Mark the versions with the smallest difference.
    const int smallestDifference = std::ranges::min(differences);
    std::vector<Version> ratedVersions;
    for (std::size_t i = 0; i < versions.size(); ++i) {
        const bool isMostLikely = differences[i] == smallestDifference;
        ratedVersions.push_back({versions[i], isMostLikely});
    }
    return ratedVersions;
}

} // namespace

// Usually, `versions` contains a single version of the server's data. After a lost answer, it contains several possible ones.
// Finds out which data the server probably had before it sent `answer`.
rt::Value LikelyServerData::findDataBefore(const rt::Value& answer, const rt::Value::Items& versions, int commonLevel) {
    std::vector<Version> ratedVersions = compareWithAnswer(versions, answer);
    // Since then, the player has got refilled lives and free boosters, on the server and on this device. So add them here, too.
    for (Version& version : ratedVersions) version.data = broughtUpToDate(version.data, commonLevel);
    return combineVersions(ratedVersions, answer);
}

rt::Value LikelyServerData::withLowestAmounts(const rt::Value::Items& versions) {
    constexpr bool isMostLikely = true; // all versions are equally likely
    std::vector<Version> ratedVersions;
    for (const rt::Value& version : versions) ratedVersions.push_back({broughtUpToDate(version), isMostLikely});
    const rt::Value noAnswer;
    return combineVersions(ratedVersions, noAnswer);
}

// Returns how much the server's answer differs from `version`. 0 means that they agree.
//
// The game needs this if it does not know which data the server had before the answer. For example, the player has bought a
// booster for 30 gold, and the server's answer to this was lost. The server then has either 100 gold, or 70 gold and the booster.
// The game calls this function for each of these two versions. The version with the lower result is probably right.
int LikelyServerData::differenceScore(const rt::Value& version, const rt::Value& answer) {
    // The server refills lives too, so first add the refilled lives to a copy of this version.
    rt::Value userBefore = version["user"].copy();
    SaveRecord::refillLives(userBefore);

    // Compare the level, the gold and the lives. An answer contains only what has changed, so a missing number is no difference.
    // A difference in lives counts less, because lives also refill by themselves.
    const rt::Value user = answer["user"];
    const auto differsIn = [&](std::string_view member) {
        return user.has(member) && user[member].integer() != userBefore[member].integer();
    };
    int score = 0;
    if (differsIn("level")) score += 2;
    if (differsIn("coins")) score += 2;
    if (differsIn("life")) score += 1;

    // Compare the number of boosters of each kind, if the answer contains the boosters.
    if (!answer["user_boosters"].isList()) return score;
    for (const int id : boosterIdsIn({version, answer}))
        if (boosterCountIn(version, id) != boosterCountIn(answer, id)) score += 2;
    return score;
}

bool LikelyServerData::hasLowerLevel(const rt::Value& answer, const rt::Value& version) {
    return answer["user"].has("level") && answer["user"]["level"].integer() < version["user"]["level"].integer();
}

} // namespace hollyfen
