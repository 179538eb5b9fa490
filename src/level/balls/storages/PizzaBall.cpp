#include "level/balls/storages/PizzaBall.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/AtlasTextures.h"
#include "level/balls/BallImage.h"
#include "level/balls/storages/PizzaPattern.h"
#include "level/balls/storages/StorageSticker.h"
#include "runtime/anim/Clock.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <cmath>
#include <numbers>

namespace hollyfen {

namespace {

constexpr double ROTATION_ONE_STEP = std::numbers::pi / 4;
// Direction from the pizza's centre to the sticker of the first topping, before the pizza has turned.
constexpr double START_ROTATION = -1.5 * ROTATION_ONE_STEP;
constexpr double DISTANCE_FROM_CENTER = 46;
// Number of the cell that the first topping faces before the pizza has turned. PizzaPattern numbers the cells around the pizza.
constexpr int startSectorOfFirstTopping = 2;

constexpr double rotationSeconds = 0.3, pulseScale = 1.05;
constexpr double frySeconds = 1;
constexpr double missingPictureSize = 105;

// Creates a picture of the pizza or of one of its toppings. The middle of the picture is at the point (0, 0), which is the middle
// of the pizza.
rt::DisplayObjectPtr makeCentredImage(rt::TexturePtr texture) {
    // If the texture is missing, show a green square instead.
    rt::DisplayObjectPtr layer = rt::make<rt::Quad>(missingPictureSize, missingPictureSize, 0x00ff00);
    if (texture) {
        layer = rt::make<rt::Picture>(std::move(texture));
        layer->setScale(1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN); // the textures are larger than the pictures in the game
    }

    PivotPoint::center(*layer); // also moves the picture, so set its position afterwards
    layer->setPosition(0, 0);
    return layer;
}

} // namespace

// Called when a pizza is created. A pizza covers 2 x 2 cells of the field. The player must collect a topping for each of its
// eight slices. Creates everything that the player sees of the pizza.
void PizzaBall::onCreated() {
    StorageBall::onCreated(); // creates `view_` and `stickerLayer_`

    // Put the middle of the pizza into the middle of its four cells. SIZE is the size of one cell.
    view_->setPosition(SIZE, SIZE);
    view_->setTouchable(false); // otherwise, the corners of the rotated pizza would receive touches of neighbouring cells

    // Add the layers of the pizza, from back to front.
    view_->add(makeCentredImage(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "pizza_raw"))); // the dough
    stuffingItems_ = view_->add(rt::make<rt::Sprite>());                                    // the toppings, at first none
    steamOverPizza_ = view_->add(rt::make<rt::Sprite>());
    view_->add(stickerLayer_); // each sticker shows a topping that is still missing
}

void PizzaBall::fillItemsList(const LevelData::PieceStorage& config) {
    StorageBall::fillItemsList(config);
    if (items().size() < COUNT_PIECE) Log::e("НЕ ПОЛНЫЙ КОНФИГ ПИЦЦЫ", storageID());
}

void PizzaBall::initStickers() {
    constexpr double stickerSize = 1;
    for (std::size_t i = 0; i < items().size(); ++i) addSticker(i, stickerSize);
    setRotationAndPositionStikers();
}

// If the pizza is still turning, shows it at its final angle immediately.
void PizzaBall::finishRotation() {
    rt::clock().removeTweens(view_.get());
    view_->setRotation(sectorsTurned_ * ROTATION_ONE_STEP);
    view_->setScale(1);
    setRotationAndPositionStikers();
}

// Each sticker on the pizza shows a topping that is still missing. Places all stickers near the edge of the pizza. Called when
// the pizza is created, and each time it has turned. The name contains a typing error: "stikers" are stickers.
void PizzaBall::setRotationAndPositionStikers() {
    const double pizzaRotation = sectorsTurned_ * ROTATION_ONE_STEP;

    // The layer of the stickers is a part of the pizza and turns with it. Turn the layer back, so that the numbers on the
    // stickers are upright. The layer is now not rotated on the screen.
    stickerLayer_->setRotation(-pizzaRotation);

    // Place each sticker at its slice. The layer no longer turns with the pizza, so add the pizza's rotation to the direction.
    for (std::size_t i = 0; i < items().size(); ++i) {
        StorageSticker& sticker = stickerAt(i);
        rt::clock().removeTweens(&sticker); // rotate() may still be turning the sticker
        sticker.setRotation(0);
        const double direction = START_ROTATION + pizzaRotation + double(i) * ROTATION_ONE_STEP; // from the pizza's centre
        sticker.setPosition(DISTANCE_FROM_CENTER * std::cos(direction), DISTANCE_FROM_CENTER * std::sin(direction));
    }

    // Draw the upper stickers in front of the lower stickers. Otherwise, a sticker would hide the number of the sticker above it.
    stickerLayer_->sortChildren([](const rt::DisplayObject& one, const rt::DisplayObject& other) { return one.y() > other.y(); });
}

