#include "shop/wheel/FortuneWheel.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/sound/SoundManager.h"
#include "data/Booster.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"
#include "shop/ShopParts.h"
#include "social/mail/GiftContentItemView.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace hollyfen {
namespace {

constexpr double fullTurn = 2 * std::numbers::pi;

// Minimum number of sectors, because wider sectors would stick out beyond the wheel's rim. If there are fewer prizes, each prize
// appears several times.
constexpr int minSectorCount = 8;
constexpr const char* sectorPictures[] = {"sector_yellow", "sector_red", "sector_green", "sector_purple"};
constexpr int sectorColourCount = 4;
// At their normal size, this number of prizes fits next to each other on the wheel.
constexpr double prizesThatFitAtNormalSize = 8.5;
constexpr double discRadius = 404, prizeCircleRadius = 372, lampCircleRadius = 440;
constexpr int lampCount = 16;

constexpr double topSpeed = 1.6, speedUpSeconds = 0.5, minTurnsToStop = 1.6, stepSeconds = 1.0 / 60;
// Greatest distance between the place where the wheel stops and the middle of the prize's sector, as a share of the sector's
// width.
constexpr double landingSpread = 0.3;
constexpr double pointerSwingAngle = -0.42, pointerReturnSeconds = 0.16;
constexpr double blinkSeconds = 0.6;

// A fast wheel is drawn blurred. Otherwise, its passing sectors could flash more than three times per second, which can cause a
// seizure.
constexpr double blurStartSpeed = 0.5, fullBlurSpeed = 2; // sectors per second

double fractionOf(double turns) { return turns - std::floor(turns); }
// Returns how far the wheel must turn on until the number of turns is whole.
double distanceToFullTurn(double turns) { return std::ceil(turns) - turns; }

// Returns the picture for a sector of the wheel of fortune. The sectors are yellow, red, green and purple in turn. `sector` is
// the sector's number, which starts at 0.
const char* sectorPicture(int sector, int sectorCount) {
    const int colour = sector % sectorColourCount;
    // The last sector is next to the first one, so they must not both be yellow. This would happen with nine sectors, for
    // example. The last sector is green in this case.
    const bool isLast = sector == sectorCount - 1, hasColourOfFirst = colour == 0;
    return isLast && hasColourOfFirst ? "sector_green" : sectorPictures[colour];
}

// Returns a picture that extends from the centre of the wheel to its rim. `angle` is the picture's direction in radians.
rt::PicturePtr createDiscPart(const char* picture, double angle) {
    const auto made = rt::make<rt::Picture>(textureOf(Root3dAsset::WHEEL_BACK, picture));
    made->setPivot(made->width() / 2, made->height());
    made->setRotation(angle);
    return made;
}

// Places a prize at the rim of the wheel. `angle`: the direction from the wheel's centre to the prize, in radians. The origin of
// `prize` is the centre of the wheel, so setScale() alone would also move the prize towards the centre.
void placeAtRim(rt::DisplayObject& prize, double angle, double scale) {
    // For example, at half the size, the prize must be twice as far from its pivot.
    const double distanceFromPivot = prizeCircleRadius / scale;
    prize.setPivot(0, distanceFromPivot - prizeCircleRadius);
    prize.setScale(scale);
    prize.setRotation(angle);
}

} // namespace

rt::TexturePtr FortuneWheel::prizeTexture(const Prize& prize) {
    constexpr std::pair<int, const char*> heaps[] = {{1000, "packs/cart"}, {200, "packs/barrel"}, {50, "packs/bag"}};
    for (const auto& [gold, picture] : heaps)
        if (prize.isGold() && prize.amount >= gold) return textureOf(Root3dAsset::POPUP_BACK, picture);
    return GiftContentItemView::iconTextureOf(prize.name);
}

std::string FortuneWheel::amountText(const Prize& prize) {
    const auto item = GiftContentItemView::findBooster(prize.name);
    if (item && item->expiresAfterSeconds() > 0) return hollyfen::amountText(*item, prize.amount);
    return (prize.isGold() ? "" : "x") + std::to_string(prize.amount);
}

void FortuneWheel::onCreated() {
    Container::onCreated();
    buildWheelDisc();
    buildLamps();
    disc_->setRotation(fullTurn * fractionOf(wheelRotation_));
}

int FortuneWheel::sectorCount() const {
    const int prizeCount = int(prizes_.size());
    const int repetitions = (minSectorCount + prizeCount - 1) / prizeCount; // minSectorCount / prizeCount, rounded up
    return repetitions * prizeCount;
}

