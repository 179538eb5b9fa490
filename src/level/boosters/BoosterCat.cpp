#include "level/boosters/BoosterCat.h"

#include "base/TimeoutUtil.h"
#include "base/sound/SoundManager.h"
#include "level/balls/BaseBall.h"
#include "level/boosters/SkelCat.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

namespace hollyfen {

namespace {

constexpr int framesUntilItLands = 45, winds = 6;
constexpr int bottomRow = BubbleField::FIELD_SIZE - 1;
constexpr double secondsPerRow = 0.25, shortestFall = 0.5;
// Falling pieces drift sideways at a random speed: up to half of this value to the left or to the right, in pixels per second.
constexpr double widestDrift = 300;

} // namespace

void BoosterCat::applyToCell(BubbleCell* target) {
    ManualBooster::applyToCell(target);
    affectedCells_ = BubbleField::getInstance()->getCellsWithBallsOfType(target->ball()->type);
    jump();
    TimeoutUtil::timeout(
        this, framesUntilItLands, [this] { dropPieces(); }, TimeoutUtil::OnClear::Keep);
}

// Shows the jumping cat in front of the pieces, and the gust of wind from its landing behind the pieces.
void BoosterCat::jump() {
    holdOrientation();
    BubbleField& field = *BubbleField::getInstance();
    const rt::Point place = cell()->getCenterPoint();
    const auto cat = rt::make<SkelCat>();
    const auto wind = rt::make<rt::Sprite>();
    for (int i = 1; i <= winds; ++i)
        if (rt::DisplayObject* const gust = cat->getBone("TB_FX_MAGIC_WIND_SPRITE_13_" + std::to_string(i)))
            wind->add(gust->shared());
    wind->setTouchable(false);
    wind->setPosition(place.x, place.y);
    field.addAt(wind, 0);
    cat->setPosition(place.x, place.y);
    field.addChildOnTop(cat);
    cat->on(rt::DisplayObject::REMOVED_FROM_STAGE, wind.get(), &rt::Sprite::dispose);
    playOnce(*cat, SkelCat::CAT_JUMPIN);
    SoundManager::playSound(MSound::BOOSTER_CAT);
}

void BoosterCat::dropPieces() {
    for (const BubbleCell* const affected : affectedCells_) {
        const BallPtr& piece = affected->ball();
        if (!piece || affected->isFrozen()) continue;
        piece->affectedBySuperPower = piece->affectedByCatBooster = true;
        if (piece->isPrimitive() || piece->isCherryBomb() || piece->wearsAway() || piece->isBug()) drop(*piece);
    }
    if (falling_ == 0) land();
}

void BoosterCat::drop(BaseBall& piece) {
    ++falling_;
    if (piece.parent()) piece.parent()->add(piece.shared());
    const double seconds = shortestFall + (bottomRow - int(piece.pos()->y)) * secondsPerRow;
    rt::clock().tween(&piece, seconds, rt::Ease::OutBounce).y(bottomRow * BaseBall::SIZE);
    rt::timers().after(1000 * seconds / 3, &piece, [&piece, left = 2 * seconds / 3] {
        piece.addContusion();
        // The duration of the turn depends on where the pieces land. It must be the same for the same random seed, so use
        // rt::gameplayRandom().
        rt::clock().tween(&piece, left).x(piece.x() + widestDrift * left * (rt::gameplayRandom().unit() - 0.5));
    });
    rt::clock().after(seconds, this, [this, fallen = piece.shared()] {
        rt::clock().removeTweens(fallen.get());
        if (--falling_ == 0) land();
    });
}

void BoosterCat::land() {
    endPlay();
    completeAndLeave();
}

} // namespace hollyfen
