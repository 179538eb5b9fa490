#include "toolkit/particles/ParticleID.h"

#include "assets/Root3dAsset.h"

#include <iterator>

namespace hollyfen {
namespace {

constexpr const char* names[] = {
    "stars/starSharpGolden",
    "particle_leaf",
    "particle_soil",
    "particle_fishScale",
    "mist/mistWhite",
    "mist/mistGreenOrange",
    "mist/mistGolden",
    "mist/mistGreen",
    "stars/starlightSharpWhite",
    "stars/starlightBlurWhite",
    "sparks/sparkGolden",
    "mist/mistBrown",
    "stars/colored/star_1",
    "stars/colored/star_2",
    "stars/colored/star_3",
    "stars/colored/star_4",
    "stars/colored/star_5",
    "stars/colored/star_6",
    "particle_snow",
    "particle_snowSpark",
    "ice_shard",
    "piece_of_snow",
    "mist/mistGray",
    "smoke/smoke_pink",
    "stars/starYellow",
    "stars/starYellow_unbalanced",
    "wand_star",
    "bubble_star",
    "t_bomb_explode",
    "mist/mistBlue",
    "seedBlue",
    "stars/groupStars",
    "icon_swamp",
    "smoke/smoke_red",
    "smoke/smoke_green",
    "shards_of_glass/green_1",
    "shards_of_glass/green_2",
    "shards_of_glass/red_1",
    "shards_of_glass/red_2",
    "bullet_hit",
    "drops/red",
    "drops/green",
    "blue_ribbon",
    "tinsel",
    "stars/group_star_2",
    "wood/sliver_big",
    "wood/sliver_small",
    "rainbow",
    "smoke/bad_cloud",
    "drops/goo",
    "collectHit/sparkle",
    "bug/leg_2",
    "bug/winglet",
    "drop",
};
static_assert(std::size(names) == ParticleID::TYPES_TOTAL, "a picture has no name");

} // namespace

const char* ParticleID::textureName(int id) { return names[id - 1]; }

rt::TexturePtr ParticleID::linkImage(int id) {
    const rt::AtlasPtr atlas =
        Root3dAsset::getAtlas(id == SWAMP_PARTICLE ? Root3dAsset::ATLAS_ICONS : Root3dAsset::ATLAS_PARTICLES);
    return atlas ? atlas->find(textureName(id)) : nullptr;
}

} // namespace hollyfen
