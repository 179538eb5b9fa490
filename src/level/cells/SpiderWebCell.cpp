#include "level/cells/SpiderWebCell.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "data/FieldMeasures.h"
#include "data/LevelCodes.h"
#include "level/AtlasTextures.h"
#include "level/LevelTargets.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BallImage.h"
#include "runtime/anim/Timers.h"

namespace hollyfen {

namespace {

constexpr rt::Point cellCentre{FieldMeasures::CELL_SIZE / 2.0, FieldMeasures::CELL_SIZE / 2.0};
constexpr double crossfadeSeconds = 0.2, grownScale = 1.5, iconScale = 0.5;

} // namespace

void SpiderWebCell::onCreated() {
    web_ = add(makeCentredPicture(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, SPIDER_WEB_TEXTURE), cellCentre,
                                  1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN));
    PivotPoint::setToPoint(*this, cellCentre);
}

// Called when the spider web on a cell was removed, and the player must collect webs in this level. The web turns into an icon,
// which flies to the counter of the collected webs. `delay`: milliseconds until this happens.
void SpiderWebCell::collect(int delay) {
    if (delay > 0) {
        rt::timers().afterMilliseconds(delay, this, [this] { collect(); });
        return;
    }

    // Fade in the icon. At the same time, the web grows and fades out.
    const auto icon = add(makeCentredPicture(textureOf(Root3dAsset::ATLAS_ICONS, "icon_web"), cellCentre, iconScale));
    icon->setAlpha(0);
    rt::clock().tween(icon.get(), crossfadeSeconds).alphaTo(1);
    rt::clock().tween(web_.get(), crossfadeSeconds).alphaTo(0).scaleTo(grownScale * web_->scaleX());

    // Let this object, which contains the icon, fly to the counter. When it arrives, count the web.
    levelTargets().flyToCounter(*this, LevelTargets::getQuestCellKey(ObstacleToRemove::WEB),
                                [this] { levelTargets().addCollectedWeb(*this); });
}

} // namespace hollyfen
