#include "level/animations/powers/Lightning.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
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

// Called when lightning has struck a piece. Shows sparks on the piece until it is collected.
void addChargeSparks(BaseBall& piece) {
    // Only plain vegetables get sparks, and each of them only once. The name "charge" marks the picture of the sparks.
    const rt::TexturePtr texture = effectTexture("spark");
    if (!texture || !piece.isPrimitive() || piece.childNamed("charge")) return;

    // Add the picture to the piece. It is as wide as the piece and a little less high.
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

// Called when a super aubergine takes effect. Plans the way of its lightning to the cells in `targets`. `emitter`: the cell of
// the aubergine. strike() then shows the lightning.
Lightning::Lightning(BubblePosition emitter, std::vector<BubblePosition> targets) {
    // The lightning reaches the nearest targets first.
    std::ranges::stable_sort(targets, {}, [&](BubblePosition at) { return distance(emitter, at); });

    // It jumps to each target from the nearest cell that it has already reached. Store each jump in `cellLinks_`.
    std::vector<BubblePosition> reached{emitter};
    for (const BubblePosition target : targets) {
        const auto nearest = std::ranges::min_element(reached, {}, [&](BubblePosition at) { return distance(at, target); });
        cellLinks_.push_back({*nearest, target});
        reached.push_back(target);
    }
}

// Shows lightning that jumps from cell to cell, and lets it disappear after a moment.
void Lightning::strike(BubbleField& field) {
    setTouchable(false);

    // Draw each jump, and leave sparks on the piece that was struck. A frozen piece gets no sparks.
    for (const Link& link : cellLinks_) {
        drawSpark(link);
        const BubbleCell& struck = field.getCellByPosition(link.to);
        if (struck.ball() && !struck.isFrozen()) addChargeSparks(*struck.ball());
    }

    // Show the lightning in front of the pieces. It flickers in every game step until it disappears.
    field.add(sharedPointer());
    on(FRAME, this, &Lightning::flicker);
    rt::timers().afterMilliseconds(LIFE_TIME, this, [this] { dispose(); });
}

// Draws one jump of the lightning: a long spark from one cell to the next, and a splash of light in the cell that was struck.
// `link`: the two cells.
void Lightning::drawSpark(const Link& link) {
    const rt::Point from = cellCentre(link.from), to = cellCentre(link.to), way = to - from;

    // Draw the splash behind the sparks. It grows, and then shrinks and fades.
    if (const rt::TexturePtr texture = effectTexture("splash")) {
        const auto splash = makeCentredPicture(texture, to, splashStartScale);
        addAt(splash, 0);
        rt::clock()
            .tween(splash.get(), splashSeconds, rt::Ease::OutQuad)
            .scaleTo(0.5 + 0.5 * rt::visualRandom().fraction())
            .onComplete([splash = splash.get()] { rt::clock().tween(splash, splashSeconds).scaleTo(splashEndScale).alphaTo(0); });
    }

    // Draw the spark halfway between the two cells. Stretch and turn it, so that it connects them.
    if (const rt::TexturePtr texture = effectTexture("spark")) {
        const auto spark = add(makeCentredPicture(texture, from + way * 0.5));
        spark->setScaleX(way.length() / texture->width());
        spark->setScaleY(sparkScaleY);
        spark->setRotation(std::atan2(way.y, way.x));
        sparks_.push_back(spark); // flicker() changes all sparks in this list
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
