#include "level/animations/powers/Lightning.h"

#include "assets/Root3dAsset.h"
#include "level/LevelPictures.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Random.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

namespace {

constexpr double cell = BaseBall::SIZE;
constexpr double sparkHeight = 0.75; // vertical scale of a spark when it appears
constexpr double splashStart = 0.1, splashEnd = 0.2, splashSeconds = 0.15;

rt::TexturePtr effect(const char* name) { return textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, name); }
rt::Point centreOf(BubblePosition at) { return {(at.x + 0.5) * cell, (at.y + 0.5) * cell}; }
double distance(BubblePosition a, BubblePosition b) { return (centreOf(a) - centreOf(b)).length(); }

double randomHeight() { return 0.5 + 0.25 * rt::visualRandom().unit(); }

// The sparks that lightning leaves on a piece. They disappear when the piece is removed from the stage.
class Charge : public rt::Picture {
public:
    using Picture::Picture;

protected:
    void created() override {
        on(FRAME, this, &Charge::flicker);
        on(REMOVED_FROM_STAGE, this, &Charge::dispose);
    }

private:
    void flicker() {
        if (rt::visualRandom().chance(0.5))
            setScaleX(-scaleX());
        else
            setScaleY(-scaleY());
        setAlpha(randomHeight());
    }
};

void charge(BaseBall& piece) {
    const rt::TexturePtr texture = effect("spark");
    if (!texture || !piece.isPrimitive() || piece.childNamed("charge")) return;
    const auto picture = rt::make<Charge>(texture);
    picture->setName("charge");
    picture->setPivot(texture->width() / 2, texture->height() / 2);
    picture->setPosition(cell / 2, cell / 2);
    picture->setScaleX(cell / texture->width());
    picture->setScaleY(sparkHeight * cell / texture->height());
    picture->setTouchable(false);
    piece.add(picture);
}

} // namespace

Lightning::Lightning(BubblePosition emitter, std::vector<BubblePosition> targets) {
    std::ranges::stable_sort(targets, {}, [&](BubblePosition at) { return distance(emitter, at); });
    std::vector<BubblePosition> reached{emitter};
    for (const BubblePosition target : targets) {
        links_.push_back(
            {*std::ranges::min_element(reached, {}, [&](BubblePosition at) { return distance(at, target); }), target});
        reached.push_back(target);
    }
}

void Lightning::strike(BubbleField& field) {
    setTouchable(false);
    for (const Link& link : links_) {
        drawSpark(link);
        const BubbleCell& struck = field.getCellByPosition(link.to);
        if (struck.ball() && !struck.isFrozen()) charge(*struck.ball());
    }
    field.add(shared());
    on(FRAME, this, &Lightning::flicker);
    rt::timers().after(LIFE_TIME, this, [this] { dispose(); });
}

void Lightning::drawSpark(const Link& link) {
    const rt::Point from = centreOf(link.from), to = centreOf(link.to), way = to - from;
    if (const rt::TexturePtr texture = effect("splash")) {
        const auto splash = centredPicture(texture, to, splashStart);
        addAt(splash, 0);
        rt::clock()
            .tween(splash.get(), splashSeconds, rt::Ease::OutQuad)
            .scale(0.5 + 0.5 * rt::visualRandom().unit())
            .onComplete([splash = splash.get()] { rt::clock().tween(splash, splashSeconds).scale(splashEnd).alpha(0); });
    }
    if (const rt::TexturePtr texture = effect("spark")) {
        const auto spark = add(centredPicture(texture, from + way * 0.5));
        spark->setScaleX(way.length() / texture->width());
        spark->setScaleY(sparkHeight);
        spark->setRotation(std::atan2(way.y, way.x));
        sparks_.push_back(spark);
    }
}

void Lightning::flicker() {
    for (const rt::PicturePtr& spark : sparks_) {
        if (rt::visualRandom().chance(0.5))
            spark->setScaleX(-spark->scaleX());
        else
            spark->setScaleY(spark->scaleY() > 0 ? -randomHeight() : randomHeight());
    }
}

} // namespace hollyfen
