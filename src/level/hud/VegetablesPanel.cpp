#include "level/hud/VegetablesPanel.h"

#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "level/LevelPictures.h"

namespace hollyfen {

namespace {
enum Plate { ForFour, ForThree, ForTwo, ForOne, Wide };
constexpr const char* pictures[] = {"veg_bg_4", "veg_bg_3", "veg_bg_2", "veg_bg_1", "bg_hor"};
} // namespace

void VegetablesPanel::created() {
    for (const char* name : pictures) {
        bgImagesArr.push_back(add(rt::make<rt::Picture>(textureOf(Root3dAsset::POPUP_BACK, name))));
        bgImagesArr.back()->setVisible(false);
    }
    currBGImage = bgImagesArr[ForFour];
    currBGImage->setVisible(true);
}

void VegetablesPanel::showPanel(int count, bool bossLevel) {
    countVeg = count;
    if (bgImagesArr.empty()) return;
    const Plate plate = bossLevel && Dim::isPortrait() ? Wide
                        : bossLevel                    ? (count > 2 ? ForTwo : ForOne)
                        : count >= 1 && count <= 3     ? Plate(ForFour + 4 - count)
                                                       : ForFour;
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
