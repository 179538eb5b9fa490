#include "level/mechanics/BossShot.h"

#include "assets/Root3dAsset.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/AtlasTextures.h"
#include "level/animations/mushroom/MushroomBlast.h"
#include "level/balls/BallCreator.h"
#include "level/balls/BallImage.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/cells/CloudCell.h"
#include "level/cells/SwampCell.h"
#include "level/field/BubbleField.h"
#include "runtime/anim/Clock.h"

#include <cmath>
#include <numbers>

namespace hollyfen {

namespace {

constexpr double startScale = 0.2, sporeCloudScale = 0.7, startRotation = -std::numbers::pi / 4;
constexpr double maxFlightSeconds = 0.8; // for a flight over DISTANCE_TO_LAST_CELL; shorter flights take less time
constexpr double curveControlY = -50;    // y of the flight curve's control point, above the field
constexpr double trailAlpha = 0.6, trailSeconds = 2;
constexpr double cloudScale = 0.4, cloudAlpha = 0.8;
constexpr rt::Point sporesOffset{40, 30}; // relative to the cell
constexpr double removalSeconds = 0.2;

rt::DisplayObjectPtr makeAtlasPicture(const char* atlas, const char* name) {
    return rt::make<rt::Picture>(textureOf(atlas, name));
}

} // namespace

// The boss of a level throws obstacles onto the field. Returns the picture that shows the obstacle during its flight.
rt::DisplayObjectPtr BossShot::makePicture() const {
    switch (kind_) {
    case Kind::RedFlower: return makeAtlasPicture(Root3dAsset::ATLAS_CRYSTALS_MAIN, "flowerRed_1_idle");
    case Kind::StoneFlower: return makeAtlasPicture(Root3dAsset::ATLAS_CRYSTALS_MAIN, "flower_1_idle");
    case Kind::Leaves: return makeAtlasPicture(Root3dAsset::ATLAS_CRYSTALS_MAIN, "leaves_1");
    case Kind::Web: return makeAtlasPicture(Root3dAsset::ATLAS_CRYSTALS_MAIN, "web/web");
    case Kind::SporeCloud: return makeAtlasPicture(Root3dAsset::ATLAS_PARTICLES, "mushroom/cloudOfMushroom"); // removes a piece
    case Kind::Swamp: return rt::make<SwampCell>();
    case Kind::Cloud: return rt::make<CloudCell>(CellType::CLOUD_1);
    case Kind::CherryBomb: break; // created below
    }

    // Show a cherry bomb like those on the field, but without the number of moves until it explodes.
    const auto bomb = std::static_pointer_cast<CherryBombBall>(BallCreator::createBall(obstacleCode_));
    bomb->hideCountdownTimer();
    return bomb;
}

// Returns the scale of the image at the end of its flight. The image is then as large as the obstacle that replaces it.
double BossShot::endScale() const {
    switch (kind_) {
    case Kind::SporeCloud: return sporeCloudScale;
    case Kind::Swamp:
    case Kind::CherryBomb: return 1;
    default: return 1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN;
    }
}

// Adds a small picture of the thrown obstacle in front of the field. Used for the flying obstacle, and for the trail that it
// leaves behind.
rt::DisplayObjectPtr BossShot::addPicture(rt::Point at, double rotation) const {
    const rt::DisplayObjectPtr picture = field_.addChildOnTop(makePicture());
    picture->setTouchable(false);
    picture->setPivot(0, 0); // the top left corner, because the flight ends at the top left corner of the cell
    picture->setPosition(at.x, at.y);
    picture->setScale(startScale);
    picture->setRotation(rotation);
    return picture;
}

// Called when the boss has swung his arm. Throws the obstacle at its cell. `stagePoint`: the position of the boss's hand on the
// stage.
void BossShot::launch(rt::Point stagePoint) {
    const rt::Point start = field_.layerTop().toLocal(stagePoint); // the same point in all layers of the field

    // Show a small cloud at the point from which the boss throws.
    const auto cloud = field_.layerBalls().add(rt::make<MushroomBlastCloud>());
    cloud->setPosition(start.x, start.y);
    cloud->setScale(cloudScale);
    cloud->setAlpha(cloudAlpha);
    cloud->start();
    SoundManager::playSound(MSound::ZHELTOK_SHOT);

    // Let the obstacle fly to its cell.
    flyToCellFrom(start);
}

// Lets the thrown obstacle fly along a curve from `start` to its cell. All points are relative to the top left corner of the
// field.
void BossShot::flyToCellFrom(rt::Point start) {
    picture_ = addPicture(start, startRotation);

    // The flight ends at the top left corner of the cell. `control` lies above the field and bends the path upwards.
    const rt::Point end = cell_.getZeroPoint(), control{end.x / 2, curveControlY};

    // The duration depends on the distance: 0.8 s for 767 pixels, and 0.4 s for half this distance.
    const double distance = std::floor((end - start).length());
    const double seconds = maxFlightSeconds * distance / DISTANCE_TO_LAST_CELL;

    // During the flight, the picture grows and turns upright.
    rt::Tween& flight = rt::clock().tween(picture_.get(), seconds, rt::Ease::InOutQuad).scaleTo(endScale()).rotateTo(0);

    // In each frame, move the picture along a quadratic Bézier curve. `t` grows from 0 to 1 during the flight.
    // callbackWhileAlive() prevents the call if this shot has been destroyed, for example because the level was closed.
    flight.onUpdate(callbackWhileAlive([this, &flight, start, control, end] {
        leaveTrail();
        const double t = flight.progress(), rest = 1 - t;
        const rt::Point at = start * (rest * rest) + control * (2 * rest * t) + end * (t * t);
        picture_->setPosition(at.x, at.y);
    }));

    // At the end of the flight, put the obstacle into the cell.
    flight.onComplete(this, [this] { onShootTraectoryComplete(); });
}

// Leaves a copy of the image at its current position. The copy slowly fades.
void BossShot::leaveTrail() {
    rt::DisplayObject* const copy = addPicture(picture_->position(), picture_->rotation()).get();
    copy->setAlpha(trailAlpha);
    field_.layerTop().swapChildren(*copy, *picture_); // keeps the flying image in front of its trail
    rt::clock().tween(copy, trailSeconds, rt::Ease::OutQuad).alphaTo(0).scaleTo(endScale()).onComplete([copy] {
        copy->dispose();
    });
}

// Called when the thing that the boss has thrown reaches its cell. Puts an obstacle into the cell, or removes the piece in the
// cell.
void BossShot::onShootTraectoryComplete() {
    picture_->dispose(); // the flying picture
    SoundManager::playSound(MSound::ZHELTOK_SHOT_IMPACT);
    if (kind_ == Kind::SporeCloud) return removePiece(); // also calls reportCompletionAndShutDown(), usually after an animation

    if (kind_ == Kind::CherryBomb) {
        // A cherry bomb replaces the piece in the cell. The player has ten moves to collect the bomb.
        const BallPtr bomb = field_.addBall(cell_.x, cell_.y, obstacleCode_);
        static_cast<CherryBombBall&>(*bomb).setCountdownTime(CHERRY_BOMB_TIMER_MIN);
    } else {
        // All other obstacles, such as a spider's web, change the cell itself.
        cell_.changeCellType(obstacleCode_);
    }

    // End this shot. Now the boss throws the next one, or the pieces fall.
    reportCompletionAndShutDown();
}

// A boss can throw a cloud of spores at a cell. Called when the cloud has reached the cell. It removes the piece in this cell.
void BossShot::removePiece() {
    // If the piece has disappeared during the flight, only tell the level that the shot has ended.
    if (!cell_.ball()) return reportCompletionAndShutDown();

    // Show the spores in front of the piece.
    const auto spores = field_.layerBalls().add(rt::make<MushroomBlastSpores>());
    const rt::Point at = cell_.getZeroPoint() + sporesOffset;
    spores->setPosition(at.x, at.y);
    spores->start();

    // Fade the piece out.
    rt::clock().tween(cell_.ball().get(), removalSeconds, rt::Ease::OutQuad).alphaTo(0);

    // Then remove the piece and end the shot. Use a timer, not the tween's onComplete(). If another effect removes the piece
    // first, onComplete() is not called, and the turn would wait forever.
    rt::clock().afterSeconds(removalSeconds, this, [this] {
        cell_.clearFromBall();
        reportCompletionAndShutDown();
    });
}

} // namespace hollyfen
