#include "level/balls/creatures/CherryBombTimer.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BallImage.h"
#include "runtime/anim/Clock.h"
#include "toolkit/TextFieldUni.h"

#include <fmt/format.h>

namespace hollyfen {

namespace {

constexpr double textBoxSize = 30, textSize = 20;
constexpr rt::Color textColor = 0xFFFF99, rimColor = 0x660000;
constexpr double pulseSeconds = 0.2, pulseScale = 2;
constexpr int blinkThreshold = 3;
constexpr double blinkSeconds = 0.3, blinkAlpha = 0.4;

} // namespace

// Creates the badge that shows the countdown of a cherry bomb: a picture with a number. setValue() sets the number later.
void CherryBombTimer::onCreated() {
    setTouchable(false);

    // Add the background picture.
    add(makeCentredPicture(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "CherryBomb_timer"), {},
                           1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN));

    // Add the text for the number in the middle of the badge. It is yellow with a dark red edge.
    const auto text = add(rt::make<TextFieldUni>(textBoxSize, textBoxSize));
    text->setFormat(
        {.size = textSize, .color = textColor, .align = rt::Align::Center, .verticalAlign = rt::Align::Center, .wrap = false});
    text_ = text;
    text_->setEffects({{.color = rimColor, .blurX = 2, .blurY = 2, .strength = 10}});
    text_->setPosition(-textBoxSize / 2, -textBoxSize / 2);
}

void CherryBombTimer::setValue(int value) {
    if (value == value_) return;
    value_ = value;
    rt::clock().tween(this, pulseSeconds).scaleTo(pulseScale).onComplete([this] { showValue(); });
    if (value >= blinkThreshold || blinking_) return;
    blinking_ = true;
    rt::clock().tween(text_.get(), blinkSeconds).alphaTo(blinkAlpha).repeatForever().alternateDirection();
}

void CherryBombTimer::showValue() {
    text_->setText(fmt::format("{:02}", value_));
    rt::clock().tween(this, pulseSeconds).scaleTo(1);
}

} // namespace hollyfen