// The sectors pass the pointer in descending order. After each whole turn, sector 0 is at the pointer.
int FortuneWheel::sectorAtThePointer() const {
    const double sectorsUntilSector0 = distanceToFullTurn(wheelRotation_) * sectorCount();
    return int(std::lround(sectorsUntilSector0)) % sectorCount();
}

// Called when the wheel of fortune is created. Builds the disc, which is the part that turns. Each part of the disc covers the
// earlier ones, so the order matters.
void FortuneWheel::buildWheelDisc() {
    disc_ = getChild<rt::Sprite>("disc").add(rt::make<rt::Sprite>());

    // Add the coloured sectors. Each picture extends from the centre to the rim. `sectorWidth` is the width of a sector at the
    // rim. Scale each picture to this width, so that there are no gaps between the sectors.
    const int count = sectorCount();
    const double sectorAngle = fullTurn / count, sectorWidth = 2 * discRadius * std::tan(sectorAngle / 2);
    for (int i = 0; i < count; ++i) {
        const auto sector = disc_->add(createDiscPart(sectorPicture(i, count), i * sectorAngle));
        if (sector->texture()) sector->setScaleX(sectorWidth / sector->localBounds().width);
    }

    // Add a spoke between each pair of sectors.
    for (int i = 0; i < count; ++i) disc_->add(createDiscPart("spoke", (i + 0.5) * sectorAngle));

    // Add a prize to each sector.
    addPrizes(count, sectorAngle);

    // Add a blurred picture of a turning wheel. It is invisible until the wheel turns fast.
    blur_ = disc_->add(rt::make<rt::Picture>(textureOf(Root3dAsset::WHEEL_BACK, "blur")));
    blur_->setName("blur");
    blur_->setPivot(blur_->width() / 2, blur_->height() / 2);
    blur_->setAlpha(0);
}

// Adds a prize to each sector of the wheel of fortune. `count`: the number of sectors. `sectorAngle`: the angle of a sector in
// radians.
void FortuneWheel::addPrizes(int count, double sectorAngle) {
    // If the wheel has more prizes than fit at their normal size, make them smaller.
    const double scale = std::min(1.0, prizesThatFitAtNormalSize / count);
    for (int i = 0; i < count; ++i) {
        // If there are fewer prizes than sectors, start again with the first prize.
        const Prize& prize = prizes_[std::size_t(i) % prizes_.size()];

        // Show the prize's picture and amount.
        const auto view = disc_->add(rt::make<Container>(UIParser::loadLayoutRecord("WheelPrize")));
        showPictureIn(*view, "picture", prizeTexture(prize));
        view->setTextOf("amount", amountText(prize));

        placeAtRim(*view, i * sectorAngle, scale); // in the middle of its sector
    }
}

// Creates the lamps around the wheel of fortune, and lets them blink.
void FortuneWheel::buildLamps() {
    // Place the lamps on a circle, at equal distances.
    lamps_ = getChild<rt::Sprite>("lamps").add(rt::make<rt::Sprite>());
    for (int i = 0; i < lampCount; ++i) {
        const double angle = fullTurn * (i + 0.5) / lampCount; // in radians, clockwise from the top
        const auto lamp = lamps_->add(rt::make<rt::Picture>(textureOf(Root3dAsset::WHEEL_BACK, "lamp")));
        lamp->setPivot(lamp->width() / 2, lamp->height() / 2);
        lamp->setPosition(lampCircleRadius * std::sin(angle), -lampCircleRadius * std::cos(angle));
    }

    // Every second lamp is on. While the wheel stands still, a timer switches between the two halves of the lamps. While the
    // wheel turns, turnTo() does this.
    lightLamps(0);
    rt::clock().everySeconds(blinkSeconds, this, [this, step = 0]() mutable {
        if (speed_ == 0) lightLamps(++step);
    });
}

// Lights every second lamp. The next `step` lights the other lamps.
void FortuneWheel::lightLamps(int step) {
    for (const rt::DisplayObjectPtr& lamp : lamps_->childList()) {
        lamp->setVisible(step % 2 == 0);
        ++step;
    }
}

void FortuneWheel::start() {
    rt::clock().removeTweens(this);
    rt::clock().tween(this, 1).repeatForever().onUpdate([this] {
        speed_ = std::min(topSpeed, speed_ + topSpeed * stepSeconds / speedUpSeconds);
        turnTo(wheelRotation_ + speed_ * stepSeconds);
    });
}

