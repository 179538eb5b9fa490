#include "level/cells/CellGround.h"

#include "assets/Root3dAsset.h"
#include "data/CellGroundType.h"
#include "level/Textures.h"
#include "level/cells/GlassGround.h"

namespace hollyfen {

namespace {

constexpr rt::Point grassAt{5, 5};

int glassPhase(int ground) {
    switch (ground) {
    case CellGroundType::GLASS_1_1:
    case CellGroundType::GLASS_1_2: return 1;
    case CellGroundType::GLASS_2_1:
    case CellGroundType::GLASS_2_2: return 2;
    case CellGroundType::GLASS_3_1:
    case CellGroundType::GLASS_3_2: return 3;
    case CellGroundType::GLASS_4_1:
    case CellGroundType::GLASS_4_2: return 4;
    default: return 0;
    }
}

} // namespace

void CellGround::created() { draw(); }

void CellGround::changeType(int ground) {
    if (ground == type_) return;
    type_ = ground;
    removeChildren(true);
    draw();
}

void CellGround::draw() {
    if (const int phase = glassPhase(type_)) {
        add(rt::make<GlassGround>(phase));
    } else if (type_ == CellGroundType::RICH) {
        const auto grass = add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "BackGrass")));
        grass->setPosition(grassAt.x, grassAt.y);
    }
}

} // namespace hollyfen
