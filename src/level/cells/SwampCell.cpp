#include "level/cells/SwampCell.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "data/FieldMeasures.h"
#include "data/LevelCodes.h"
#include "level/AtlasTextures.h"
#include "level/LevelTargets.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"
#include "runtime/display/Picture.h"

#include <numbers>

namespace hollyfen {

namespace {

struct ReedLayer {
    const char* picture;
    double maxAngle, swaySeconds; // the angle is in radians; `swaySeconds`: duration of the movement from left to right
};
constexpr ReedLayer reedLayers[] = {
    {"swamp_bush_back", 0.02 * std::numbers::pi, 3},
    {"swamp_bush_middle", 0.015 * std::numbers::pi, 2.5},
    {"swamp_bush_front", 0.01 * std::numbers::pi, 2},
};

constexpr double cellSize = FieldMeasures::CELL_SIZE, bushScale = 0.75;
constexpr double removalSeconds = 0.5, removalScale = 1.5;

// Lets a layer of reeds sway from side to side forever. A swamp cell has three layers, and `layer` says how far and how fast each
// of them sways.
void sway(rt::DisplayObject& reeds, const ReedLayer& layer) {
    // Begin on the left side. Then rotate to the right and back, again and again. The random delay of up to one second keeps the
    // reeds of different cells from moving in step.
    reeds.setRotation(-layer.maxAngle);
    rt::clock()
        .tween(&reeds, layer.swaySeconds, rt::Ease::InOutQuad)
        .rotateTo(layer.maxAngle)
        .delay(rt::visualRandom().fraction())
        .repeatForever()
        .alternateDirection();
}

} // namespace

// Called when the field shows a swamp. Adds a bush of reeds to the swamp's cell.
void SwampCell::onCreated() {
    // Put the layers of reeds on top of each other. The reeds of each layer will rotate around their lower end, so set the pivot
    // to this point. This does not move them.
    const auto bush = add(rt::make<rt::Sprite>());
    for (const ReedLayer& layer : reedLayers) {
        const auto reeds = bush->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, layer.picture)));
        PivotPoint::setToPoint(*reeds, {reeds->width() / 2, reeds->height()});
    }

    // Place the bush in the middle of the cell's lower edge.
    bush->setScale(bushScale);
    bush->setPosition((cellSize - bush->width()) / 2, cellSize - bush->height());

    // When the swamp is removed, this sprite will grow around its centre. So set its pivot to the centre. This does not move it
    // either.
    PivotPoint::center(*this);

    // Let the reeds sway.
    for (int i = 0; i < bush->childCount(); ++i) sway(*bush->childAt(i), reedLayers[i]);
}

void SwampCell::collect() {
    levelTargets().flyToCounter(*this, LevelTargets::getQuestCellKey(ObstacleToRemove::SWAMP),
                                [this] { levelTargets().addCollectedSwamp(*this); });
}

// Called when the swamp in this cell was removed. The reeds grow, fade out and disappear. Then calls `complete`.
void SwampCell::playRemove(std::function<void()> complete) {
    rt::clock()
        .tween(this, removalSeconds, rt::Ease::OutQuad)
        .scaleTo(removalScale * scaleX())
        .alphaTo(0)
        .onComplete([this, complete = std::move(complete)] {
            dispose();
            if (complete) complete();
        });
}

} // namespace hollyfen
