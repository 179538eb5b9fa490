#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// The plate behind the target counters. The plate has several pictures of different sizes and shows the picture that fits the
// number of targets.
class VegetablesPanel : public rt::Sprite {
public:
    int countVeg = 0; // number of targets of the level
    std::vector<rt::PicturePtr> bgImagesArr;
    rt::PicturePtr currBGImage; // the visible picture
    void showPanel(int count, bool bossLevel);
    void destroy();

protected:
    void onCreated() override;
};

} // namespace hollyfen
