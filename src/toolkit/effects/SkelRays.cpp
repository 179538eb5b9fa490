#include "toolkit/effects/SkelRays.h"

#include "runtime/layout/Layout.h"

namespace hollyfen {
namespace {

constexpr const char* pictureName = "SkelRays_TextureData";
constexpr int pictureWidth = 488, pictureHeight = 166;

const std::vector<std::pair<std::string, rt::Rect>> regions{
    {"TB_FX_SPRITE_12", {0, 0, 168, 165}},  {"TB_ITEM2", {169, 0, 165, 165}},      {"TB_FX_SPRITE21", {335, 0, 110, 110}},
    {"TB_FX_SPRITE_7", {447, 0, 40, 40}},   {"TB_FX_SPRITE_8", {447, 42, 40, 40}}, {"TB_FX_SPRITE_9", {335, 112, 40, 40}},
    {"TB_FX_SPRITE_10", {447, 84, 40, 40}},
};

rt::Bitmap drawAtlasPicture() {
    rt::Bitmap picture(pictureWidth, pictureHeight);
    constexpr int firstFrame = 0;
    if (const rt::LayoutPtr layout = rt::loadLayout(pictureName)) layout->draw(picture, firstFrame);
    return picture;
}

} // namespace

// Returns the pictures of the light rays behind a prize. All SkelRays objects share one texture. It is freed when the last
// SkelRays object is destroyed.
rt::AtlasPtr SkelRays::textureAtlas() const {
    // If the texture already exists, use it again.
    static std::weak_ptr<rt::Atlas> shared;
    if (const rt::AtlasPtr atlas = shared.lock()) return atlas;

    // Otherwise, draw it. The graphics card can lose its textures. Then the function passed to onRestore() draws the texture
    // again.
    const rt::TexturePtr texture = rt::Texture::fromBitmap(drawAtlasPicture());
    texture->onRestore([](const rt::Texture& lost) { lost.upload(drawAtlasPicture()); });

    // The texture contains several small pictures. `regions` says where each of them is.
    const auto atlas = std::make_shared<rt::Atlas>("TB_FX_2", texture, regions);
    shared = atlas;
    return atlas;
}

void SkelRays::onCreated() {
    SkelObject::onCreated();
    constexpr int endless = 0;
    playState(ANIM, {}, endless);
}

void SkelRays::fitAround(const rt::DisplayObject& target) {
    constexpr double sizeFactor = 2.5;
    if (!armature()) return;
    armature()->setWidth(sizeFactor * target.width());
    armature()->setHeight(sizeFactor * target.height());
    armature()->setPosition(target.x() + target.width() / 2, target.y() + target.height() / 2);
}

} // namespace hollyfen
