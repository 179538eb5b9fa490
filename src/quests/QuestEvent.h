#pragma once

namespace hollyfen {

// Keys of the events and values that quests count. The players' saves contain these keys, so do not correct their spelling.
struct QuestEvent {
    // Events that QuestItem dispatches. QUEST_START and CONDITION_CHANGE are not used at present.
    static constexpr const char* QUEST_START = "quest_start";
    static constexpr const char* CONDITION_CHANGE = "condition_change";
    static constexpr const char* QUEST_STATE_CHANGE = "quest_state_change";
    static constexpr const char* QUEST_DESTROY = "quest_destroy";

    // Values that describe the player's progress and status.
    static constexpr const char* LEVEL = "level";
    static constexpr const char* LEVEL_IS = "level_is";
    static constexpr const char* QUEST_COMPLETE = "quest_complete";
    static constexpr const char* IN_GROUP = "group";
    static constexpr const char* APP_FRIENDS = "app_friends";
    static constexpr const char* STARS = "stars";
    static constexpr const char* SEEDS = "seeds";
    static constexpr const char* MAX_STARS_CONTRACT = "max_stars_contract";
    static constexpr const char* MUSHROOMS_MAX_STARS = "mushrooms_max_stars";
    static constexpr const char* COLLECT_STARS = "collect_stars";

    // Quests count these events immediately, not only when a level ends.
    static constexpr const char* BUY_AMULET = "buy_amulet";
    static constexpr const char* SEND_LIFE = "send_life";
    static constexpr const char* RECEIVE_LIFE = "receive_life";
    static constexpr const char* BEAT_ON_MAP = "beat_on_map";
    static constexpr const char* MEGA_HARVEST = "mega_harvest";
    static constexpr const char* USE_BOOSTER = "use_booster";
    static constexpr const char* BUY_SEEDS = "buy_seeds";
    static constexpr const char* POST_LEVEL_COMPLETE = "post_level_complete";
    static constexpr const char* KILL_SAND_WORM = "kill_sand_worm";
    static constexpr const char* KILL_FROG = "kill_frog";
    static constexpr const char* KILL_SPIDER = "kill_spiderweb";

    // Quests count these events when the level ends, whether the player has won or lost.
    static constexpr const char* ON_FIELD_ITEM = "on_field_item";
    static constexpr const char* ON_FIELD_CHERRY = "on_field_cherry";
    static constexpr const char* FIVE_IN_LINE = "five_in_line";
    static constexpr const char* T_BOMB = "t_bomb";
    static constexpr const char* L_BOMB = "l_bomb";
    static constexpr const char* FLOWER = "flower";
    static constexpr const char* DESTROY_REEDS = "destroy_reeds";
    static constexpr const char* BUTTER_FLY = "butter_fly";
    static constexpr const char* COLLECT_BLOCKED_LEAVES = "collect_bloked_leaves";

    // Quests count these events only when the player has won the level.
    static constexpr const char* BEAT_ON_LVL = "beat_on_lvl";
    static constexpr const char* BOSS_ANY = "boss_any";
    static constexpr const char* BOSS_HARD = "boss_hard";
    static constexpr const char* BOSS_ON_LEVEL = "boss_on_levels";
    static constexpr const char* MUSHROOM_INFECTED = "mushroom_infected";
    static constexpr const char* WIN_WITH_SAND_WORM = "win_with_sand_worm";
    static constexpr const char* COLLECT_RED_FLOWER = "collect_red_flower";
    static constexpr const char* COLLECT_SUPER_BALL = "collect_super_ball";
    static constexpr const char* COLLECT_T_BOMB = "collect_t_bomb";
    static constexpr const char* COLLECT_L_BOMB = "collect_l_bomb";
    static constexpr const char* COLLECT_SPIDERWEB = "collect_spiderweb";
    static constexpr const char* COLLECT_CLOUD = "collect_cloud";
    static constexpr const char* COLLECT_MINI_BASKET = "collect_mini_basket";
    static constexpr const char* COLLECT_FLASK = "collect_flask";
    static constexpr const char* COLLECT_FLASK_RED = "collect_flask_red";
    static constexpr const char* COLLECT_FLASK_GREEN = "collect_flask_green";
    static constexpr const char* COLLECT_SHIVERS_RED = "collect_shivers_red";
    static constexpr const char* COLLECT_SHIVERS_GREEN = "collect_shivers_green";
    static constexpr const char* COLLECT_SHIVERS = "collect_shivers";
    static constexpr const char* COLLECT_SNAIL = "collect_snail";
    static constexpr const char* COLLECT_JELLY = "collect_jelly";
    static constexpr const char* COLLECT_PIZZA = "collect_pizza";
    static constexpr const char* COLLECT_GLASS = "collect_glass";

    // The game never reports these events. If a quest counts such an event, the player can only skip the quest.
    static constexpr const char* INVITE_UNLOCK = "invite_unlock";
    static constexpr const char* REMOVE_SPIDERWEB_FROM_FRIEND = "remove_spiderweb_from_friend";
    static constexpr const char* REQUEST_3_MOUTIONS_A_FRIEND = "request_3_moution_a_friend";
    static constexpr const char* TURN_THE_WHEEL = "turn_the_wheel";
    static constexpr const char* WIN_THE_WHEEL_BOOSTER = "win_the_wheel_booster";
    static constexpr const char* WIN_THE_WHEEL_BOOSTER_CAT = "win_the_wheel_booster_cat";
    static constexpr const char* WIN_THE_WHEEL_BOOSTER_PLUS_1 = "win_the_wheel_booster_plus_1";
    static constexpr const char* WIN_THE_WHEEL_BOOSTER_LOCUST = "win_the_wheel_booster_locust";
    static constexpr const char* WIN_THE_WHEEL_BOOSTER_HAND = "win_the_wheel_booster_hand";
    static constexpr const char* WIN_THE_WHEEL_BOOSTER_PICK = "win_the_wheel_booster_pick";
    static constexpr const char* BOAST_THE_WHEEL_AWARD = "boast_the_wheel_award";
    static constexpr const char* OPEN_BOX = "open_box";
    static constexpr const char* OPEN_QUESTION_BOX = "open_question_box";
    static constexpr const char* WIN_SNAIL_LEVEL = "win_snail_level";
    static constexpr const char* COLLECT_BUG = "collect_bug";
};

} // namespace hollyfen
