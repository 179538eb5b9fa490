#pragma once

#include <string>
#include <unordered_map>

namespace hollyfen {

// The ids of all sounds, and the names of the sound files.
class MSound {
public:
    // -- music, for SoundManager::playMusic

    static constexpr const char* MUSIC_LOBBY = "lobby";
    static constexpr const char* MUSIC_GAMEPLAY = "gameplay";
    static constexpr const char* MUSIC_GAMEPLAY_ALT = "gameplay_alt";
    static constexpr const char* MUSIC_MAGAHARVESTER = "gameplay_megaharvester";
    static constexpr const char* MUSIC_WIN = "win";
    static constexpr const char* MUSIC_LOSE = "lose";
    static constexpr const char* MUSIC_LOSE_TO_BOSS = "loseToBoss";
    static constexpr const char* BOSS_WIN = "boss_win";
    static constexpr const char* THEME_MIMESWEEPER = "themeMinesweeper";
    static constexpr const char* MINER_LOOSE = "minerLoose";

    // -- ambient sound, for SoundManager::playAmbientSound

    static constexpr const char* CAULDRON_BREWS = "sound_boilerBrews";

    // -- effects with several variants

    // Each constant is only the beginning of several ids. The caller appends the rest of the id.
    static constexpr const char* UPLINE = "upline";                              // "upline1" to "upline7"
    static constexpr const char* VEGETABLE_YAHOO = "veg_voice_joy";              // "veg_voice_joy_1" to "veg_voice_joy_3"
    static constexpr const char* VEGETABLE_YAHOO_COMBINATION = "veg_voice_surp"; // "veg_voice_surp_1" to "veg_voice_surp_3"
    static constexpr const char* FALSE_PASSAGE = "wrong_0";                      // "wrong_01" to "wrong_04"
    static constexpr const char* BOX_BROKEN = "soundBoxBroken_";                 // "soundBoxBroken_1" to "soundBoxBroken_3"
    static constexpr const char* GET_STAR_IN_MINESWEEPER = "star_get_window";    // "star_get_window1" to "star_get_window3"

    // -- user interface and rewards

    static constexpr const char* CLICK = "click";
    static constexpr const char* SWAP = "swap";
    static constexpr const char* DIALOG_SHOW = "dialog_show";
    static constexpr const char* DIALOG_HIDE = "dialog_hide";
    static constexpr const char* EXTRA_BONUS = "extraBonus";
    static constexpr const char* GET_BOOST = "get_boost";
    static constexpr const char* GET_STAR = "star_get";
    static constexpr const char* GET_STAR_IN_DIALOG = "star_get_window";
    static constexpr const char* START_MEGAHARVEST = "start_megaharvest";
    static constexpr const char* ADD_COLLECTED_ITEM = "get_veg";
    static constexpr const char* BASKET_COMPLETE = "basketComplete";
    static constexpr const char* GOLD_SPENT = "gold_spent";
    static constexpr const char* GOLD_ARRIVES = "gold_arrives";
    static constexpr const char* WHEEL_TICK = "wheel_tick";
    static constexpr const char* WHEEL_PRIZE = "wheel_prize";

    // -- boosters

    static constexpr const char* SELECT_BOOSTER = "selectBooster";
    static constexpr const char* BOOSTER_MOVES = "boosterMoves";
    static constexpr const char* BOOSTER_EXTRA = "boosterExtra";
    static constexpr const char* BOOSTER_PICK = "boosterPick";
    static constexpr const char* BOOSTER_LOCUST = "boosterLocust";
    static constexpr const char* BOOSTER_CAT = "boosterCat";
    static constexpr const char* RAIN_DROP = "rainDrop";

    // -- special pieces

