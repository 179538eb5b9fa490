#include "toolkit/particles/ParticleID.h"

#include "assets/Root3dAsset.h"

#include <iterator>

namespace hollyfen {
namespace {

constexpr const char* textureNames[] = {
    "particle_soil",
    "particle_fishScale",
    "mist/mistWhite",
    "mist/mistGolden",
    "mist/mistGreen",
    "stars/starlightSharpWhite",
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
    "stars/starYellow",
    "wand_star",
    "bubble_star",
    "t_bomb_explode",
    "mist/mistBlue",
    "seedBlue",
    "icon_swamp",
    "smoke/smoke_red",
    "smoke/smoke_green",
    "shards_of_glass/green_1",
    "shards_of_glass/green_2",
    "shards_of_glass/red_1",
    "shards_of_glass/red_2",
    "drops/red",
    "drops/green",
    "tinsel",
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
static_assert(std::size(textureNames) == ParticleID::TYPES_TOTAL, "a picture has no name");

} // namespace

const char* ParticleID::textureName(int id) { return textureNames[id - 1]; }

rt::TexturePtr ParticleID::linkImage(int id) {
    const rt::AtlasPtr atlas =
        Root3dAsset::getAtlas(id == SWAMP_PARTICLE ? Root3dAsset::ATLAS_ICONS : Root3dAsset::ATLAS_PARTICLES);
    return atlas ? atlas->find(textureName(id)) : nullptr;
}

} // namespace hollyfen
