#include "level/cells/SpiderCell.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BallImage.h"
#include "level/cells/SpiderWebCell.h"
#include "level/field/BubbleField.h"

#include <numbers>

namespace hollyfen {

namespace {

constexpr double cellSize = FieldMeasures::CELL_SIZE, atlasScale = 1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN;
constexpr double nestScale = 1.1, walkFrameRate = 30;
constexpr double degreesPerSecond = 180;

// The animation of a thrown web lasts `throwSeconds`. During the first 80 % of this time (`flightShare`), the web flies to its
// target. After that, it fades.
constexpr double throwSeconds = 0.7, flightShare = 0.8;
constexpr double startScale = 0.1 * atlasScale;
constexpr double scalePerPixel =
    2 * atlasScale / (7 * cellSize); // after a flight over seven cells, a web is twice as large as usual

double toRadians(int degrees) { return degrees * std::numbers::pi / 180; }

// Returns the angle of the shortest turn between two directions, in degrees. The angle is positive for a clockwise turn and for a
// half turn.
int shortestTurn(int from, int to) {
    const int turn = to < from ? to - from + 360 : to - from;
    return turn > 180 ? turn - 360 : turn;
}

rt::TexturePtr spiderWebTexture() { return textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, SpiderWebCell::SPIDER_WEB_TEXTURE); }

} // namespace

// Called when a spider appears on a cell. Creates its pictures: a nest, and the spider in front of it.
void SpiderCell::onCreated() {
    // Create a container in the middle of the cell. The textures are larger than the pictures in the game, so make it smaller.
    const auto group = add(rt::make<rt::Sprite>());
    group->setScale(atlasScale);
    group->setPosition(cellSize / 2, cellSize / 2);

    // Add the nest, which is a web.
    group->add(makeCentredPicture(spiderWebTexture(), {}, nestScale));

    // Add the spider. Its head points up. setDirection() later rotates `spider_`, so the clip is inside this sprite.
    spider_ = group->add(rt::make<rt::Sprite>());
    walkClip_ = spider_->add(rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "spider/move/"), walkFrameRate));
    walkClip_->setPivot(walkClip_->width() / 2, walkClip_->height() / 2);
    walkClip_->setRotation(std::numbers::pi); // the pictures show the spider with its head down

    // The spider stands still until it turns.
    walkClip_->stop();
    rt::clock().add(*walkClip_); // play() needs this later

    PivotPoint::setToPoint(*this, group->position()); // this object scales around the middle of the cell
}

void SpiderCell::setDirection(int degrees) {
    if (degrees == direction_) return;
    direction_ = degrees;
    spider_->setRotation(toRadians(degrees));
}

// Called when it is the spider's turn to throw webs. Three things happen one after another:
// - The spider turns to this direction.
// - It throws a web at each target.
// - When the webs have landed, `complete` is called, and the turn continues.
//
// The spider may be removed in the meantime. Then it throws no webs, but `complete` is still called.
void SpiderCell::throwWebInDirection(int degrees, std::vector<BubbleCell*> targets, ThrowCallback complete) {
    // Calculate how far and how long the spider must turn.
    const int turn = shortestTurn(direction_, degrees);
    direction_ = degrees;
    const double turnSeconds = std::abs(turn) / degreesPerSecond;

    // Let the spider turn. Meanwhile, its legs move: the clip is repeated until `onTurned` stops it.
    walkClip_->goToFrame(0);
    walkClip_->setLoop(true);
    walkClip_->play();
    rt::clock().tween(spider_.get(), turnSeconds).rotateTo(spider_->rotation() + toRadians(turn));

    // This function is called when the spider has turned. `self` keeps this object in memory until the end, even if the spider is
    // removed.
    BubbleField* const field = BubbleField::getInstance();
    const auto onTurned = [field, self = sharedPointer<SpiderCell>(), targets = std::move(targets),
                           complete = std::move(complete)] {
        if (!self->isDisposed()) {
            self->walkClip_->setLoop(false); // the legs stop at the end of the clip
            for (BubbleCell* target : targets) self->throwWeb(*target);
        }

        // Wait until the webs have landed.
        const auto onWebsLanded = [self, complete] { complete(*self); };
        rt::clock().afterSeconds(throwSeconds, field, onWebsLanded);
    };

    // Call `onTurned` when the spider has turned. A timer ends when its owner is removed. So both timers belong to the field,
    // which exists until the end of the level.
    rt::clock().afterSeconds(turnSeconds, field, onTurned);
}

// Called when the spider throws a web at a cell. Shows how the web flies there. When it arrives, a web covers the cell, so that
// the player cannot move the piece in it.
void SpiderCell::throwWeb(BubbleCell& target) {
    // The web flies from the spider's head to the middle of the cell. The farther it flies, the larger it becomes.
    rt::Sprite& layer = BubbleField::getInstance()->layerBalls();
    const rt::Point head = spider_->localToOther({0, spider_->localBounds().y}, layer), end = target.getCenterPoint();
    const double scaleAtTarget = (end - head).length() * scalePerPixel;

    // Create a small web at the head. It makes half a turn during its flight.
    rt::Picture* const web = layer.add(makeCentredPicture(spiderWebTexture(), head, startScale)).get();
    rt::clock().tween(web, throwSeconds).rotateTo(std::numbers::pi);

    // Let the web fly and grow. When the web arrives, the cell gets its own web. The flying web changes to the size of the cell's
    // web and fades.
    rt::clock()
        .tween(web, throwSeconds * flightShare, rt::Ease::OutQuad)
        .moveTo(end.x, end.y)
        .scaleTo(scaleAtTarget)
        .onComplete([web, &target] {
            target.changeCellType(CellType::SPIDER_WEB);
            rt::clock().tween(web, throwSeconds * (1 - flightShare)).scaleTo(atlasScale).alphaTo(0).onComplete([web] {
                web->dispose();
            });
        });
}

} // namespace hollyfen
