#include "level/balls/storages/CauldronJugCursor.h"

#include "base/PivotPoint.h"
#include "base/TimeoutUtil.h"
#include "data/FieldMeasures.h"
#include "level/balls/storages/SkelCauldron.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {

namespace {

constexpr double cellSize = FieldMeasures::CELL_SIZE;
constexpr rt::Point carriedJugPosition{0.5 * cellSize, -0.3 * cellSize}, pouringJugPosition{0, -0.5 * cellSize};
constexpr double jugGlideSeconds = 0.5, moveSeconds = 0.4;
constexpr int pourFrames = 30;

} // namespace

void CauldronJugCursor::onCreated() {
    setTouchable(false);
    jug_->setMatrix({}); // resets the transformation that the jug had in the cauldron's animation
    PivotPoint::center(*jug_);
    jug_->setPosition(0, 0);
    add(jug_);
    glideJug(carriedJugPosition);
}

void CauldronJugCursor::glideJug(rt::Point to) {
    rt::clock().removeTweens(jug_.get());
    rt::clock().tween(jug_.get(), jugGlideSeconds).moveTo(to.x, to.y);
}

void CauldronJugCursor::moveTo(rt::Point stagePoint) {
    if (!parent()) return;
    const rt::Point to = parent()->toLocal(stagePoint);
    rt::clock().removeTweens(this);
    rt::clock().tween(this, moveSeconds, rt::Ease::OutQuad).moveTo(to.x, to.y);
}

void CauldronJugCursor::usePotion(std::function<void()> changePiece, std::function<void()> continueGame) {
    useCompleteCallback_ = std::move(changePiece);
    hideCompleteCallback_ = std::move(continueGame);
    jug_->playState(SkelCauldronJug::STATE_ACTION, [this] { onJugTipped(); });
    glideJug(pouringJugPosition);
}

// The player has taken a jug with a potion from a cauldron, and has chosen a piece. Called when the jug has tipped over. Lets it
// pour the potion for a second. Then the potion changes the piece, and the jug disappears.
void CauldronJugCursor::onJugTipped() {
    jug_->setState(SkelCauldronJug::STATE_REPEAT); // shows the pouring potion
    const auto finish = [this] {
        jug_->playState(SkelCauldronJug::STATE_HIDE, hideCompleteCallback_); // continues the game when the jug has disappeared
        useCompleteCallback_();                                              // changes the piece
    };
    // This call must not be cancelled, because the player cannot make a move before it.
    TimeoutUtil::callAfterFrames(this, pourFrames, finish, TimeoutUtil::Cancellable::No);
}

std::shared_ptr<SkelCauldronJug> CauldronJugCursor::extractJug() {
    rt::clock().removeTweens(jug_.get());
    jug_->removeFromParent();
    return std::exchange(jug_, nullptr);
}

} // namespace hollyfen
