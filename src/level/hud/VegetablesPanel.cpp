#include "level/hud/VegetablesPanel.h"

#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "level/LevelPictures.h"

namespace hollyfen {

namespace {
enum Plate { FourTargets, ThreeTargets, TwoTargets, OneTarget, Wide };
constexpr const char* plateTextureNames[] = {"veg_bg_4", "veg_bg_3", "veg_bg_2", "veg_bg_1", "bg_hor"};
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
    if (bgImagesArr.empty()) return;
    const Plate plate = bossLevel && Dim::isPortrait() ? Wide
                        : bossLevel                    ? (count > 2 ? TwoTargets : OneTarget)
                        : count >= 1 && count <= 3     ? Plate(FourTargets + 4 - count)
                                                       : FourTargets;
    currBGImage->setVisible(false);
    currBGImage = bgImagesArr[plate];
    currBGImage->setVisible(true);
}

void VegetablesPanel::destroy() {
    currBGImage = nullptr;
    bgImagesArr.clear();
    removeChildren(true);
}

} // namespace hollyfen
