#include "level/hud/VegetablesPanel.h"

#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "level/AtlasTextures.h"

namespace hollyfen {

namespace {
enum Background { FourRows, ThreeRows, TwoRows, OneRow, OneWideRow };
constexpr const char* backgroundTextureNames[] = {"veg_bg_4", "veg_bg_3", "veg_bg_2", "veg_bg_1", "bg_hor"};

// The targets of the level are shown on a panel beside the field. Returns the background that has the right size for these
// targets.
Background backgroundForTargets(int targetCount, bool isBossLevel) {
    if (isBossLevel && Dim::isPortrait()) return OneWideRow;    // all targets are in one row
    if (isBossLevel) return targetCount > 2 ? TwoRows : OneRow; // each row has two targets
    switch (targetCount) {                                      // each row has one target
    case 1: return OneRow;
    case 2: return TwoRows;
    case 3: return ThreeRows;
    default: return FourRows;
    }
}
} // namespace

void VegetablesPanel::onCreated() {
    for (const char* name : backgroundTextureNames) {
        bgImagesArr.push_back(add(rt::make<rt::Picture>(textureOf(Root3dAsset::POPUP_BACK, name))));
        bgImagesArr.back()->setVisible(false);
    }
    currBGImage = bgImagesArr[FourRows];
    currBGImage->setVisible(true);
}

void VegetablesPanel::showPanel(int count, bool bossLevel) {
    countVeg = count;
    if (bgImagesArr.empty()) return; // destroy() has been called
    currBGImage->setVisible(false);
    currBGImage = bgImagesArr[backgroundForTargets(count, bossLevel)];
    currBGImage->setVisible(true);
}

void VegetablesPanel::destroy() {
    currBGImage = nullptr;
    bgImagesArr.clear();
    disposeChildren();
}

} // namespace hollyfen
