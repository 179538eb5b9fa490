#include "level/hud/TargetIcon.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/log/Log.h"
#include "data/BallType.h"
#include "data/RequiredItemVO.h"
#include "runtime/display/Picture.h"

#include <algorithm>

namespace hollyfen {

namespace {

struct Aura {
    int subtype;
    const char *back, *front; // pictures behind and in front of the piece; null: none
    double backScale;
};
constexpr Aura auras[] = {
    {BallSubtype::T_BOMB, "aura_T_back", nullptr, 1},
    {BallSubtype::L_BOMB, "aura_L_back", "aura_L_front_new", 1.4},
    {BallSubtype::SUPERBOMB, "aura_S_back", "aura_S_front", 1},
};
const Aura* auraOf(int subtype) {
    const auto aura = std::ranges::find(auras, subtype, &Aura::subtype);
    return aura == std::end(auras) ? nullptr : aura;
}

// Creates a picture from the texture. If the texture is missing, creates a square with this size and colour instead, so that
// developers notice the missing file. It also writes `complaint` and `subtype` to the log.
rt::DisplayObjectPtr makePictureOrSquare(rt::TexturePtr texture, double size, rt::Color color, const char* complaint,
                                         int subtype) {
    rt::DisplayObjectPtr picture;
    if (texture) {
        picture = rt::make<rt::Picture>(std::move(texture));
    } else {
        Log::e(complaint, subtype);
        picture = rt::make<rt::Quad>(size, size, color);
    }

    // From now on, the picture's position is the position of its centre.
    const rt::Point centre = picture->localBounds().centre();
    picture->setPivot(centre.x, centre.y);
    return picture;
}

rt::TexturePtr getItemAuraTexture(int subtype) {
    const Aura* const aura = auraOf(subtype);
    return aura ? textureOf(Root3dAsset::ATLAS_ICONS, aura->back) : nullptr;
}

rt::TexturePtr getItemFrontAuraTexture(int subtype) {
    const Aura* const aura = auraOf(subtype);
    if (!aura || !aura->front) return nullptr;
    Log::add("[CounterPanel] getItemFrontAuraTexture ::", aura->front);
    return textureOf(Root3dAsset::ATLAS_ICONS, aura->front);
}

} // namespace

// Creates the icon of a level's target, for example a tomato if the player must collect tomatoes. If the player must collect
// special pieces, such as bombs, an aura shines around the icon.
rt::SpritePtr makeTargetIcon(const RequiredItemVO& item) {
    const auto group = rt::make<rt::Sprite>(); // contains the icon, its shadow and its aura
    const int subtype = item.ballPrimeType ? item.ballPrimeType->subtype : 0;
    const Aura* const aura = auraOf(subtype); // null: the icon has no aura

    // Create the icon. The sizes and colours in this function are only used for the squares that replace missing pictures.
    const rt::TexturePtr iconTexture = item.iconName() ? textureOf(Root3dAsset::ATLAS_ICONS, item.iconName()) : nullptr;
    const auto icon = makePictureOrSquare(iconTexture, 140, 0xff0000, "can not create icon element", subtype);
    icon->setName("counterPicture" + std::to_string(item.primeType));

    // Add all parts to the group, from back to front. First comes the shadow, at the lower edge of the icon.
    if (const auto texture = textureOf(Root3dAsset::ATLAS_ICONS, "shadow")) {
        const auto shadow = group->add(rt::make<rt::Picture>(texture));
        const rt::Rect size = shadow->localBounds();
        shadow->setPivot(size.centre().x, size.centre().y);
        shadow->setY((icon->height() - size.height) / 2);
        shadow->setAlpha(0.5);
    }

    // Then come the back of the aura, the icon itself, and the front of the aura. Some auras have no front.
    if (aura) {
        const auto back =
            group->add(makePictureOrSquare(getItemAuraTexture(subtype), 170, 0x808080, "can not create back aura", subtype));
        back->setScale(aura->backScale);
    }
    group->add(icon);
    if (aura && aura->front)
        group->add(makePictureOrSquare(getItemFrontAuraTexture(subtype), 100, 0x00ff00, "can not create front aura", subtype));
    return group;
}

} // namespace hollyfen
