#include "level/boosters/BoosterCursorView.h"

#include "base/Dim.h"
#include "data/ShopListItems.h"
#include "level/boosters/SkelLocust.h"
#include "level/boosters/SkelWand.h"

namespace hollyfen {

namespace {
constexpr double locustOffsetUp = 20, locustScale = 0.8;
constexpr double glideSeconds = 0.2;

// The figure that makeCursorAnimation() has created most recently.
rt::Weak<SkelObject> latestCursorAnimation;
} // namespace

BoosterCursorView::BoosterCursorView(const Booster& booster) : boosterId_(booster.numericId()) {}

// Called when the player selects a booster, a tool that they use on a cell. Two boosters have an animated figure as their cursor:
// the magic wand and the locust. Creates this figure. Returns null for all other boosters. `locustAhead`: moves the locust to the
// right by this many pixels.
rt::SpritePtr BoosterCursorView::makeCursorAnimation(int booster, double locustAhead) {
    std::shared_ptr<SkelObject> figure;
    if (booster == ShopListItems::BOOST_PICK) { // the "pick" looks like a magic wand
        figure = rt::make<SkelWand>();
    } else if (booster == ShopListItems::BOOST_LOCUST) {
        figure = rt::make<SkelLocust>();
        figure->setPosition(locustAhead, -locustOffsetUp);
    } else {
        return nullptr;
    }

    // Remember the figure. When the player uses the booster, slideInFromCursor() lets the booster's animation begin at the place
    // of this figure. `latestCursorAnimation` becomes null by itself when the figure is destroyed.
    latestCursorAnimation = rt::Weak(figure.get());

    // Let the figure appear. Then it moves a little while it waits.
    figure->playState(SkelObject::SHOW, [figure = figure.get()] { figure->playState(SkelObject::IDLE); });

    // Put the figure into a sprite. The caller can move and scale the sprite without changing the figure's own position.
    auto holder = rt::make<rt::Sprite>();
    holder->add(figure);
    return holder;
}

void BoosterCursorView::slideInFromCursor(SkelObject& actor) {
    if (!latestCursorAnimation || !latestCursorAnimation->isOnStage()) return;
    const rt::Point endPosition = actor.position();
    const double endScale = actor.scaleX();
    actor.setMatrix(latestCursorAnimation->matrixTo(*actor.parent())); // places the actor exactly over the cursor's figure
    rt::clock().tween(&actor, glideSeconds, rt::Ease::OutQuad).moveTo(endPosition.x, endPosition.y).scaleTo(endScale);
}

void BoosterCursorView::onCreated() {
    setTouchable(false);
    const rt::SpritePtr figure = makeCursorAnimation(boosterId_, LOCUST_OFFSET_X * Dim::shortToLongSideRatio());
    if (!figure) return;
    add(figure);
    figure->setScale(Dim::shortToLongSideRatio() * (boosterId_ == ShopListItems::BOOST_LOCUST ? locustScale : 1));
}

} // namespace hollyfen
