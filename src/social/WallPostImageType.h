#pragma once

#include <string>
#include <string_view>

namespace hollyfen {

// The kinds of posts on the player's wall, and the picture for each kind. Several kinds can have the same picture.
class WallPostImageType {
public:
    static const WallPostImageType OPEN_LOCATION_2, OPEN_LOCATION_3, OPEN_LOCATION_4, OPEN_LOCATION_5, OPEN_LOCATION_6,
        OPEN_LOCATION_7, OPEN_LOCATION_8, OPEN_LOCATION_9, OPEN_LOCATION_10, OPEN_LOCATION_11, OPEN_LOCATION_12, OPEN_LOCATION_13,
        OPEN_LOCATION_14, OPEN_LOCATION_15;
    static const WallPostImageType COMPLETE_LOCATION_1, COMPLETE_LOCATION_2, COMPLETE_LOCATION_3, COMPLETE_LOCATION_4,
        COMPLETE_LOCATION_5, COMPLETE_LOCATION_6, COMPLETE_LOCATION_7, COMPLETE_LOCATION_8, COMPLETE_LOCATION_9,
        COMPLETE_LOCATION_10, COMPLETE_LOCATION_11, COMPLETE_LOCATION_12, COMPLETE_LOCATION_13, COMPLETE_LOCATION_14,
        COMPLETE_LOCATION_15;
    static const WallPostImageType OPEN_BOOSTER_CAT, OPEN_BOOSTER_LOCUST, OPEN_BOOSTER_PLUS_5, OPEN_BOOSTER_PICK,
        OPEN_BOOSTER_PLUS_1;
    static const WallPostImageType OPEN_AMULET_OF_LIFE, OPEN_AMULET_OF_TIME, OPEN_AMULET_OF_DESTRUCTION, OPEN_AMULET_OF_MOVEMENT,
        OPEN_AMULET_OF_SAINT_PUMPKIN, OPEN_AMULET_OF_FROZEN_HEART;
    static const WallPostImageType LEVEL_COMPLETE_0, LEVEL_COMPLETE, LEVEL_COMPLETE_1, LEVEL_COMPLETE_2, LEVEL_COMPLETE_3,
        LEVEL_COMPLETE_BOSS;
    static const WallPostImageType FRIEND_PASSED, STEEPER_FRIEND, DAILY, QUEST_COMPLETED, SPECIAL_BONUS, FORTUNE_WHEEL,
        NY_ACTION_GIFT_1, NY_ACTION_GIFT_2, WINESWEEPER_WIN, WINESWEEPER_WIN_TOURNAMENT, GAME_UPDATE, LOSE_LEVEL, INVITE,
        ASK_LIFE;

    // Returns the constant with this name, for example "LEVEL_COMPLETE_2". Returns null if there is no such constant.
    static const WallPostImageType* byName(std::string_view member);
    static const WallPostImageType* ofLevelWithStars(int stars);
    static const WallPostImageType* ofCompletedLocation(int location);
    static const WallPostImageType* ofOpenedLocation(int location);

    WallPostImageType(const WallPostImageType&) = delete;

    const std::string typeName;    // for example "LEVEL_COMPLETE_2"
    const std::string fileName;    // file name of the picture, without extension
    std::string photoVkId() const; // id of the picture in the game's photo albums on VK

private:
    // `picture`: file name of the picture, without extension. If it is null, the file name is `identifier` in lower case.
    explicit WallPostImageType(const char* identifier, const char* picture = nullptr);
};

} // namespace hollyfen
