#include "base/sound/MSound.h"

#include "runtime/data/Random.h"

namespace hollyfen {

const std::unordered_map<std::string, std::string>& MSound::filesDictionary() {
    static const std::unordered_map<std::string, std::string> files = [] {
        std::unordered_map<std::string, std::string> all{
            {MUSIC_LOBBY, "map"},
            {MUSIC_GAMEPLAY, "theme_levels_1_1"},
            {MUSIC_GAMEPLAY_ALT, "theme_levels_1_2"},
            {MUSIC_MAGAHARVESTER, "theme_megaharvester_1_1"},
            {MUSIC_WIN, "win"},
            {MUSIC_LOSE, "lose"},
            {MUSIC_LOSE_TO_BOSS, "boss_lose"},
            {BOSS_WIN, "boss_win"},
            {THEME_MIMESWEEPER, "theme_minesweeper"},
            {MINER_LOOSE, "mw_lose"},
            {CLICK, "click"},
            {SWAP, "change"},
            {DIALOG_SHOW, "window_show"},
            {DIALOG_HIDE, "window_hide"},
            {EXTRA_BONUS, "get_bonus"},
            {GET_BOOST, "get_boost_v2"},
            {GOLD_SPENT, "gold_spent"},
            {GOLD_ARRIVES, "gold_arrives"},
            {WHEEL_TICK, "wheel_tick"},
            {WHEEL_PRIZE, "wheel_prize"},
            {GET_STAR, "star_get"},
            {GET_STAR_IN_DIALOG, "star_get_window"},
            {START_MEGAHARVEST, "start_megaharvester"},
            {ADD_COLLECTED_ITEM, "get_veg"},
            {BASKET_COMPLETE, "basket_done"},
            {SELECT_BOOSTER, "select_boost"},
            {BOOSTER_MOVES, "moves"},
            {BOOSTER_EXTRA, "bonus_boost"},
            {BOOSTER_PICK, "shovel"},
            {BOOSTER_LOCUST, "locust"},
            {BOOSTER_CAT, "chabby"},
            {RAIN_DROP, "bonus_boost_2"},
            {TRANSFORM_TO_SUPERBOMB, "get_super"},
            {TRANSFORM_TO_TL_BOMB, "get_hoc"},
            {USE_T_BOMB, "use_t_bomb"},
            {USE_L_BOMB, "use_l_bomb"},
            {USE_SUPER_WATERMELON_1, "use_watermelon_1"},
            {USE_SUPER_WATERMELON_2, "use_watermelon_2"},
            {USE_SUPER_MELON, "use_melon"},
            {USE_SUPER_PEPPER, "use_pepper"},
            {USE_SUPER_TOMATO, "use_tomato"},
            {USE_SUPER_PUMPKIN, "use_pumpkin"},
            {USE_SUPER_AUBERGINE, "use_aubergine"},
            {UPGRADE_WORM, "trans_crysalic"},
            {UPGRADE_BUTTERFLY, "trans_crysalis"},
            {UPGRADE_LEAVES, "trans_leaves"},
            {UPGRADE_MUSHROOM, "mushr_1"},
            {UPGRADE_MUSHROOM_V2, "mushr_1_v2"},
            {UPGRADE_MUSHROOM_V3, "mushr_1_v3"},
            {MUSHROOM_INFECTION, "mushr_2"},
            {UPGRADE_STONE, "trans_stone_01"},
            {DESTROY_STONE, "destroy_stone"},
            {UPDATE_CLOUD, "cloud_update"},
            {DESTROY_CLOUD, "cloud_destroy"},
            {DESTROY_GLASS, "glass_destroy"},
            {SWAMP_EXPANSION, "reed_1"},
            {SWAMP_REMOVE, "reed_2"},
            {WORM_CREEP, "worm_go"},
            {WORM_EAT, "worm_eat"},
            {WORM_DIE, "worm_destr"},
            {ZHELTOK_SHOT, "zheltok_shot"},
            {ZHELTOK_SHOT_IMPACT, "zheltok_shot_impact"},
            {ZHELTOK_HIT, "veg_hit_v2"},
            {FROG_DIE, "frog_die"},
            {SPIDER_DIE, "spider_die_2"},
            {FLASK_BROKE, "flask_broke"},
            {BOX_FALL, "box_fall_1"},
            {CAULDRON_ADD_ITEM, "collection_of_vegetables"},
            {CAULDRON_ELIXIR_BREWED, "elixir_brewed"},
            {CAULDRON_EXTINGUISHES_FIRE, "extinguishes_fire"},
            {CAULDRON_ELIXIR_POUR, "elixir_pour"},
            {CAULDRON_COLLECT, "boiler_flies"},
            {BUG_SPAWN, "bug_spawn"},
            {BUG_MOVE, "bug_move"},
            {BUG_FLY_ATTACK, "bug_fly_attack_2sec"},
            {BUG_HIT_COUNTER, "bug_hit_counter"},
            {MINER_BOMB, "mw_bomb"},
            {MINER_OPEN, "mw_open"},
            {MINER_STAR, "mw_star"},
            {MINER_WIN, "mw_win"},
        };
        // Sounds with several variants, which have numbers: "upline1" to "upline7".
        struct Variants {
            const char* id;
            const char* file;
            int variantCount;
        };
        constexpr Variants variants[] = {
            {"upline", "upline", 7},   {"veg_voice_joy_", "veg_voice_joy_0", 3}, {"veg_voice_surp_", "veg_voice_surp_0", 3},
            {"wrong_0", "wrong_0", 4}, {"soundBoxBroken_", "box_broken_", 3},    {"star_get_window", "star_get_window", 3},
        };
        for (const auto& [id, file, count] : variants)
            for (int i = 1; i <= count; ++i) all[id + std::to_string(i)] = file + std::to_string(i);
        return all;
    }();
    return files;
}

std::string MSound::getGamePlayTrackName() {
    return rt::visualRandom().integerBelow(2) == 0 ? MUSIC_GAMEPLAY : MUSIC_GAMEPLAY_ALT;
}

} // namespace hollyfen
