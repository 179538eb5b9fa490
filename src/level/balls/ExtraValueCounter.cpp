#include "level/balls/ExtraValueCounter.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "level/AtlasTextures.h"
#include "level/balls/BallImage.h"

namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_CRYSTALS_MAIN);

constexpr double leafScale = 0.933 / (BallImage::TEXTURE_SCALE_ATLAS_MAIN * 1.1);
constexpr double textSize = 20, textBoxSize = 30, textX = 10;

} // namespace

// Creates the badge that shows the extra value of a piece: a leaf with a text such as "+3". setValue() sets the text later. The
// leaf and the font are in the same texture as the pieces, so that badges and pieces can be drawn in one draw call.
void ExtraValueCounter::onCreated() {
    setTouchable(false);

    // Add the leaf.
    const auto leaf = add(rt::make<rt::Picture>(pictures.texture("leaf")));
    leaf->setScale(leafScale);

    // Add the text, which is still empty.
    text_ = add(rt::make<rt::BitmapText>(textBoxSize, textBoxSize, "", Root3dAsset::EXTRA_VALUE_FONT, textSize));
    text_->setX(textX);
    text_->setAlign(rt::Align::Left, rt::Align::Center);

    PivotPoint::center(*this); // the badge grows around its middle
}

void ExtraValueCounter::setValue(int value) {
    if (value == value_) return;
    value_ = value;
    text_->setText("+" + std::to_string(value));
}

} // namespace hollyfen
