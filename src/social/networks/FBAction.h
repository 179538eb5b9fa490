#pragma once

namespace hollyfen {

// A kind of story that the game can publish about the player on Facebook, for example "completed a level".
struct FBAction {
    // Each story links to a web page about an object, such as a level. `RequiredDetails` tells which parameters this page needs:
    // - NeedsId: `id`
    // - NeedsFriend: `level` and `friend_name`
    // - Unpublished: there is no page, and the story is never sent
    enum RequiredDetails { NeedsNoDetails, NeedsId, NeedsFriend, Unpublished };

    const char* verb;
    const char* objectType;
    const char* name;
    RequiredDetails requiredDetails;

    static const FBAction ASK_A_LIFE, BEAT_A_FRIENDS_RECORD, OVERTAKE_A_FRIEND, BUY_A_SALE_ITEM, BUY_AN_AMULET, BUY_A_VIP_STATUS,
        COMPLETE_A_LOCATION, COMPLETE_A_LEVEL, COMPLETE_A_QUEST, DEFEAT_A_BOSS, UNLOCK_A_WHEEL_OF_FORTUNE, UNLOCK_AN_AMULET,
        UNLOCK_AN_OBJECT, UNLOCK_A_BOOSTER, USE_A_BOOSTER;
};

inline constexpr FBAction FBAction::ASK_A_LIFE{"ask", "life", "ask_a_life", NeedsNoDetails};
inline constexpr FBAction FBAction::BEAT_A_FRIENDS_RECORD{"beat", "friends_record", "beat_a_friends_record", NeedsFriend};
inline constexpr FBAction FBAction::OVERTAKE_A_FRIEND{"overtake", "friend", "overtake_a_friend", NeedsFriend};
inline constexpr FBAction FBAction::BUY_A_SALE_ITEM{"buy", "sale_item", "buy_a_sale_item", NeedsId};
inline constexpr FBAction FBAction::BUY_AN_AMULET{"buy", "amulet", "buy_an_amulet", NeedsId};
inline constexpr FBAction FBAction::BUY_A_VIP_STATUS{"buy", "vip_status", "buy_a_vip_status", NeedsId};
inline constexpr FBAction FBAction::COMPLETE_A_LOCATION{"complete", "location", "complete_a_location", NeedsId};
inline constexpr FBAction FBAction::COMPLETE_A_LEVEL{"complete", "level", "complete_a_level", NeedsId};
inline constexpr FBAction FBAction::COMPLETE_A_QUEST{"complete", "quest", "complete_a_quest", NeedsId};
inline constexpr FBAction FBAction::DEFEAT_A_BOSS{"defeat", "boss", "defeat_a_boss", NeedsId};
inline constexpr FBAction FBAction::UNLOCK_A_WHEEL_OF_FORTUNE{"unlock", "wheel_of_fortune", "unlock_a_wheel_of_fortune",
                                                              Unpublished};
inline constexpr FBAction FBAction::UNLOCK_AN_AMULET{"unlock", "amulet", "unlock_an_amulet", NeedsId};
inline constexpr FBAction FBAction::UNLOCK_AN_OBJECT{"unlock", "object", "unlock_an_object", NeedsId};
inline constexpr FBAction FBAction::UNLOCK_A_BOOSTER{"unlock", "booster", "unlock_a_booster", NeedsId};
inline constexpr FBAction FBAction::USE_A_BOOSTER{"use", "booster", "use_a_booster", Unpublished};

} // namespace hollyfen
