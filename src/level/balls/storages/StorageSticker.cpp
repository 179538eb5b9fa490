#include "level/balls/storages/StorageSticker.h"

#include "assets/Root3dAsset.h"
#include "data/BallType.h"
#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"
#include "toolkit/TextFieldUni.h"

namespace hollyfen {

namespace {

constexpr rt::Color BORDER_COLORS[] = {0x3B82FF, 0x158B01, 0xE16B01, 0xFF2000, 0x5E3383, 0xCC9900}; // one for each vegetable
constexpr rt::Color defaultBorderColor = 0x158B01;

constexpr double missingIconSize = 45;
constexpr double numberBoxSize = 28, numberFontSize = 24;
constexpr rt::Point numberPosition{7, 16}; // position of the number, which must not cover the vegetable's face
constexpr rt::Color outlineColor = 0x4e2710;

constexpr double checkMarkFallHeight = 100, checkMarkStartScale = 5, checkMarkFallSeconds = 0.4;

} // namespace

void StorageSticker::onCreated() {
    if (pieceType_ != 0) addIcon();
    const bool isButterfly = pieceType_ == BallType::WORM;
    if (!isButterfly) addCountText();
    const rt::Point centre = localBounds().centre();
    setPivot(centre.x, centre.y);
}

void StorageSticker::addIcon() {
    if (auto texture = textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "sticker_" + std::to_string(pieceType_)))
        icon_ = add(rt::make<rt::Picture>(std::move(texture)));
    else
        icon_ = add(rt::make<rt::Quad>(missingIconSize, missingIconSize, 0x000000));
    icon_->setScale(sizeFactor_ / 2);
}

// Creates the number on the sticker. It shows how many pieces the player must still collect. setCount() sets the number later.
void StorageSticker::addCountText() {
    // Create a small white text. If the number has too many digits for the box, the text shrinks.
    const auto number = add(rt::make<TextFieldUni>(numberBoxSize * sizeFactor_, numberBoxSize * sizeFactor_));
    number->setFormat({.size = numberFontSize * sizeFactor_,
                       .color = 0xffffff,
                       .align = rt::Align::Center,
                       .verticalAlign = rt::Align::Center,
                       .wrap = false});
    number->setFit(rt::TextFit::Shrink);

    // Add two borders around the digits. The inner border has the colour of the vegetable. The outer border is dark, so that the
    // player can read the number on a bright background.
    const rt::Color border = BallType::isBaseType(pieceType_) ? BORDER_COLORS[pieceType_ - 1] : defaultBorderColor;
    number->setEffects({{.color = border, .blurX = 2, .blurY = 2, .strength = 10},
                        {.kind = rt::TextEffect::Kind::Outline, .color = outlineColor, .blurX = 2.6}});

    number->setPosition(numberPosition.x * sizeFactor_, numberPosition.y * sizeFactor_);
    countText_ = number;
}

// Shows how many pieces are still missing. At 0, a check mark replaces the number.
void StorageSticker::setCount(int count) {
    if (const auto old = std::exchange(checkMark_, nullptr)) old->dispose();
    if (countText_) {
        countText_->setText(std::to_string(count));
        countText_->setVisible(count != 0);
    }
    if (count == 0 && !isPizza_) showCheckMark(); // a pizza shows the collected topping instead of a check mark
}

// Called when the player has collected all pieces that the sticker shows. A large check mark falls onto the sticker, and shrinks
// to its normal size.
void StorageSticker::showCheckMark() {
    // Create the check mark. It rotates and scales around its middle.
    checkMark_ = add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_ICONS, "check")));
    const rt::Point centre = checkMark_->localBounds().centre();
    checkMark_->setPivot(centre.x, centre.y);

    // At first, the check mark is invisible, large and above the sticker. The sticker's pivot is its middle.
    checkMark_->setPosition(pivotX(), pivotY() - checkMarkFallHeight);
    checkMark_->setScale(checkMarkStartScale);
    checkMark_->setAlpha(0);

    // Let it appear, shrink, and fall to the middle of the sticker.
    rt::clock()
        .tween(checkMark_.get(), checkMarkFallSeconds, rt::Ease::OutBack)
        .alphaTo(1)
        .scaleTo(sizeFactor_)
        .moveYTo(pivotY());
}

void StorageSticker::hideStickerBody() {
    if (icon_) icon_->setVisible(false);
}

void StorageSticker::setBackground(rt::TexturePtr plate) {
    hideStickerBody();
    addAt(makeCentredPicture(std::move(plate), {pivotX(), pivotY()}, sizeFactor_ / 2), 0);
    if (countText_) countText_->setPosition(pivotX() - countText_->width() / 2, pivotY() - countText_->height() / 2);
}

std::string StorageSticker::shownCountText() const {
    return countText_ && countText_->isVisible() ? countText_->text() : std::string();
}

} // namespace hollyfen
