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

int wonMushroomLevelCount() {
    int count = 0;
    for (int level = 1; level <= Main::player.level(); ++level) {
        const std::vector<int>& mushrooms = Userlevels::mushrooms_level;
        count += Userlevels::starsOfLevel(level) > 0 && std::size_t(level) < mushrooms.size() && mushrooms[std::size_t(level)];
    }
    return count;
}

// Returns the current progress of a condition that depends on the player's stars on certain levels. For all other conditions,
// returns std::nullopt.
std::optional<int> starProgressOf(const QuestConditionItem& condition) {
    if (condition.type == QuestEvent::MUSHROOMS_MAX_STARS) return wonMushroomLevelCount();
    const bool everyStar = condition.type == QuestEvent::COLLECT_STARS;
    if (!everyStar && condition.type != QuestEvent::MAX_STARS_CONTRACT) return {};
    int value = 0;
    for (const std::string& level : condition.levels_required) {
        const int stars = Userlevels::starsOfLevel(rt::Value(level).integer());
        value += everyStar ? stars : std::min(stars, 1);
    }
    return value;
}

} // namespace

void CompleteCheckers::checkAll() {
    if (std::ranges::count(quests().active_quests(), QuestEvent::IN_GROUP, &QuestItem::firstConditionType) > 0) checkInGrop();
    checkPlayerLvl();
    if (isNeededByActiveQuest(QuestEvent::STARS)) checkPlayerStars();
    checkPlayerSeeds();
    checkStarsContract();
    checkPlayersBehind();
    checkPlayerAmulets();
}

void CompleteCheckers::checkPlayerLvl() {
    const int level = Main::player.level();
    quests().trackProgress(QuestEvent::LEVEL, Userlevels::getLevelById(level).exists() ? level : level - 1);
}

void CompleteCheckers::checkPlayerStars() {
    int total = 0;
    for (int level = 1; level <= std::min(Main::player.level(), lastLevelWithCountedStars); ++level) {
        if (!Userlevels::getLevelById(level).exists()) Log::e("CompleteChecker.checkPlayerStars level:", level);
        total += Userlevels::starsOfLevel(level);
    }
    quests().trackProgress(QuestEvent::STARS, total);
}

void CompleteCheckers::checkPlayerSeeds() { quests().trackProgress(QuestEvent::SEEDS, Main::player.coins()); }

void CompleteCheckers::checkStarsContract() {
    for (const auto& quest : quests().active_quests()) {
        if (quest->state() != QuestItem::STATE_ACTIVE) continue;
        for (const auto& condition : QuestItem::Conditions(quest->complete_conditions))
            if (const auto value = starProgressOf(*condition); value && *value > condition->progress())
                quests().trackProgressOf(*quest, *condition, *value);
    }
}

void CompleteCheckers::checkPlayersBehind() {
    int& counted = Main::player.friends_behind;
    if (counted < 0) return;
    const int behind = int(std::ranges::count_if(FriendsManager::instance().appFriends(), [](const auto& user) {
        return user->level > 0 && user->level < Main::player.level();
    }));
    // std::exchange() updates `counted` before trackProgress() is called. This is necessary because trackProgress() calls this
    // function again.
    if (behind > counted) quests().trackProgress(QuestEvent::BEAT_ON_MAP, behind - std::exchange(counted, behind));
}

void CompleteCheckers::onFriendOvertaken() {
    if (Main::player.friends_behind < 0)
        quests().trackProgress(QuestEvent::BEAT_ON_MAP, 1);
    else
        checkPlayersBehind(); // only counts friends who were not counted before
}

void CompleteCheckers::checkPlayerAmulets() {
    const auto owned = std::ranges::count_if(ShopListItems::getInstance().getAvailableAmulets(), &UserBoosters::hasAmulet);
    if (owned > 0) quests().trackProgress(QuestEvent::BUY_AMULET, int(owned));
}

void CompleteCheckers::checkInGrop() {
    if (!PellSocApi::api) return;
    PellSocApi::api->getUserGroups(Main::player.user_id, {&quests(), [] { quests().trackProgress(QuestEvent::IN_GROUP, 1); }});
}

} // namespace hollyfen