// Called when the server has chosen the player's prize, while the wheel is turning. Lets the wheel slow down and stop at this
// prize. Then calls `stopped`. `prize`: the index of the prize in `prizes_`.
void FortuneWheel::stopAtPrize(std::size_t prize, std::function<void()> stopped) {
    // The wheel may still be speeding up. If so, try again in the next game step, until it has reached its full speed.
    if (speed_ < topSpeed) {
        rt::clock().afterSeconds(stepSeconds, this, [=, this] { stopAtPrize(prize, stopped); });
        return;
    }

    // Choose the place at which the wheel stops. It is in the prize's sector, but not always in the middle. For example, 2.1 is
    // slightly beside the middle of sector 2.
    const double sector = double(prize) + rt::visualRandom().between(-landingSpread, landingSpread);

    // Let the wheel slow down until this place is at the pointer.
    slowDown(turnsUntilSectorIsAtPointer(sector, minTurnsToStop), std::move(stopped));
}

// Returns how far the wheel must turn until a sector is at the pointer. The result is at least `minTurns`. `sector`: the sector's
// number; 2.1 is slightly beside the middle of sector 2
double FortuneWheel::turnsUntilSectorIsAtPointer(double sector, double minTurns) const {
    // After each whole turn, sector 0 is at the pointer. The other sectors are there earlier, for example sector 2 of 8 by a
    // quarter of a turn.
    const double turnsEarlier = sector / sectorCount();

    // After `minTurns`, let the wheel turn on until the sum of its turns and `turnsEarlier` is a whole number.
    return minTurns + distanceToFullTurn(turnsEarlier + wheelRotation_ + minTurns);
}

void FortuneWheel::stopWithoutPrize() {
    const double turnsUntilStop = speed_ / 5;
    slowDown(turnsUntilStop, [] {});
}

// Slows the wheel down until it stops. Then calls `stopped`. `distance`: how far the wheel still turns, as a number of turns.
void FortuneWheel::slowDown(double distance, std::function<void()> stopped) {
    rt::clock().removeTweens(this); // ends the movement at constant speed

    // Calculate how long this takes. The wheel must start with its current speed and then become slower and slower. With the
    // curve below, this takes three times as long as the same distance at constant speed. For example, at 1.6 turns per second, a
    // distance of 1.6 turns takes 3 seconds.
    const double seconds = speed_ > 0 ? 3 * distance / speed_ : 0;

    // Move the wheel. `t` increases from 0 to 1 during this time. The part (1 - t)³ of the distance is still left.
    const double end = wheelRotation_ + distance;
    const auto moveTo = [this, distance, end](double t) { turnTo(end - distance * std::pow(1 - t, 3)); };
    const auto start = [] { return 0.0; }; // the first value of `t`
    rt::clock().tween(this, seconds).to(start, moveTo, 1).onComplete([this, stopped] {
        speed_ = 0;
        stopped();
    });
}

// Called in every game step while the wheel turns. `turns`: the wheel's new position, as a number of clockwise turns.
void FortuneWheel::turnTo(double turns) {
    const int previousSector = sectorAtThePointer(); // the sector at the pointer before this step

    // Blur the wheel if it is fast. The picture `blur_` is invisible at up to 0.5 sectors per second. It is fully visible from 2
    // sectors per second.
    const double sectorsPerSecond = (turns - wheelRotation_) * sectorCount() / stepSeconds;
    blur_->setAlpha(std::clamp((sectorsPerSecond - blurStartSpeed) / (fullBlurSpeed - blurStartSpeed), 0.0, 1.0));

    // Turn the disc.
    wheelRotation_ = turns;
    disc_->setRotation(fullTurn * fractionOf(turns)); // whole turns make no difference

    // The rest is only necessary if the next sector has reached the pointer.
    if (sectorAtThePointer() == previousSector) return;
    SoundManager::playSound(MSound::WHEEL_TICK);

    // Let the lamps blink, but only three times per turn, so that they do not flicker.
    const int thirdsOfTurn = int(turns * 3);
    lightLamps(thirdsOfTurn); // changes nothing if this number is the same as before

    // The sector also pushes the pointer aside. Then the pointer swings back.
    rt::DisplayObject& pointer = getChild("pointer");
    rt::clock().removeTweens(&pointer);
    pointer.setRotation(pointerSwingAngle);
    rt::clock().tween(&pointer, pointerReturnSeconds, rt::Ease::OutQuad).rotateTo(0);
}

} // namespace hollyfen
