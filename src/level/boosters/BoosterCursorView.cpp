#include "level/boosters/BoosterCursorView.h"

#include "base/Dim.h"
#include "data/ShopListItems.h"
#include "level/boosters/SkelLocust.h"
#include "level/boosters/SkelWand.h"

namespace hollyfen {

namespace {
constexpr double locustOffsetUp = 20, locustScale = 0.8;
constexpr double glideSeconds = 0.2;

rt::Weak<SkelObject> cursorFigure;
} // namespace

BoosterCursorView::BoosterCursorView(const Booster& booster) : boosterNumber_(booster.numericId()) {}

rt::SpritePtr BoosterCursorView::makeFigure(int booster, double ahead) {
    std::shared_ptr<SkelObject> figure;
    if (booster == ShopListItems::BOOST_PICK) {
        figure = rt::make<SkelWand>();
    } else if (booster == ShopListItems::BOOST_LOCUST) {
        figure = rt::make<SkelLocust>();
        figure->setPosition(ahead, -locustOffsetUp);
    } else {
        return nullptr;
    }
    cursorFigure = figure.get();
    figure->playState(SkelObject::SHOW, [figure = figure.get()] { figure->playState(SkelObject::IDLE); });
    auto holder = rt::make<rt::Sprite>();
    holder->add(figure);
    return holder;
}

void BoosterCursorView::animateFromCursor(SkelObject& actor) {
    if (!cursorFigure || !cursorFigure->isOnStage()) return;
    const rt::Point place = actor.position();
    const double scale = actor.scaleX();
    actor.setMatrix(cursorFigure->matrixTo(*actor.parent()));
    rt::clock().tween(&actor, glideSeconds, rt::Ease::OutQuad).moveTo(place.x, place.y).scaleTo(scale);
}

void BoosterCursorView::onCreated() {
    setTouchable(false);
    if (const rt::SpritePtr figure = makeFigure(boosterNumber_, LOCUST_OFFSET_X * Dim::shortToLongSideRatio()))
        add(figure)->setScale(Dim::shortToLongSideRatio() * (boosterNumber_ == ShopListItems::BOOST_LOCUST ? locustScale : 1));
}

} // namespace hollyfen
