#include "level/cells/SwampCell.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "data/FieldMeasures.h"
#include "data/LevelCodes.h"
#include "level/LevelPictures.h"
#include "level/LevelTargets.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"
#include "runtime/display/Picture.h"

#include <numbers>

namespace hollyfen {

namespace {

struct ReedLayer {
    const char* picture;
    double maxAngle, seconds; // the angle is in radians; `seconds`: duration of the movement from left to right
};
constexpr ReedLayer reedLayers[] = {
    {"swamp_bush_back", 0.02 * std::numbers::pi, 3},
    {"swamp_bush_middle", 0.015 * std::numbers::pi, 2.5},
    {"swamp_bush_front", 0.01 * std::numbers::pi, 2},
};

constexpr double cellSize = FieldMeasures::CELL_SIZE, bushScale = 0.75;
constexpr double removeSeconds = 0.5, removeScale = 1.5;

void sway(rt::DisplayObject& reeds, const ReedLayer& layer) {
    reeds.setRotation(-layer.maxAngle);
    rt::clock()
        .tween(&reeds, layer.seconds, rt::Ease::InOutQuad)
        .rotateTo(layer.maxAngle)
        .delay(rt::visualRandom().fraction())
        .repeatForever()
        .alternateDirection();
}

} // namespace

void SwampCell::onCreated() {
    const auto bush = add(rt::make<rt::Sprite>());
    for (const ReedLayer& layer : reedLayers) {
        const auto reeds = bush->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, layer.picture)));
        PivotPoint::setToPoint(*reeds, {reeds->width() / 2, reeds->height()});
    }
    bush->setScale(bushScale);
    bush->setPosition((cellSize - bush->width()) / 2, cellSize - bush->height());
    PivotPoint::center(*this); // must be called before sway(), because the rotation of the reeds changes their size
    for (int i = 0; i < bush->childCount(); ++i) sway(*bush->childAt(i), reedLayers[i]);
}

void SwampCell::collect() {
    levelTargets().flyToCounter(*this, LevelTargets::getQuestCellKey(CellTarget::SWAMP),
                                [this] { levelTargets().addCollectedSwamp(*this); });
}

void SwampCell::playRemove(std::function<void()> complete) {
    rt::clock()
        .tween(this, removeSeconds, rt::Ease::OutQuad)
        .scaleTo(removeScale * scaleX())
        .alphaTo(0)
        .onComplete([this, complete = std::move(complete)] {
            dispose();
            if (complete) complete();
        });
}

} // namespace hollyfen
