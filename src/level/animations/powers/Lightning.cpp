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

constexpr double cellSize = BaseBall::SIZE;
constexpr double sparkScaleY = 0.75; // vertical scale of a spark when it appears
constexpr double splashStartScale = 0.1, splashEndScale = 0.2, splashSeconds = 0.15;

rt::TexturePtr effectTexture(const char* name) { return textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, name); }
rt::Point cellCentre(BubblePosition at) { return {(at.x + 0.5) * cellSize, (at.y + 0.5) * cellSize}; }
double distance(BubblePosition a, BubblePosition b) { return (cellCentre(a) - cellCentre(b)).length(); }

double randomFlickerValue() { return 0.5 + 0.25 * rt::visualRandom().fraction(); }

// The sparks that lightning leaves on a piece. They disappear when the piece is removed from the stage.
class ChargeSparks : public rt::Picture {
public:
    using Picture::Picture;

protected:
    void onCreated() override {
        on(FRAME, this, &ChargeSparks::flicker);
        on(REMOVED_FROM_STAGE, this, &ChargeSparks::dispose);
    }

private:
    void flicker() {
        if (rt::visualRandom().chance(0.5))
            setScaleX(-scaleX());
        else
            setScaleY(-scaleY());
        setAlpha(randomFlickerValue());
    }
};

void addChargeSparks(BaseBall& piece) {
    const rt::TexturePtr texture = effectTexture("spark");
    if (!texture || !piece.isPrimitive() || piece.childNamed("charge")) return;
    const auto picture = rt::make<ChargeSparks>(texture);
    picture->setName("charge");
    picture->setPivot(texture->width() / 2, texture->height() / 2);
    picture->setPosition(cellSize / 2, cellSize / 2);
    picture->setScaleX(cellSize / texture->width());
    picture->setScaleY(sparkScaleY * cellSize / texture->height());
    picture->setTouchable(false);
    piece.add(picture);
}

} // namespace

// The lightning spreads from the emitter to the targets, nearest target first. It jumps to each target from the nearest cell that
// it has already reached.
Lightning::Lightning(BubblePosition emitter, std::vector<BubblePosition> targets) {
    std::ranges::stable_sort(targets, {}, [&](BubblePosition at) { return distance(emitter, at); });
    std::vector<BubblePosition> reached{emitter};
    for (const BubblePosition target : targets) {
        const auto nearest = std::ranges::min_element(reached, {}, [&](BubblePosition at) { return distance(at, target); });
        links_.push_back({*nearest, target});
        reached.push_back(target);
    }
}

void Lightning::strike(BubbleField& field) {
    setTouchable(false);
    for (const Link& link : links_) {
        drawSpark(link);
        const BubbleCell& struck = field.getCellByPosition(link.to);
        if (struck.ball() && !struck.isFrozen()) addChargeSparks(*struck.ball());
    }
    field.add(sharedPointer());
    on(FRAME, this, &Lightning::flicker);
    rt::timers().afterMilliseconds(LIFE_TIME, this, [this] { dispose(); });
}

// Draws a spark between two cells, and a splash of light in the struck cell. Both are removed together with this object.
void Lightning::drawSpark(const Link& link) {
    const rt::Point from = cellCentre(link.from), to = cellCentre(link.to), way = to - from;
    if (const rt::TexturePtr texture = effectTexture("splash")) {
        const auto splash = makeCentredPicture(texture, to, splashStartScale);
        addAt(splash, 0);
        rt::clock()
            .tween(splash.get(), splashSeconds, rt::Ease::OutQuad)
            .scaleTo(0.5 + 0.5 * rt::visualRandom().fraction())
            .onComplete([splash = splash.get()] { rt::clock().tween(splash, splashSeconds).scaleTo(splashEndScale).alphaTo(0); });
    }
    if (const rt::TexturePtr texture = effectTexture("spark")) {
        const auto spark = add(makeCentredPicture(texture, from + way * 0.5));
        spark->setScaleX(way.length() / texture->width());
        spark->setScaleY(sparkScaleY);
        spark->setRotation(std::atan2(way.y, way.x));
        sparks_.push_back(spark); // flicker() mirrors the sparks, but not the splashes
    }
}

// Mirrors each spark at random: either from left to right, or from top to bottom with a new height.
void Lightning::flicker() {
    for (const rt::PicturePtr& spark : sparks_) {
        if (rt::visualRandom().chance(0.5))
            spark->setScaleX(-spark->scaleX());
        else
            spark->setScaleY(spark->scaleY() > 0 ? -randomFlickerValue() : randomFlickerValue());
    }
}

} // namespace hollyfen
