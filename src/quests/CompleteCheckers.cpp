#include "quests/CompleteCheckers.h"

#include "app/Main.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "quests/QuestEvent.h"
#include "quests/QuestItem.h"
#include "quests/QuestManager.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/networks/SocApiNetwork.h"

#include <algorithm>
#include <optional>

namespace hollyfen {
namespace {

constexpr int lastLevelWithCountedStars = 210;

QuestManager& quests() { return QuestManager::instance(); }

bool isNeededByActiveQuest(std::string_view key) {
    return std::ranges::any_of(quests().active_quests(), [key](const auto& quest) {
        return QuestItem::getConditionByType(key, quest->complete_conditions);
    });
}

// Returns how many levels with mushrooms the player has won. Some quests ask the player to win such levels.
int wonMushroomLevelCount() {
    const std::vector<int>& mushrooms = Userlevels::mushrooms_level; // the index is the level; 0: a level without mushrooms
    int count = 0;

    // Go through all levels that the player has reached.
    for (std::size_t level = 1; level < mushrooms.size() && int(level) <= Main::player.level(); ++level) {
        const bool isWon = Userlevels::starsOfLevel(int(level)) > 0; // each win brings at least one star
        if (isWon && mushrooms[level] != 0) ++count;
    }
    return count;
}

// Some quests ask the player to win certain levels, or to collect stars on them. Returns the player's progress for such a
// condition of a quest. For all other conditions, returns std::nullopt.
std::optional<int> countWinsOrStars(const QuestConditionItem& condition) {
    // The player must win levels with mushrooms.
    if (condition.type == QuestEvent::MUSHROOMS_MAX_STARS) return wonMushroomLevelCount();

    // The player must collect stars, or only win levels. In spite of its name, MAX_STARS_CONTRACT does not count stars.
    const bool countsStars = condition.type == QuestEvent::COLLECT_STARS;
    const bool countsWonLevels = condition.type == QuestEvent::MAX_STARS_CONTRACT;
    if (!countsStars && !countsWonLevels) return std::nullopt;

    // Add up the stars, or the won levels.
    int progress = 0;
    for (const std::string& level : condition.levels_required) {
        const int stars = Userlevels::starsOfLevel(rt::Value(level).integer());
        const bool isWon = stars > 0;
        if (isWon) progress += countsStars ? stars : 1;
    }
    return progress;
}

} // namespace

// Called whenever a quest may have changed. Some quests ask for something that the player may already have, such as a certain
// level or some gold. Tells the active quests what the player has now.
void CompleteCheckers::checkAll() {
    // Some quests ask the player to join the game's group in the social network. Call checkInGrop() only if there is such a
    // quest.
    const bool isGroupNeeded =
        std::ranges::count(quests().active_quests(), QuestEvent::IN_GROUP, &QuestItem::firstConditionType) > 0;
    if (isGroupNeeded) checkInGrop();

    checkPlayerLvl();
    if (isNeededByActiveQuest(QuestEvent::STARS)) checkPlayerStars(); // adds up the stars of all levels, so only if necessary
    checkPlayerSeeds();                                               // the player's gold
    checkStarsContract();                                             // wins and stars on certain levels
    checkPlayersBehind();                                             // friends whom the player has overtaken on the map
    checkPlayerAmulets();                                             // boosters that last for some days
}

void CompleteCheckers::checkPlayerLvl() {
    const int level = Main::player.level(); // the level that the player must win next, or the last level of the map
    const bool isWon = Userlevels::getLevelById(level).exists();
    const int lastWonLevel = isWon ? level : level - 1;
    quests().trackProgress(QuestEvent::LEVEL, lastWonLevel);
}

void CompleteCheckers::checkPlayerStars() {
    int total = 0;
    for (int level = 1; level <= std::min(Main::player.level(), lastLevelWithCountedStars); ++level) {
        if (!Userlevels::getLevelById(level).exists()) Log::e("CompleteChecker.checkPlayerStars level:", level);
        total += Userlevels::starsOfLevel(level);
    }
    quests().trackProgress(QuestEvent::STARS, total);
}

void CompleteCheckers::checkPlayerSeeds() {
    const int gold = Main::player.coins(); // "coins" and "seeds" are older names for gold
    quests().trackProgress(QuestEvent::SEEDS, gold);
}

// Updates the quests that ask the player to win certain levels, or to collect stars on them. Such a condition is called a "stars
// contract".
void CompleteCheckers::checkStarsContract() {
    // The loops run over copies of the lists, because new progress can end a quest, which changes the lists.
    for (const auto& quest : quests().active_quests()) {
        if (quest->state() != QuestItem::STATE_ACTIVE) continue;
        for (const auto& condition : QuestItem::Conditions(quest->complete_conditions)) {
            // If the player has made progress, report it. There is no value if the condition is about something else.
            const std::optional<int> newProgress = countWinsOrStars(*condition);
            if (newProgress && *newProgress > condition->progress()) quests().trackProgressOf(*quest, *condition, *newProgress);
        }
    }
}

// Some quests ask the player to overtake friends on the map. Reports the friends whom the player has overtaken since the last
// call.
void CompleteCheckers::checkPlayersBehind() {
    const int countedFriends = Main::player.friends_behind; // how many overtaken friends the quests have already counted
    if (countedFriends < 0) return;                         // the player has not opened a quest that counts overtaken friends yet

    // Count the friends who are on a lower level than the player.
    const int friendsBehind = int(std::ranges::count_if(FriendsManager::instance().appFriends(), [](const auto& user) {
        return user->level > 0 && user->level < Main::player.level();
    }));

    // Report only the new ones.
    const int newlyOvertaken = friendsBehind - countedFriends;
    if (newlyOvertaken <= 0) return;
    Main::player.friends_behind = friendsBehind; // must be updated first, because trackProgress() calls this function again
    quests().trackProgress(QuestEvent::BEAT_ON_MAP, newlyOvertaken);
}

void CompleteCheckers::onFriendOvertaken() {
    if (Main::player.friends_behind < 0)
        quests().trackProgress(QuestEvent::BEAT_ON_MAP, 1);
    else
        checkPlayersBehind(); // only counts friends who were not counted before
}

void CompleteCheckers::checkPlayerAmulets() {
    const auto ownedCount = std::ranges::count_if(ShopListItems::getInstance().getAvailableAmulets(), &UserBoosters::hasAmulet);
    if (ownedCount > 0) quests().trackProgress(QuestEvent::BUY_AMULET, int(ownedCount));
}

void CompleteCheckers::checkInGrop() {
    if (!PellSocApi::api) return;
    const auto onResponse = [] { quests().trackProgress(QuestEvent::IN_GROUP, 1); };
    PellSocApi::api->getUserGroups(Main::player.user_id, {&quests(), onResponse});
}

} // namespace hollyfen
