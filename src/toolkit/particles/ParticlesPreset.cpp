#include "toolkit/particles/ParticlesPreset.h"

#include "toolkit/particles/ParticleID.h"
#include "toolkit/particles/SafeBlendMode.h"

#include <algorithm>
#include <iterator>

namespace hollyfen {
namespace {

using P = ParticlesPreset;
constexpr auto normal = rt::Blend::Normal, glow = SafeBlendMode::ADD, multiply = rt::Blend::Multiply;
constexpr std::nullopt_t randomBlend = std::nullopt;
constexpr int fishScale = P::NEW_YEAR ? ParticleID::SNOWFLAKE : ParticleID::FISH_SCALE;

// clang-format off
// The columns are the members of ParticlesPreset, in the same order. The end speed and the end size are multiples of the start
// value.
constexpr ParticlesPreset presets[] = {
    //                               picture                            blend  count life  speed     direction   end  size        end  spin  radius   alpha   fall
    //                                                                                     min  max   min   max speed  min  max  size min max      start  end
    {P::BOOSTER_CURSOR_DUST,         ParticleID::STARLIGHT_SHARP_WHITE, normal,    1,   2,  50, 150,    0,  360,   1,  0.2, 0.5,  0.1,  1,  5,    0,   1,   1,  0},
    {P::BOOSTER_CURSOR_FISH,         fishScale,                         normal,    1,   2,  50, 150,    0,  360,   1,  0.5,   1,  0.1,  1,  5,    0,   1,   1,  0},
    {P::BLUE_MISTY_TRAIN,            ParticleID::MIST_BLUE,             normal,    1, 0.8,   0,  50,    0,  360, 0.5,  0.2, 0.5,    3, -1,  1,   20,   1,   0,  0},
    {P::BLUE_SEEDS_BOOM,             ParticleID::SEED_BLUE,             normal,   16, 0.6, 300, 500,    0,  360, 0.1,  0.5,   1,  0.1, -1,  1,   20,   1, 0.5,  0},
    {P::GET_PROGRESS_STAR_IN_RESULT, ParticleID::SPARK_GOLDEN,          glow,     20, 2.2, 100, 150,  180,  360,   1,    1,   2,  0.3,  1,  5,   50,   1, 0.1,  5},
    {P::PROGRESS_STAR_RESULT_MIST,   ParticleID::MIST_GOLDEN,           glow,      8, 2.5, 100, 150,  180,  270, 0.2,  0.5, 1.5,    2,  0,  1,   30, 0.8,   0,  0},
    {P::SAND_WORM_CREEPING_SOIL,     ParticleID::PIECE_OF_SOIL,         normal,    4, 0.5,  20,  50,    0,  360,   1,  0.2, 0.4,  0.3, -2,  2,   40, 0.8, 0.5,  0},
    {P::SAND_WORM_CREEPING_DUST,     ParticleID::MIST_BROWN,            normal,    3, 1.5,   0,   0,    0,  360,   1,  0.5,   1,    2, -1,  1,   20, 0.8, 0.1,  0},
    {P::WEB_DUST,                    ParticleID::MIST_GRAY,             normal,    1, 1.5,   5,  25,    0,   20,   1,  0.4,   1,  0.2,  1,  5,   20, 0.8,   0,  0},
    {P::SEEDS_SALE_DUST,             ParticleID::STARLIGHT_SHARP_WHITE, normal,    1, 1.5,   5,  15,    0,   90,   1,  0.4,   1,  0.2,  1,  5,   10, 0.8,   0,  0},
    {P::STARFALL_BLUE,               ParticleID::STAR_BLUE,             randomBlend,    1,   3,  20,  30,   90,   90,   2,  0.2, 0.5,  0.1,  0,  0,   10, 0.5,   1,  0},
    {P::STARFALL_GREEN,              ParticleID::STAR_GREEN,            randomBlend,    1,   3,  20,  30,   90,   90,   2,  0.2, 0.5,  0.1,  0,  0,   10, 0.5,   1,  0},
    {P::STARFALL_ORANGE,             ParticleID::STAR_ORANGE,           randomBlend,    1,   3,  20,  30,   90,   90,   2,  0.2, 0.5,  0.1,  0,  0,   10, 0.5,   1,  0},
    {P::STARFALL_RED,                ParticleID::STAR_RED,              randomBlend,    1,   3,  20,  30,   90,   90,   2,  0.2, 0.5,  0.1,  0,  0,   10, 0.5,   1,  0},
    {P::STARFALL_MAGENTA,            ParticleID::STAR_MAGENTA,          randomBlend,    1,   3,  20,  30,   90,   90,   2,  0.2, 0.5,  0.1,  0,  0,   10, 0.5,   1,  0},
    {P::STARFALL_YELLOW,             ParticleID::STAR_YELLOW,           randomBlend,    1,   3,  20,  30,   90,   90,   2,  0.2, 0.5,  0.1,  0,  0,   10, 0.5,   1,  0},
    {P::SNOWBALL_SPARKS,             ParticleID::SNOWBALL_SPARK,        normal,   15,   1, 100, 200,    0,  360,   1,  0.1, 0.5,    1,  1,  5,   35,   1, 0.5, 30},
    {P::SNOWBALL_TAIL,               ParticleID::MIST_GOLDEN,           glow,      1,   2,   0,  50,  180,  270, 0.5,  0.2,   1,    2,  0,  1,    0,   1,   0,  0},
    {P::DESTRUCTION_ICE,             ParticleID::ICE_SHARD,             normal,   10, 0.7,  50, 100,    0,  360,   1,  0.3, 0.7,    1,  1,  5,   30,   1,   0, 30},
    {P::DESTRUCTION_SNOWBALL,        ParticleID::PIECE_OF_SNOW,         normal,   10, 0.7,  50, 100,    0,  360,   1,  0.3, 0.7,    1,  1,  5,   30,   1,   0, 30},
    {P::PRECIOUS_STARS_SPLASH,       ParticleID::STAR_PRECIOUS,         glow,     16,   1, 100, 200,    0,  360,   1,  0.5,   1,  0.5, -1,  1,   50,   1,   0, 30},
    {P::WAND_STARS,                  ParticleID::WAND_LITTLE_STAR,      glow,     16, 1.5, 100, 200,    0,  360,   1,  0.5,   1,  2.5, -1,  1,   15,   1,   0, 30},
    {P::PRAISE_WORD_STARS,           ParticleID::STAR_PRECIOUS,         glow,      6,   1,  50, 100,    0,  360,   1,    1,   2, 0.01, -5,  5,   50,   1,   1, 30},
    {P::DESTROY_BALL,                ParticleID::DESTROY_BALL_STAR,     glow,     15,   1,  20,  30,    0,  360,   4,  0.5,   1,  0.5, -1,  1,   35, 0.5,   0, 30},
    {P::DESTROY_T_BOMB,              ParticleID::DESTROY_T_BOMB_STAR,   normal,   32, 0.9, 220, 220,    0,  360, 0.9,  0.3, 0.3,    4, -1,  1,   10, 0.2,   1,  0, true},
    {P::SWAMP_MIST,                  ParticleID::MIST_GREEN,            normal,    1,   2,   0,   0,    0,  360,   1,  0.5,   1,    3, -1,  1,    0,   1,   0,  0},
    {P::SWAMP_PARTICLES,             ParticleID::SWAMP_PARTICLE,        normal,    1, 1.5,  25,  30,  180,  360,   0,  0.2, 0.3,    2,  0,  0,    0,   1,   0,  0, false, false},
    {P::FLASH_RED,                   ParticleID::SMOKE_RED,             glow,      1, 0.2,  10,  15,    0,  360,   1,    2,   2,    3, -1,  1,    0,   1,   0,  0},
    {P::FLASH_GREEN,                 ParticleID::SMOKE_GREEN,           glow,      1, 0.2,  10,  15,    0,  360,   1,    2,   2,    3, -1,  1,    0,   1,   0,  0},
    {P::SHARDS_GREEN_1,              ParticleID::SHARDS_GREEN_1,        multiply,  5, 0.8, 100, 200,    0,  360,   2,  0.5,   2,  0.1, -3,  3,   35, 0.8, 0.8, 24},
    {P::SHARDS_RED_1,                ParticleID::SHARDS_RED_1,          multiply,  5, 0.8, 100, 200,    0,  360,   2,  0.5,   2,  0.1, -3,  3,   35, 0.8, 0.8, 24},
    {P::SHARDS_GREEN_2,              ParticleID::SHARDS_GREEN_2,        normal,    5, 0.8, 100, 200,    0,  360,   2,  0.5,   2,  0.1, -3,  3,   35, 0.8, 0.8, 24},
    {P::SHARDS_RED_2,                ParticleID::SHARDS_RED_2,          normal,    5, 0.8, 100, 200,    0,  360,   2,  0.5,   2,  0.1, -3,  3,   35, 0.8, 0.8, 24},
    {P::NUCLEAR_EXPLOSION_GREEN,     ParticleID::SMOKE_GREEN,           normal,    4, 0.8, 250, 300,  -90,  -90, 0.1,  0.8,   1,    2,  1,  5,   30, 0.8,   0,  0},
    {P::NUCLEAR_EXPLOSION_RED,       ParticleID::SMOKE_RED,             normal,    4, 0.8, 250, 300,  -90,  -90, 0.1,  0.8,   1,    2,  1,  5,   30, 0.8,   0,  0},
    {P::RED_SPRAY,                   ParticleID::DROP_RED,              normal,    1, 0.5,   0,  50,    0,  360, 0.5,  0.2,   1, 0.05, -1,  1,    0, 0.8,   1, 30},
    {P::GREEN_SPRAY,                 ParticleID::DROP_GREEN,            normal,    1, 0.5,   0,  50,    0,  360, 0.5,  0.2,   1, 0.05, -1,  1,    0, 0.8,   1, 30},
    {P::TINSEL_RIGHT,                ParticleID::TINSEL,                normal,   10,   3, 500, 700,  -35,  -60, 0.5,    1, 1.5,  0.3, -1,  1,   40,   1,   1, 15},
    {P::TINSEL_LEFT,                 ParticleID::TINSEL,                normal,   10,   3, 500, 700, -125, -150, 0.5,    1, 1.5,  0.3, -1,  1,   40,   1,   1, 15},
    {P::WOOD_SLIVER_BIG,             ParticleID::SLIVER_BIG,            normal,    7, 0.7, 100, 200,    0,  360,   1,  0.5,   1,  0.1,  3, 10,   35,   1, 0.8, 15},
    {P::WOOD_SLIVER_SMALL,           ParticleID::SLIVER_SMALL,          normal,    7, 0.7, 100, 200,    0,  360,   1,  0.5,   1,  0.1,  3, 10,   35,   1, 0.8, 15},
    {P::VINE_WOOD_SLIVER,            ParticleID::SLIVER_SMALL,          normal,    1, 0.3,  50, 100,    0,  360,   1,  0.5,   1,  0.5,  5, 10,   35,   1, 0.2,  0},
    {P::RAINBOW,                     ParticleID::RAINBOW,               normal,    1,   1,   0,   0,    0,  360,   1,  0.8, 0.8,  0.3,  0,  0,    0, 0.4, 0.1,  0, false, false},
    {P::RAINBOW_SPLASH,              ParticleID::RAINBOW,               glow,      5, 0.5,  50, 100,    0,  360,   1,    1,   1,    2,  1,  2,   35, 0.5,   0,  0},
    {P::BAD_CLOUD,                   ParticleID::BAD_CLOUD,             normal,    1,   1,   0,   0,    0,  360,   1,  0.8, 0.8,  0.3,  0,  0,   20, 0.4, 0.1,  0, false, false},
    {P::BAD_CLOUD_SPLASH,            ParticleID::BAD_CLOUD,             normal,    5, 0.5,  10,  20,    0,  360,   1,    1,   1,    2,  3, 10,   35,   1,   0,  3},
    {P::GOO_SPLASH,                  ParticleID::DROP_GOO,              normal,    5,   1, 200, 300,    0,  360, 0.1,    1, 0.5, 0.01,  3, 10,   17,   1,   1, 30},
    {P::COLLECT_HIT_SPARKLES,        ParticleID::COLLECT_HIT_SPARKLE,   normal,    4, 0.4, 400, 450,    0,  360, 0.5,    1, 1.5,  0.5,  0,  0,    0,   1,   1,  0},
    {P::PIZZA_STEAM,                 ParticleID::MIST_WHITE,            normal,   16, 1.5,  50,  50,    0,  360, 0.5,    1,   1,  1.5,  0,  0,   70,   1,   0,  0},
    {P::BUG_DESTROY_LEG,             ParticleID::BUG_LEG,               normal,    6, 1.1, 100, 200,    0,  360,   1, 0.64, 0.8,  0.2,  3, 10,   35,   1, 0.8, 15},
    {P::BUG_DESTROY_WINGLET,         ParticleID::BUG_WINGLET,           normal,    2, 1.1, 100, 200,    0,  360,   1, 1.12, 1.4,  0.2,  3, 10,   35,   1, 0.8, 15},
    {P::CLOUD_DROP_WATER,            ParticleID::CLOUD_DROP,            normal,    1, 0.5,   0,   2,   90,   90,   2,  0.9,   1,    1,  0,  0,    0, 0.7, 0.2, 10, true, false},
};
// clang-format on

} // namespace

std::span<const ParticlesPreset> ParticlesPreset::all() { return presets; }

const ParticlesPreset* ParticlesPreset::find(std::string_view key) {
    const auto found = std::ranges::find(presets, key, &ParticlesPreset::key);
    return found == std::end(presets) ? nullptr : found;
}

} // namespace hollyfen