    static constexpr const char* TRANSFORM_TO_SUPERBOMB = "transformToSuperBomb";
    static constexpr const char* TRANSFORM_TO_TL_BOMB = "transformToTLBomb";
    static constexpr const char* USE_T_BOMB = "use_T_bomb";
    static constexpr const char* USE_L_BOMB = "use_L_bomb";
    static constexpr const char* USE_SUPER_WATERMELON_1 = "useSuperWatermelon_1";
    static constexpr const char* USE_SUPER_WATERMELON_2 = "useSuperWatermelon_2";
    static constexpr const char* USE_SUPER_MELON = "useSuperMelon";
    static constexpr const char* USE_SUPER_PEPPER = "useSuperPepper";
    static constexpr const char* USE_SUPER_TOMATO = "useSuperTomato";
    static constexpr const char* USE_SUPER_PUMPKIN = "useSuperPumpkin";
    static constexpr const char* USE_SUPER_AUBERGINE = "useSuperAubergine";

    // -- changes of pieces and cells

    static constexpr const char* UPGRADE_WORM = "upgradeWorm";
    static constexpr const char* UPGRADE_BUTTERFLY = "upgradeButterfly";
    static constexpr const char* UPGRADE_LEAVES = "upgradeLeaves";
    static constexpr const char* UPGRADE_MUSHROOM = "upgradeMushroom";
    static constexpr const char* UPGRADE_MUSHROOM_V2 = "upgradeMushroomV2";
    static constexpr const char* UPGRADE_MUSHROOM_V3 = "upgradeMushroomV3";
    static constexpr const char* MUSHROOM_INFECTION = "mushroomInfection";
    static constexpr const char* UPGRADE_STONE = "sound_trans_stone";
    static constexpr const char* DESTROY_STONE = "sound_destroy_stone";
    static constexpr const char* UPDATE_CLOUD = "sound_cloud_update";
    static constexpr const char* DESTROY_CLOUD = "sound_cloud_destroy";
    static constexpr const char* DESTROY_GLASS = "sound_glass_destroy";
    static constexpr const char* SWAMP_EXPANSION = "swampExpansion";
    static constexpr const char* SWAMP_REMOVE = "swampRemove";

    // -- creatures, the boss and collected items

    static constexpr const char* WORM_CREEP = "wormCreep";
    static constexpr const char* WORM_EAT = "wormEat";
    static constexpr const char* WORM_DIE = "wormDie";
    static constexpr const char* ZHELTOK_SHOT = "zheltokShot";
    static constexpr const char* ZHELTOK_SHOT_IMPACT = "zheltokShotImpact";
    static constexpr const char* ZHELTOK_HIT = "veg_hit_v2";
    static constexpr const char* FROG_DIE = "soundFrogDie";
    static constexpr const char* SPIDER_DIE = "soundSpiderDie";
    static constexpr const char* FLASK_BROKE = "soundFlaskBroke";
    static constexpr const char* BOX_FALL = "soundBoxFall";
    static constexpr const char* CAULDRON_ADD_ITEM = "sound_collectionOfVegetables";
    static constexpr const char* CAULDRON_ELIXIR_BREWED = "sound_elixirBrewed";
    static constexpr const char* CAULDRON_EXTINGUISHES_FIRE = "sound_extinguishesFire";
    static constexpr const char* CAULDRON_ELIXIR_POUR = "sound_elixirPour";
    static constexpr const char* CAULDRON_COLLECT = "sound_boilerFlies";
    static constexpr const char* BUG_SPAWN = "sound_bugSpawn";
    static constexpr const char* BUG_MOVE = "sound_bugMove";
    static constexpr const char* BUG_FLY_ATTACK = "sound_bugFlyAttack";
    static constexpr const char* BUG_HIT_COUNTER = "sound_bugHitCounter";

    // -- the mini-game

    static constexpr const char* MINER_BOMB = "minerBomb";
    static constexpr const char* MINER_OPEN = "minerOpen";
    static constexpr const char* MINER_STAR = "minerStar";
    static constexpr const char* MINER_WIN = "minerWin";

    // The game plays these two sounds, but they have no sound file. They are silent on purpose.
    static constexpr const char* INGREDIENT = "ingredient";
    static constexpr const char* ZOOM_IN = "zoom_in";

    // Maps the ids of music and effects to file names without the extension. The id of an ambient sound is already its file name.
    static const std::unordered_map<std::string, std::string>& filesDictionary();
    static std::string getGamePlayTrackName(); // returns a random one of the two music tracks for levels
};

} // namespace hollyfen
