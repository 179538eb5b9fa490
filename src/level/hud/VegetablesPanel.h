#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// The plate behind the counters of a level's targets: one of five pictures, by their number.
class VegetablesPanel : public rt::Sprite {
public:
    int countVeg = 0;
    std::vector<rt::PicturePtr> bgImagesArr;
    rt::PicturePtr currBGImage; // the one that shows
    void showPanel(int count, bool bossLevel);
    void destroy();

protected:
    void created() override;
};

} // namespace hollyfen
