#pragma once

#include "runtime/gpu/Filter.h"

#include <optional>
#include <span>
#include <string_view>

namespace hollyfen {

// Describes an effect: particles with the same picture and random start values.
struct ParticlesPreset {
    std::string_view key;
    int particlesType;                  // a value of ParticleID
    std::optional<rt::Blend> blendMode; // empty: additive or normal blending, chosen at random
    int particlesCount;
    // All particles of an effect have the same lifetime: a random time between half of this value and this value.
    double lifeTimeMaxSeconds;
    double speedAbsMin, speedAbsMax;     // distance per second, in the coordinates of the container
    double speedAngleMin, speedAngleMax; // direction in degrees; 90 is down
    double endSpeedCoef;                 // end speed divided by start speed
    double startSizeCoefMin, startSizeCoefMax;
    double endSizeMultiplier;                            // end size divided by start size
    double rotationAngleSpeedMin, rotationAngleSpeedMax; // radians per second
    double startRadius;                                  // radius of the circle in which the particles appear
    double startAlphaCoef, endAlphaCoef;
    double gravitationalConstant; // 0: the particles do not fall
    // True: the particles reach their end size in the middle of their lifetime, and then return to their start size.
    bool isSizeCycled = false;
    bool randomAngle = true; // true: each particle is rotated by a random angle

    static constexpr double lifeTimeMinPart = 0.5;
    static constexpr bool NEW_YEAR = false; // true: some effects show snowflakes instead of fish scales

    static std::span<const ParticlesPreset> all();
    static const ParticlesPreset* find(std::string_view key); // returns null if there is no such preset

    static constexpr const char* BOOSTER_CURSOR_DUST = "BoosterCursorDust";
    static constexpr const char* BOOSTER_CURSOR_FISH = "BoosterCursorFish";
    static constexpr const char* SEEDS_SALE_DUST = "SeedsSaleDust";
    static constexpr const char* BLUE_MISTY_TRAIN = "BlueMistyTrain";
    static constexpr const char* BLUE_SEEDS_BOOM = "BlueSeedsBoom";
    static constexpr const char* GET_PROGRESS_STAR_IN_RESULT = "GetProgressStarInResult";
    static constexpr const char* PROGRESS_STAR_RESULT_MIST = "ProgressStarResultMist";
    static constexpr const char* SAND_WORM_CREEPING_SOIL = "SandWormCreepingSoil";
    static constexpr const char* SAND_WORM_CREEPING_DUST = "SandWormCreepingDust";
    static constexpr const char* WEB_DUST = "WebDust";
    static constexpr const char* STARFALL_BLUE = "StarfallBlue";
    static constexpr const char* STARFALL_GREEN = "StarfallGreen";
    static constexpr const char* STARFALL_ORANGE = "StarfallOrange";
    static constexpr const char* STARFALL_RED = "StarfallRed";
    static constexpr const char* STARFALL_MAGENTA = "StarfallMagenta";
    static constexpr const char* STARFALL_YELLOW = "StarfallYellow";
    static constexpr const char* SNOWBALL_TAIL = "SnowballTail";
    static constexpr const char* SNOWBALL_SPARKS = "SnowballSparks";
    static constexpr const char* DESTRUCTION_ICE = "destructionIce";
    static constexpr const char* DESTRUCTION_SNOWBALL = "destructionSnowball";
    static constexpr const char* PRECIOUS_STARS_SPLASH = "preciousStarsSplash";
    static constexpr const char* WAND_STARS = "wandStars";
    static constexpr const char* PRAISE_WORD_STARS = "praizeWordStars";
    static constexpr const char* DESTROY_BALL = "setParamsDestroyBall";
    static constexpr const char* DESTROY_T_BOMB = "setParamsDestroyTBomb";
    static constexpr const char* SWAMP_MIST = "swampMist";
    static constexpr const char* SWAMP_PARTICLES = "swampParticles";
    static constexpr const char* FLASH_RED = "smokeRed";
    static constexpr const char* FLASH_GREEN = "smokeGreem";
    static constexpr const char* SHARDS_GREEN_1 = "shardsGreen_1";
    static constexpr const char* SHARDS_GREEN_2 = "shardsGreen_2";
    static constexpr const char* SHARDS_RED_1 = "shardsRed_1";
    static constexpr const char* SHARDS_RED_2 = "shardsRed_2";
    static constexpr const char* NUCLEAR_EXPLOSION_GREEN = "nuclearExplosionGreen";
    static constexpr const char* NUCLEAR_EXPLOSION_RED = "nuclearExplosionRed";
    static constexpr const char* RED_SPRAY = "redSpray";
    static constexpr const char* GREEN_SPRAY = "greenSpray";
    static constexpr const char* TINSEL_RIGHT = "tinsel_r";
    static constexpr const char* TINSEL_LEFT = "tinsel_l";
    static constexpr const char* WOOD_SLIVER_BIG = "woodSliverBig";
    static constexpr const char* WOOD_SLIVER_SMALL = "woodSliverSmall";
    static constexpr const char* VINE_WOOD_SLIVER = "vineWoodSliver";
    static constexpr const char* RAINBOW = "rainbow";
    static constexpr const char* RAINBOW_SPLASH = "rainbow_splash";
    static constexpr const char* BAD_CLOUD = "bad_cloud";
    static constexpr const char* BAD_CLOUD_SPLASH = "bad_cloud_splash";
    static constexpr const char* GOO_SPLASH = "goo_splash";
    static constexpr const char* COLLECT_HIT_SPARKLES = "\u0441ollectHitSparkles"; // the first letter is a Cyrillic letter
    static constexpr const char* PIZZA_STEAM = "pizzaSteam";
    static constexpr const char* BUG_DESTROY_LEG = "bugDestroyLeg";
    static constexpr const char* BUG_DESTROY_WINGLET = "bugDestroyWinglet";
    static constexpr const char* CLOUD_DROP_WATER = "cloudDropWater";
};

} // namespace hollyfen
