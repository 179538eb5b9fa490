#pragma once

#include "runtime/gpu/Texture.h"

namespace hollyfen {

// The ids of all pictures that particles can have.
class ParticleID {
public:
    enum {
        PIECE_OF_SOIL = 1,
        FISH_SCALE,
        MIST_WHITE,
        MIST_GOLDEN,
        MIST_GREEN,
        STARLIGHT_SHARP_WHITE,
        SPARK_GOLDEN,
        MIST_BROWN,
        STAR_BLUE,
        STAR_GREEN,
        STAR_ORANGE,
        STAR_RED,
        STAR_MAGENTA,
        STAR_YELLOW,
        SNOWFLAKE,
        SNOWBALL_SPARK,
        ICE_SHARD,
        PIECE_OF_SNOW,
        MIST_GRAY,
        STAR_PRECIOUS,
        WAND_LITTLE_STAR,
        DESTROY_BALL_STAR,
        DESTROY_T_BOMB_STAR,
        MIST_BLUE,
        SEED_BLUE,
        SWAMP_PARTICLE,
        SMOKE_RED,
        SMOKE_GREEN,
        SHARDS_GREEN_1,
        SHARDS_GREEN_2,
        SHARDS_RED_1,
        SHARDS_RED_2,
        DROP_RED,
        DROP_GREEN,
        TINSEL,
        SLIVER_BIG,
        SLIVER_SMALL,
        RAINBOW,
        BAD_CLOUD,
        DROP_GOO,
        COLLECT_HIT_SPARKLE,
        BUG_LEG,
        BUG_WINGLET,
        CLOUD_DROP
    };
    static constexpr int TYPES_TOTAL = CLOUD_DROP;

    static const char* textureName(int id);
    static rt::TexturePtr linkImage(int id); // returns null if the picture is missing
};

} // namespace hollyfen