// Called after each move of the player. Turns the pizza by one slice, which is an eighth of a full turn.
void PizzaBall::rotate() {
    if (isFrozen()) return; // for example, snow on one of its cells holds the pizza
    finishRotation();       // the previous rotation may still be running

    // The new rotation counts from now on, although the player still sees the animation.
    ++sectorsTurned_;

    // The stickers are parts of the pizza and turn with it. So turn each sticker in the opposite direction to keep it upright.
    for (std::size_t i = 0; i < items().size(); ++i) {
        StorageSticker& sticker = stickerAt(i);
        rt::clock().tween(&sticker, rotationSeconds, rt::Ease::OutBack).rotateTo(sticker.rotation() - ROTATION_ONE_STEP);
    }

    // Turn the pizza. At the same time, it grows and shrinks back. At the end, it steams.
    pulse(rotationSeconds);
    rt::clock()
        .tween(view_.get(), rotationSeconds, rt::Ease::OutBack)
        .rotateTo(view_->rotation() + ROTATION_ONE_STEP)
        .onComplete([this] {
            emitSteam();
            finishRotation(); // sets the exact final angle
        });
}

// Lets the pizza grow and shrink back once.
void PizzaBall::pulse(double seconds) {
    rt::clock().tween(view_.get(), seconds / 2, rt::Ease::OutBack).scaleTo(pulseScale).repeat(2).alternateDirection();
}

void PizzaBall::emitSteam() { ParticleManager::createParticles(*steamOverPizza_, ParticlesPreset::PIZZA_STEAM); }

// Returns the number of the cell that this topping faces. The eight cells around the pizza have the numbers 0 to 7, clockwise.
// When the pizza turns, each topping moves on to the next cell.
int PizzaBall::sectorOfTopping(std::size_t topping) const {
    return (startSectorOfFirstTopping + int(topping) + sectorsTurned_) % COUNT_PIECE;
}

// Returns the index of the topping for which the pizza accepts this piece; nullopt: it does not accept the piece. Each topping
// must come from the cell that it faces.
std::optional<std::size_t> PizzaBall::getItemIndex(int ballType, BubblePosition from) const {
    const int fromNumber = PizzaPattern::getNumberSector(*pos(), from); // -1 if the cell is not beside the pizza
    const bool isChrysalis = ballType == WORM_TRANFORM_2;
    const int toppingType = isChrysalis ? BallType::WORM : ballType; // matched chrysalises turn into a butterfly ("WORM")
    for (std::size_t topping = 0; topping < items().size(); ++topping)
        if (items()[topping].ballType == toppingType && sectorOfTopping(topping) == fromNumber) return topping;
    return {};
}

// Shows a complete topping on the pizza. `item`: the topping's index in items().
void PizzaBall::putItemToStorage(std::size_t item) {
    if (items()[item].requiredLeft > 0) return;
    SoundManager::addPostSound(items()[item].ballType == BallType::WORM ? MSound::UPGRADE_BUTTERFLY : MSound::ADD_COLLECTED_ITEM);
    stuffingItems_->add(
        makeCentredImage(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "ingridients/ingr_" + std::to_string(item + 1))));
    stickerAt(item).setVisible(false);
}

BubbleActionsPack PizzaBall::collectStorage() {
    BubbleActionsPack pack = StorageBall::collectStorage(); // empty if the pizza has already been collected
    for (const BubbleActionPtr& action : pack) action->delay = int(frySeconds * 1000);
    if (!pack.empty()) playFryingAnimation();
    return pack;
}

// Called when the pizza has all its toppings. Shows how it is fried. The pizza also starts to spin, and keeps spinning while it
// flies to the counter.
void PizzaBall::playFryingAnimation() {
    // Fade in the fried dough, in front of the raw dough and behind the toppings.
    const auto fried = makeCentredImage(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "pizza_fried"));
    fried->setAlpha(0);
    view_->addAt(fried, view_->indexOf(*stuffingItems_));
    rt::clock().tween(fried.get(), frySeconds).alphaTo(1);

    // Let the pizza spin, one full turn in each second.
    finishRotation(); // after its last move, the pizza may still be turning
    rt::clock().tween(view_.get(), frySeconds).rotateTo(view_->rotation() + 2 * std::numbers::pi).repeatForever();

    pulse(frySeconds);
    emitSteam();
}

} // namespace hollyfen
