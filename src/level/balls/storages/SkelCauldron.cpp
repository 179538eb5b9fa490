#include "level/balls/storages/SkelCauldron.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "level/AtlasTextures.h"
#include "level/balls/storages/CauldronRecipe.h"
#include "level/balls/storages/SkelCauldronFactory.h"
#include "runtime/display/Picture.h"
#include "toolkit/particles/SafeBlendMode.h"

namespace hollyfen {

namespace {

// The cauldron's skeleton has a bone that holds the jug. The jug's skeleton has a bone that holds the jug's glow. Both bones have
// the same name.
constexpr const char* jugBone = "TB_FX_CAULDRON_ANIM_3";
constexpr const char* glowBone = "TB_FX_CAULDRON_ANIM_3";
// The names of all other bones and of all pictures begin with this text.
const std::string namePrefix = "TB_FX_CAULDRON_SPRITE_";

struct ColoredPart {
    const char* bones[3];    // unused entries are null
    const char* pictures[4]; // one for each colour, see CauldronRecipe::colorIndexOf()
    rt::Blend blend = rt::Blend::Normal;
};
constexpr ColoredPart steam{{"11", "110", "111"}, {"30", "54", "53", "52"}};
constexpr ColoredPart liquid{{"7"}, {"7.png", "9.png", "10.png", "8.png"}};
constexpr ColoredPart smoke{{"18", "180", "181"}, {"47", "46", "44", "45"}};
constexpr ColoredPart jug{{"26"}, {"27.png", "26.png", "25.png", "27.png"}};
constexpr ColoredPart pouredLiquid{{"28"}, {"28_PINK", "28_PINK", "28_BLUE", "28_YELLOW"}};
constexpr ColoredPart puddle{{"29", "290", "291"}, {"29_PINK", "29_PINK", "29_BLUE", "29_YELLOW"}};
constexpr ColoredPart glow{{"23", "230", "231"}, {"51", "50", "49", "48"}, SafeBlendMode::ADD};

// Gives these parts of a cauldron or jug the colour of a potion. The cauldron and the jug are animated figures that consist of
// bones. Each bone carries a picture, and there is one picture for each colour.
void recolor(SkelArmatureClip& clip, std::initializer_list<ColoredPart> parts, std::size_t color) {
    for (const ColoredPart& part : parts) {
        const rt::TexturePtr texture = textureOf(Root3dAsset::ATLAS_CAULDRON, namePrefix + part.pictures[color]);

        // Several bones can show the same picture, for example three clouds of steam.
        for (const char* bone : part.bones) {
            if (!bone) break; // the part has no more bones

            // Create a picture whose middle is at the bone's position.
            const auto picture = rt::make<rt::Picture>(texture);
            PivotPoint::center(*picture);
            picture->setPosition(0, 0);
            picture->setBlend(part.blend);

            // Replace the bone's old picture.
            clip.reskinBone(namePrefix + bone, picture);
        }
    }
}

} // namespace

void SkelCauldronJugGlow::setGlowColor(std::size_t color) { recolor(*this, {glow}, color); }

// Called when the cauldron has brewed a potion. The jug contains this potion. Gives the jug the potion's colour, and lets it
// glow.
void SkelCauldronJug::setPotionType(std::string_view potion) {
    const std::size_t color = CauldronRecipe::colorIndexOf(potion);
    recolor(*this, {jug, pouredLiquid, puddle}, color);

    // The glow is an animated figure of its own. Create it in the same colour, and start its animation.
    const auto glowClip = SkelCauldronFactory::getInstance().createJugGlow();
    glowClip->setGlowColor(color);
    glowClip->setState(SkelCauldronJugGlow::STATE_ANIM);

    reskinBone(glowBone, glowClip); // attaches the glow to the jug
}

void SkelCauldron::setPotionType(std::string_view potion) {
    recolor(*this, {steam, liquid, smoke}, CauldronRecipe::colorIndexOf(potion));
}

void SkelCauldron::attachJug(std::shared_ptr<SkelCauldronJug> held) { reskinBone(jugBone, std::move(held)); }

void SkelCauldron::detachJug() {
    if (armature()) armature()->setBonePicture(jugBone, nullptr);
}

} // namespace hollyfen
