#include "level/boosters/BoosterCursorView.h"

#include "base/Dim.h"
#include "data/ShopListItems.h"
#include "level/boosters/SkelLocust.h"
#include "level/boosters/SkelWand.h"

namespace hollyfen {

namespace {
constexpr double locustAbove = 20, locustScale = 0.8;
constexpr double glideSeconds = 0.2;

rt::Weak<SkelObject> hovering;
} // namespace

BoosterCursorView::BoosterCursorView(const Booster& booster) : booster_(booster.number()) {}

rt::SpritePtr BoosterCursorView::makeFigure(int booster, double ahead) {
    std::shared_ptr<SkelObject> figure;
    if (booster == ShopListItems::BOOST_PICK) {
        figure = rt::make<SkelWand>();
    } else if (booster == ShopListItems::BOOST_LOCUST) {
        figure = rt::make<SkelLocust>();
        figure->setPosition(ahead, -locustAbove);
    } else {
        return nullptr;
    }
    hovering = figure.get();
    figure->playState(SkelObject::SHOW, [figure = figure.get()] { figure->playState(SkelObject::IDLE); });
    auto holder = rt::make<rt::Sprite>();
    holder->add(figure);
    return holder;
}

void BoosterCursorView::morphInto(SkelObject& actor) {
    if (!hovering || !hovering->onStage()) return;
    const rt::Point place = actor.position();
    const double scale = actor.scaleX();
    actor.setMatrix(hovering->matrixTo(*actor.parent()));
    rt::clock().tween(&actor, glideSeconds, rt::Ease::OutQuad).moveTo(place.x, place.y).scale(scale);
}

void BoosterCursorView::created() {
    setTouchable(false);
    if (const rt::SpritePtr figure = makeFigure(booster_, LOCUST_AHEAD * Dim::scale()))
        add(figure)->setScale(Dim::scale() * (booster_ == ShopListItems::BOOST_LOCUST ? locustScale : 1));
}

} // namespace hollyfen
