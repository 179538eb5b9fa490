#include "social/WallPostImageType.h"

#include "runtime/data/Utf8.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <map>

namespace hollyfen {
namespace {

using Kind = WallPostImageType;

std::map<std::string, const Kind*, std::less<>>& typesByName() {
    static std::map<std::string, const Kind*, std::less<>> byMember;
    return byMember;
}

const Kind* typeWithNumber(const std::string& prefix, int number, const Kind& otherwise) {
    const Kind* const found = Kind::byName(prefix + std::to_string(number));
    return found ? found : &otherwise;
}

} // namespace

const Kind Kind::OPEN_LOCATION_2{"OPEN_LOCATION_2"};
const Kind Kind::OPEN_LOCATION_3{"OPEN_LOCATION_3"};
const Kind Kind::OPEN_LOCATION_4{"OPEN_LOCATION_4"};
const Kind Kind::OPEN_LOCATION_5{"OPEN_LOCATION_5"};
const Kind Kind::OPEN_LOCATION_6{"OPEN_LOCATION_6"};
const Kind Kind::OPEN_LOCATION_7{"OPEN_LOCATION_7"};
const Kind Kind::OPEN_LOCATION_8{"OPEN_LOCATION_8"};
const Kind Kind::OPEN_LOCATION_9{"OPEN_LOCATION_9"};
const Kind Kind::OPEN_LOCATION_10{"OPEN_LOCATION_10"};
const Kind Kind::OPEN_LOCATION_11{"OPEN_LOCATION_11"};
const Kind Kind::OPEN_LOCATION_12{"OPEN_LOCATION_12"};
const Kind Kind::OPEN_LOCATION_13{"OPEN_LOCATION_13"};
const Kind Kind::OPEN_LOCATION_14{"OPEN_LOCATION_14"};
const Kind Kind::OPEN_LOCATION_15{"OPEN_LOCATION_15"};
const Kind Kind::COMPLETE_LOCATION_1{"COMPLETE_LOCATION_1"};
const Kind Kind::COMPLETE_LOCATION_2{"COMPLETE_LOCATION_2"};
const Kind Kind::COMPLETE_LOCATION_3{"COMPLETE_LOCATION_3"};
const Kind Kind::COMPLETE_LOCATION_4{"COMPLETE_LOCATION_4"};
const Kind Kind::COMPLETE_LOCATION_5{"COMPLETE_LOCATION_5"};
const Kind Kind::COMPLETE_LOCATION_6{"COMPLETE_LOCATION_6"};
const Kind Kind::COMPLETE_LOCATION_7{"COMPLETE_LOCATION_7"};
const Kind Kind::COMPLETE_LOCATION_8{"COMPLETE_LOCATION_8"};
const Kind Kind::COMPLETE_LOCATION_9{"COMPLETE_LOCATION_9"};
const Kind Kind::COMPLETE_LOCATION_10{"COMPLETE_LOCATION_10"};
const Kind Kind::COMPLETE_LOCATION_11{"COMPLETE_LOCATION_11"};
const Kind Kind::COMPLETE_LOCATION_12{"COMPLETE_LOCATION_12"};
const Kind Kind::COMPLETE_LOCATION_13{"COMPLETE_LOCATION_13"};
const Kind Kind::COMPLETE_LOCATION_14{"COMPLETE_LOCATION_14"};
const Kind Kind::COMPLETE_LOCATION_15{"COMPLETE_LOCATION_15"};
const Kind Kind::OPEN_BOOSTER_CAT{"OPEN_BOOSTER_CAT"};
const Kind Kind::OPEN_BOOSTER_LOCUST{"OPEN_BOOSTER_LOCUST"};
const Kind Kind::OPEN_BOOSTER_PLUS_5{"OPEN_BOOSTER_PLUS_5", "open_booster_plus5"};
const Kind Kind::OPEN_BOOSTER_PICK{"OPEN_BOOSTER_PICK"};
const Kind Kind::OPEN_BOOSTER_PLUS_1{"OPEN_BOOSTER_PLUS_1", "open_booster_plus1"};
const Kind Kind::OPEN_AMULET_OF_LIFE{"OPEN_AMULET_OF_LIFE"};
const Kind Kind::OPEN_AMULET_OF_TIME{"OPEN_AMULET_OF_TIME"};
const Kind Kind::OPEN_AMULET_OF_DESTRUCTION{"OPEN_AMULET_OF_DESTRUCTION"};
const Kind Kind::OPEN_AMULET_OF_MOVEMENT{"OPEN_AMULET_OF_MOVEMENT"};
const Kind Kind::OPEN_AMULET_OF_SAINT_PUMPKIN{"OPEN_AMULET_OF_SAINT_PUMPKIN", "open_amulet_of_movement"};
const Kind Kind::OPEN_AMULET_OF_FROZEN_HEART{"OPEN_AMULET_OF_FROZEN_HEART"};
const Kind Kind::LEVEL_COMPLETE_0{"LEVEL_COMPLETE_0", "level_complete"};
const Kind Kind::LEVEL_COMPLETE{"LEVEL_COMPLETE"};
const Kind Kind::LEVEL_COMPLETE_1{"LEVEL_COMPLETE_1"};
const Kind Kind::LEVEL_COMPLETE_2{"LEVEL_COMPLETE_2"};
const Kind Kind::LEVEL_COMPLETE_3{"LEVEL_COMPLETE_3"};
const Kind Kind::LEVEL_COMPLETE_BOSS{"LEVEL_COMPLETE_BOSS", "lose_level_boss"};
const Kind Kind::FRIEND_PASSED{"FRIEND_PASSED", "beat_friend_score"};
const Kind Kind::STEEPER_FRIEND{"STEEPER_FRIEND", "overtake_friend"};
const Kind Kind::DAILY{"DAILY"};
const Kind Kind::QUEST_COMPLETED{"QUEST_COMPLETED"};
const Kind Kind::SPECIAL_BONUS{"SPECIAL_BONUS"};
const Kind Kind::FORTUNE_WHEEL{"FORTUNE_WHEEL"};
const Kind Kind::NY_ACTION_GIFT_1{"NY_ACTION_GIFT_1"};
const Kind Kind::NY_ACTION_GIFT_2{"NY_ACTION_GIFT_2"};
const Kind Kind::WINESWEEPER_WIN{"WINESWEEPER_WIN"};
const Kind Kind::WINESWEEPER_WIN_TOURNAMENT{"WINESWEEPER_WIN_TOURNAMENT"};
const Kind Kind::GAME_UPDATE{"GAME_UPDATE"};
const Kind Kind::LOSE_LEVEL{"LOSE_LEVEL"};
const Kind Kind::INVITE{"INVITE", "600/tell_about_game"};
const Kind Kind::ASK_LIFE{"ASK_LIFE", "600/asked_life"};

WallPostImageType::WallPostImageType(const char* identifier, const char* picture)
    : typeName(identifier), fileName(picture ? picture : rt::utf8::lower(identifier)) {
    typesByName()[typeName] = this;
}

const Kind* WallPostImageType::byName(std::string_view member) {
    const auto found = typesByName().find(member);
    return found == typesByName().end() ? nullptr : found->second;
}

const Kind* WallPostImageType::ofLevelWithStars(int stars) { return typeWithNumber("LEVEL_COMPLETE_", stars, LEVEL_COMPLETE_0); }
const Kind* WallPostImageType::ofOpenedLocation(int location) {
    return typeWithNumber("OPEN_LOCATION_", location, OPEN_LOCATION_2);
}
const Kind* WallPostImageType::ofCompletedLocation(int location) {
    return typeWithNumber("COMPLETE_LOCATION_", location, COMPLETE_LOCATION_1);
}

std::string WallPostImageType::photoVkId() const {
    return PellSocApi::settingsOf(PellSocApi::VKMOBILE)["photos"][typeName].text();
}

} // namespace hollyfen
