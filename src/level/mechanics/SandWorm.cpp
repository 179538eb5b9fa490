#include "level/mechanics/SandWorm.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "base/TimeoutUtil.h"
#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/AfterMoveMechanicEvent.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/LevelTargets.h"
#include "level/balls/BallImage.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/balls/creatures/SandWormHoleBall.h"
#include "level/field/BubbleField.h"
#include "level/mechanics/SandWormCreeper.h"
#include "runtime/data/Random.h"

namespace hollyfen {

namespace {

constexpr int squareSizes[] = {6, 4, 2}; // width in cells of the square in which the worm moves in phases 0, 1 and 2
constexpr int attackPhase = 3;           // the worm eats its target
constexpr int holePhase = 4;             // the worm leaves a hole and chooses a new target; then phase 0 begins again
constexpr int appearDelayFrames = 4;     // in units of 1/30 s, see TimeoutUtil
constexpr int closingDelay = 300;        // milliseconds; in this time, the player sees how the hole of the dead worm closes

constexpr double cellSize = BubbleCell::CELL_SIZE;
constexpr double mouthHeight = 0.2 * cellSize;
constexpr double tossDelaySeconds = 0.1, tossSeconds = 0.5, tossScale = 0.9, dropSeconds = 0.4, dropScale = 0.6;

BubbleField& field() { return *BubbleField::getInstance(); }

// Returns true if the worm can eat the piece in this cell when it attacks the cell.
bool holdsFood(const BubbleCell& cell) {
    const BallPtr& piece = cell.ball();
    return piece && !cell.isGlass() && !cell.isSnowCovered() && !cell.isReserved &&
           SandWorm::canEat(piece->type, piece->getSubType());
}

// Returns true if the worm can choose this cell as its next target.
bool canBecomeVictim(const BubbleCell& cell) {
    return holdsFood(cell) && !cell.ball()->isBug() && (cell.isClean() || cell.isSwamp() || cell.isLeaves());
}

rt::FrameClip& clipOf(const BaseBall& piece) { return static_cast<rt::FrameClip&>(*piece.currentImage->mcCurrent_); }

// Throws the piece into the air and lets it drop into the worm's mouth. The piece must disappear when the mouth closes, at frame
// 20 of "sandwormAttack".
void animateSwallowing(BaseBall& piece) {
    PivotPoint::center(piece);
    piece.setTouchable(false);
    const double y = piece.y(), scale = piece.scaleX();
    rt::clock()
        .tween(&piece, tossSeconds, rt::Ease::OutQuad)
        .moveYTo(y - cellSize)
        .scaleTo(scale * tossScale)
        .delay(tossDelaySeconds);
    rt::clock()
        .tween(&piece, dropSeconds, rt::Ease::OutBounce)
        .moveYTo(y - mouthHeight)
        .scaleTo(scale * dropScale)
        .delay(tossDelaySeconds + tossSeconds)
        .onComplete([&piece] { piece.dispose(); });
}

} // namespace

bool SandWorm::Square::contains(const BubbleCell& cell) const {
    return cell.x >= left && cell.x < left + size && cell.y >= top && cell.y < top + size;
}

// The worm eats vegetables that the player still has to collect. When the player has collected enough vegetables of all types,
// the worm eats any vegetable that is a target of the level.
bool SandWorm::canEat(int type, int) {
    const LevelTargets& targets = levelTargets();
    if (!BallType::isBaseType(type) || !targets.checkTypeRequiredForQuest(type)) return false;
    return !targets.isQuestElementTypeComplete(type) || !targets.hasAnyQuestVegetableIncomplete();
}

void SandWorm::init() {
    Root3dAsset::getAtlas(Root3dAsset::ATLAS_SAND_WORM); // loads the pictures
    creeper_ = rt::make<SandWormCreeper>();
    TimeoutUtil::callAfterFrames(this, appearDelayFrames, [this] {
        field().layerTop().addAt(creeper_, 0);
        creeper_->start();
        chooseVictimAnywhere();
    });
}

void SandWorm::kill() {
    SoundManager::playSound(MSound::WORM_DIE);
    dead_ = true;
}

void SandWorm::destroy() {
    stopAndRelease();
    victim_ = nullptr;
    if (creeper_) creeper_->dispose();
    Root3dAsset::unloadAsset(Root3dAsset::ATLAS_SAND_WORM);
}

// -- Step after a move

// Each move starts the next phase: the worm creeps around its target, attacks it and leaves a hole. In all cases, finishStep()
// must be called once, because the turn waits for it.
void SandWorm::act() {
    ++phase_;
    shrinkHoles();
    if (dead_) {
        if (anyHoleClosed_)
            rt::timers().afterMilliseconds(closingDelay, this, [this] { finishStep(); });
        else
            finishStep();
        return;
    }
    if (phase_ == holePhase) {
        retreat(); // calls finishStep() after an animation
        chooseVictimAnywhere();
        return;
    }
    creep();
    if (phase_ < attackPhase)
        finishStep();
    else if (victim_ && holdsFood(*victim_))
        eat(); // calls finishStep() after an animation
    else
        chooseAnotherVictim(); // also calls finishStep()
}

// Reports that the worm has finished its step. The listeners can run the rest of the turn, and even end the level, before this
// function returns.
void SandWorm::finishStep() {
    BubbleMain::getInstance()->dispatcher.dispatch(AfterMoveMechanicEvent(AfterMoveMechanicEvent::SAND_WORM_COMPLETE));
}

// Calls finishStep() after the duration of the piece's clip. The clip's COMPLETE event would not be sent if the piece was
// disposed earlier.
void SandWorm::finishAfterClipOf(const BaseBall& piece) {
    if (clipOf(piece).frameCount() == 0) Log::e("[SandWorm] the clip has no frames:", piece.toString());
    rt::clock().afterSeconds(clipOf(piece).totalSeconds(), this, [this] { finishStep(); });
}

// A hole closes after several moves. Until then, no piece can fall into its cell.
void SandWorm::shrinkHoles() {
    anyHoleClosed_ = false;
    for (BubbleCell* cell : field().getCellsWithBallsOfType(BallType::SAND_WORM_HOLE)) {
        auto& hole = static_cast<SandWormHoleBall&>(*cell->ball());
        hole.weaken(); // makes the hole smaller, or closes it
        if (!hole.hasClosed()) continue;
        cell->setBall(nullptr);
        anyHoleClosed_ = true;
    }
}

void SandWorm::creep() {
    creeper_->start();
    moveToCurrentSquare();
}

void SandWorm::eat() {
    BubbleLog::write("worm eats {}", victim_->pos().toString());
    creeper_->stop();
    const BallPtr food = victim_->ball();
    victim_->setBall(nullptr); // otherwise, addBall() would dispose the food before the worm has swallowed it
    if (food->isCherryBomb()) --CherryBombBall::createdCount();
    animateSwallowing(*food);
    const BallPtr worm = field().addBall(victim_->x, victim_->y, BallType::SAND_WORM_ATTACK);
    finishAfterClipOf(*worm);
    field().add(food); // moves the food in front of the worm
    SoundManager::playSound(MSound::WORM_EAT);
    food->setVisible(true); // if the cell is a swamp, the piece was invisible until now
    const bool isCovered = victim_->isLeaves() || victim_->isSwamp();
    if (isCovered) victim_->updateView(); // draws the leaves or the swamp again, now with the worm in the cell
}

// Replaces the worm, which has eaten in the previous step, by a hole.
void SandWorm::retreat() {
    const BallPtr hole = field().addBall(victim_->x, victim_->y, BallType::SAND_WORM_HOLE);
    phase_ = 0;
    creeper_->start();
    finishAfterClipOf(*hole);
}

// -- Choosing a victim

bool SandWorm::chooseVictimIn(const Square& square) {
    BubbleField::Cells food = field().getEffectTargetCandidates(canBecomeVictim);
    std::erase_if(food, [&](const BubbleCell* cell) { return !square.contains(*cell); });
    if (food.empty()) return false;
    victim_ = food[std::size_t(rt::gameplayRandom().integerBelow(int(food.size())))];
    return true;
}

void SandWorm::chooseVictimAnywhere() {
    victim_ = nullptr;
    if (chooseVictimIn({0, 0, BubbleField::FIELD_SIZE})) planPhaseSquaresFrom(0);
}

// Called if the worm attacks, but the piece that it wanted to eat is gone. If there is food in a neighbouring cell, the
// worm eats this food. Otherwise, the worm chooses a new target in a larger area and closes in on it again.
void SandWorm::chooseAnotherVictim() {
    --phase_; // back to the phase before the attack, in which the worm moved in the smallest square
    const Square* const smallestSquare = currentSquare(); // null if the worm has not had a target yet
    if (smallestSquare && chooseVictimIn(*smallestSquare)) {
        phase_ = attackPhase;
        return eat();
    }
    finishStep();           // the worm does not eat in this turn
    if (!isAlive()) return; // finishStep() has ended the level
    // Go back phase by phase. The square of each earlier phase is larger, so it may contain food.
    while (smallestSquare && phase_ > 0) {
        --phase_;
        if (chooseVictimIn(*currentSquare())) return planPhaseSquaresFrom(phase_);
    }
    chooseVictimAnywhere();
}

// Before the attack, the worm closes in on its target cell. `phaseSquares_` contains a square for each phase of this approach.
// Each square lies in the previous square and contains the target cell. This function keeps the squares of the phases before
// `firstPhase` and chooses new squares for the remaining phases.
void SandWorm::planPhaseSquaresFrom(int firstPhase) {
    phaseSquares_.resize(std::size_t(firstPhase));
    // `phase_` is the same as `firstPhase`, unless the worm had no target in the earlier phases. In this case, currentSquare()
    // finds no square, and the worm attacks without closing in on its target.
    for (int phase = phase_; phase < attackPhase; ++phase) {
        const Square outer = phaseSquares_.empty() ? Square{0, 0, BubbleField::FIELD_SIZE} : phaseSquares_.back();
        Square square{0, 0, squareSizes[phase]};
        do {
            square.left = outer.left + rt::gameplayRandom().integerBelow(outer.size - square.size + 1);
            square.top = outer.top + rt::gameplayRandom().integerBelow(outer.size - square.size + 1);
        } while (!square.contains(*victim_));
        phaseSquares_.push_back(square);
    }
    moveToCurrentSquare();
}

// Returns the area in which the worm moves now; null: `phaseSquares_` contains no area for the current phase.
const SandWorm::Square* SandWorm::currentSquare() const {
    return phase_ < int(phaseSquares_.size()) ? &phaseSquares_[std::size_t(phase_)] : nullptr;
}

void SandWorm::moveToCurrentSquare() {
    const Square* const square = currentSquare();
    if (!square) return;
    const double half = square->size / 2.0;
    const rt::Point centre{square->left + half, square->top + half};
    const double radius = half - 0.5; // the circle runs through the middle of the outer cells
    creeper_->setCircle(centre * cellSize, radius * cellSize);
}

} // namespace hollyfen
