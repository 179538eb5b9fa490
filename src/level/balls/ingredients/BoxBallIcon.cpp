#include "level/balls/ingredients/BoxBallIcon.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "base/log/Log.h"
#include "data/BallType.h"
#include "data/FieldMeasures.h"
#include "level/AtlasTextures.h"
#include "level/balls/BallImage.h"
#include "runtime/display/Picture.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {

namespace {

constexpr double vegetableHeight = 32, questionMarkHeight = 28;
constexpr const char* questionMarkTexture = "box_icon";

struct Place {
    double x, y; // as a fraction of the cell's size
    double degrees;
};
// The places of the icon on a box with 0, 1, 2 and 3 cracks.
constexpr Place iconPlaces[] = {{0.5, 0.606, 0}, {0.535, 0.6126, -10}, {0.58, 0.662, -20}, {0.612, 0.669, -20}};

} // namespace

// Creates the icon on a box. The icon shows which vegetable the box contains. On some boxes, it is a question mark.
void BoxBallIcon::onCreated() {
    setTouchable(false);

    // Find the name of the picture.
    const int content = BallType::getPrimitiveTypeBox(boxType_); // for example TOMATO for BOX_TOMATO
    const bool showsVegetable = BallType::isBaseType(content);   // otherwise, the icon is a question mark
    const std::string name = showsVegetable ? BallImage::getClassName(content) : questionMarkTexture;

    // Add the picture. If it is missing, add a red square instead.
    rt::DisplayObjectPtr image;
    if (auto texture = textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, name)) {
        image = add(rt::make<rt::Picture>(std::move(texture)));
    } else {
        Log::e("BoxBallIcon texture null", boxType_, name);
        image = add(rt::make<rt::Quad>(vegetableHeight, vegetableHeight, 0xff0000));
    }

    // Give the icon its size. It rotates around its middle when the box cracks.
    image->setScale((showsVegetable ? vegetableHeight : questionMarkHeight) / image->height());
    PivotPoint::center(*this);
}

void BoxBallIcon::updataRotatinAndPos(int state) {
    const Place& place = iconPlaces[std::clamp(state, 1, int(std::size(iconPlaces))) - 1];
    setPosition(place.x * FieldMeasures::CELL_SIZE, place.y * FieldMeasures::CELL_SIZE);
    setRotation(place.degrees * std::numbers::pi / 180);
}

} // namespace hollyfen
