#include "level/cells/CellGround.h"

#include "assets/Root3dAsset.h"
#include "data/CellGroundType.h"
#include "data/LevelCodes.h"
#include "level/AtlasTextures.h"
#include "level/cells/GlassGround.h"

namespace hollyfen {

namespace {

constexpr rt::Point grassPosition{5, 5};

} // namespace

void CellGround::onCreated() { draw(); }

void CellGround::changeType(int ground) {
    if (ground == type_) return;
    type_ = ground;
    disposeChildren();
    draw();
}

// Draws the ground of a cell, which is visible behind the piece: glass, grass or nothing. Called when the cell is created, and
// when its ground has changed.
void CellGround::draw() {
    const int glassStage = GroundInfo::find(type_)->glassStage; // 0: no glass; 1: whole glass; 4: glass with many cracks
    if (glassStage != 0) {
        add(rt::make<GlassGround>(glassStage));
    } else if (type_ == CellGroundType::RICH) { // rich soil, on which vegetables count as several vegetables
        const auto grass = add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "BackGrass")));
        grass->setPosition(grassPosition.x, grassPosition.y);
    }
}

} // namespace hollyfen
