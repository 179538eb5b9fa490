#include "level/cells/SpiderCell.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "level/LevelPictures.h"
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

rt::TexturePtr webTexture() { return textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, SpiderWebCell::PICTURE); }

} // namespace

void SpiderCell::onCreated() {
    const auto group = add(rt::make<rt::Sprite>());
    group->setScale(atlasScale);
    group->setPosition(cellSize / 2, cellSize / 2);
    group->add(makeCentredPicture(webTexture(), {}, nestScale));
    spider_ = group->add(rt::make<rt::Sprite>());
    walkClip_ = spider_->add(rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "spider/move/"), walkFrameRate));
    walkClip_->setPivot(walkClip_->width() / 2, walkClip_->height() / 2);
    walkClip_->setRotation(std::numbers::pi); // the frames show the spider with its head down
    walkClip_->stop();
    rt::clock().add(*walkClip_);
    PivotPoint::setToPoint(*this, group->position());
}

void SpiderCell::setDirection(int degrees) {
    if (degrees == direction_) return;
    direction_ = degrees;
    spider_->setRotation(toRadians(degrees));
}

void SpiderCell::throwWebInDirection(int degrees, std::vector<BubbleCell*> targets, ThrowCallback complete) {
    const int turn = shortestTurn(direction_, degrees);
    direction_ = degrees;
    const double turnSeconds = std::abs(turn) / degreesPerSecond;
    walkClip_->goToFrame(0);
    walkClip_->setLoop(true);
    walkClip_->play(); // until the spider has turned
    rt::clock().tween(spider_.get(), turnSeconds).rotateTo(spider_->rotation() + toRadians(turn));
    // `complete` must be called even if the spider is removed in the meantime. So the field owns the two timers, not the spider.
    BubbleField* const field = BubbleField::getInstance();
    const auto onTurned = [field, self = sharedPointer<SpiderCell>(), targets = std::move(targets),
                           complete = std::move(complete)] {
        if (!self->isDisposed()) {
            self->walkClip_->setLoop(false); // the spider stops walking at the end of the clip
            for (BubbleCell* target : targets) self->throwWeb(*target);
        }
        const auto onWebsLanded = [self, complete] { complete(*self); };
        rt::clock().afterSeconds(throwSeconds, field, onWebsLanded);
    };
    rt::clock().afterSeconds(turnSeconds, field, onTurned);
}

// Lets a web fly to the cell. When it has arrived, the cell gets its web, and the flying web fades.
void SpiderCell::throwWeb(BubbleCell& target) {
    rt::Sprite& layer = BubbleField::getInstance()->layerBalls();
    const rt::Point head = spider_->convertPoint({0, spider_->localBounds().y}, layer), end = target.getCenterPoint();
    const double scaleAtTarget = (end - head).length() * scalePerPixel; // the farther the web flies, the larger it becomes
    rt::Picture* const web = layer.add(makeCentredPicture(webTexture(), head, startScale)).get();
    rt::clock().tween(web, throwSeconds).rotateTo(std::numbers::pi);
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
