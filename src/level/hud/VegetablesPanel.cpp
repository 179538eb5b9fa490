#include "level/hud/VegetablesPanel.h"

#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "level/LevelPictures.h"

namespace hollyfen {

namespace {
enum Plate { FourTargets, ThreeTargets, TwoTargets, OneTarget, Wide };
constexpr const char* plateTextureNames[] = {"veg_bg_4", "veg_bg_3", "veg_bg_2", "veg_bg_1", "bg_hor"};

Plate plateFor(int targetCount, bool isBossLevel) {
    // On boss levels, a portrait screen shows all targets in one row. A landscape screen shows two targets in each row. So up to
    // four targets need a plate that is as high as for two targets below each other.
    if (isBossLevel && Dim::isPortrait()) return Wide;
    if (isBossLevel) return targetCount > 2 ? TwoTargets : OneTarget;
    switch (targetCount) {
    case 1: return OneTarget;
    case 2: return TwoTargets;
    case 3: return ThreeTargets;
    default: return FourTargets;
    }
}
} // namespace

void VegetablesPanel::onCreated() {
    for (const char* name : plateTextureNames) {
        bgImagesArr.push_back(add(rt::make<rt::Picture>(textureOf(Root3dAsset::POPUP_BACK, name))));
        bgImagesArr.back()->setVisible(false);
    }
    currBGImage = bgImagesArr[FourTargets];
    currBGImage->setVisible(true);
}

void VegetablesPanel::showPanel(int count, bool bossLevel) {
    countVeg = count;
    if (bgImagesArr.empty()) return; // destroy() has been called
    currBGImage->setVisible(false);
    currBGImage = bgImagesArr[plateFor(count, bossLevel)];
    currBGImage->setVisible(true);
}

void VegetablesPanel::destroy() {
    currBGImage = nullptr;
    bgImagesArr.clear();
    disposeChildren();
}

} // namespace hollyfen
