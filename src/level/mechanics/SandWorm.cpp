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
#include "level/mechanics/UndergroundWorm.h"
#include "runtime/data/Random.h"

namespace hollyfen {

namespace {

// Each move of the player starts the next phase. In the first three phases, the worm closes in on its victim: it circles in
// smaller and smaller squares.
constexpr int firstApproachPhase = 0, secondApproachPhase = 1, lastApproachPhase = 2;
constexpr int squareSizes[] = {6, 4, 2}; // width of these squares in cells
constexpr int attackPhase = 3;           // the worm eats its victim
constexpr int digHolePhase = 4;          // the worm leaves a hole and chooses a new victim; then the first phase begins again
constexpr int appearDelayFrames = 4;     // in units of 1/30 s, see TimeoutUtil
constexpr int closingDelay = 300;        // milliseconds; in this time, the player sees how the hole of the dead worm closes

constexpr double cellSize = BubbleCell::CELL_SIZE;
constexpr double mouthHeight = 0.2 * cellSize;
constexpr double tossDelaySeconds = 0.1, tossSeconds = 0.5, tossedFoodScale = 0.9, dropSeconds = 0.4, droppedFoodScale = 0.6;

BubbleField& field() { return *BubbleField::getInstance(); }

// Returns true if the worm can eat the piece in this cell when it attacks the cell.
bool holdsFood(const BubbleCell& cell) {
    const BallPtr& piece = cell.ball();
    return piece && !cell.isGlass() && !cell.isSnowCovered() && !cell.isReserved &&
           SandWorm::canEat(piece->type, piece->getSubType());
}

// Returns true if the worm can choose this cell as its next victim.
bool canBecomeVictim(const BubbleCell& cell) {
    return holdsFood(cell) && !cell.ball()->isBug() && (cell.isClean() || cell.isSwamp() || cell.isLeaves());
}

// Returns the animation that shows the piece. `piece` must be the eating worm or its hole, because most pieces have no animation.
rt::FrameClip& clipOf(const BaseBall& piece) { return static_cast<rt::FrameClip&>(*piece.currentImage->mcCurrent_); }

// The sand worm eats a vegetable. Throws the vegetable into the air and lets it drop into the worm's mouth. This takes one
// second. Then the vegetable disappears, because the worm closes its mouth at this moment.
void animateSwallowing(BaseBall& piece) {
    PivotPoint::center(piece); // the vegetable shrinks around its centre
    piece.setTouchable(false);
    const double y = piece.y(), scale = piece.scaleX();

    // The vegetable flies up by one cell.
    rt::clock()
        .tween(&piece, tossSeconds, rt::Ease::OutQuad)
        .moveYTo(y - cellSize)
        .scaleTo(scale * tossedFoodScale)
        .delay(tossDelaySeconds);

    // Then it drops into the mouth.
    rt::clock()
        .tween(&piece, dropSeconds, rt::Ease::OutBounce)
        .moveYTo(y - mouthHeight)
        .scaleTo(scale * droppedFoodScale)
        .delay(tossDelaySeconds + tossSeconds)
        .onComplete([&piece] { piece.dispose(); });
}

} // namespace

const SandWorm::SquareArea SandWorm::wholeField{0, 0, BubbleField::FIELD_SIZE};

bool SandWorm::SquareArea::contains(const BubbleCell& cell) const {
    return cell.x >= left && cell.x < left + size && cell.y >= top && cell.y < top + size;
}

// Returns a random smaller square that lies in this square and contains the cell.
SandWorm::SquareArea SandWorm::SquareArea::randomSquareInside(int smallerSize, const BubbleCell& cell) const {
    SquareArea square{0, 0, smallerSize};
    do {
        square.left = left + rt::gameplayRandom().integerBelow(size - smallerSize + 1);
        square.top = top + rt::gameplayRandom().integerBelow(size - smallerSize + 1);
    } while (!square.contains(cell));
    return square;
}

// The worm eats vegetables that the player still has to collect. When the player has collected enough vegetables of all types,
// the worm eats any vegetable that is a target of the level.
bool SandWorm::canEat(int type, int) {
    const LevelTargets& targets = levelTargets();
    if (!BallType::isBaseType(type) || !targets.checkTypeRequiredForQuest(type)) return false;
    return !targets.isQuestElementTypeComplete(type) || !targets.hasAnyQuestVegetableIncomplete();
}

// Called when a level with a sand worm starts. The worm creeps under the ground, and eats a vegetable every few moves.
void SandWorm::init() {
    Root3dAsset::getAtlas(Root3dAsset::ATLAS_SAND_WORM); // loads the worm's pictures

    // The player does not see the worm under the ground, but only the soil that it throws up.
    undergroundWorm_ = rt::make<UndergroundWorm>();

    // A moment later, show the soil in front of the pieces, and choose the first vegetable that the worm will eat.
    TimeoutUtil::callAfterFrames(this, appearDelayFrames, [this] {
        field().layerTop().addAt(undergroundWorm_, 0);
        undergroundWorm_->start();
        chooseVictimAnywhere();
    });
}

void SandWorm::kill() {
    SoundManager::playSound(MSound::WORM_DIE);
    dead_ = true;
}

void SandWorm::destroy() {
    shutDown();
    victimCell_ = nullptr;
    if (undergroundWorm_) undergroundWorm_->dispose();
    Root3dAsset::unloadAsset(Root3dAsset::ATLAS_SAND_WORM);
}

// -- Step after a move

// Called after each move of the player. The sand worm creeps around a vegetable in smaller and smaller circles. Then it eats the
// vegetable, and finally it leaves a hole and chooses the next vegetable. Each move starts the next of these phases.
//
// The turn waits until finishStep() is called, so each phase must call it once.
void SandWorm::act() {
    ++phase_;
    shrinkHoles();                            // the holes of previous attacks
    if (dead_) return finishStepOfDeadWorm(); // only the holes of a dead worm remain

    if (phase_ == digHolePhase) {
        leaveHoleBehind(); // also begins with the first phase again; calls finishStep() after an animation
    } else if (phase_ == attackPhase) {
        creep();
        attack(); // eats the vegetable; calls finishStep() itself
    } else {
        creep();
        finishStep();
    }
}

// Lets the worm eat its victim. If the victim is gone, the worm eats another piece nearby.
void SandWorm::attack() {
    const bool isVictimStillThere = victimCell_ && holdsFood(*victimCell_);
    if (isVictimStillThere || chooseVictimNearby()) return eat(); // calls finishStep() after an animation
    finishStep(); // runs the rest of the turn, in which the pieces can change; so choose the next victim afterwards
    const bool hasLevelEnded = !LevelPart::isAlive(); // a LevelPart lives until its level ends
    if (!hasLevelEnded) chooseVictimForNextAttack();
}

// Only the holes of a dead worm remain. If a hole closes, the turn waits for a moment, so that the player can see it.
void SandWorm::finishStepOfDeadWorm() {
    if (anyHoleClosed_)
        rt::timers().afterMilliseconds(closingDelay, this, [this] { finishStep(); });
    else
        finishStep();
}

// Reports that the worm has finished its step. The listeners can run the rest of the turn, and even end the level, before this
// function returns.
void SandWorm::finishStep() {
    BubbleMain::getInstance()->dispatcher.dispatch(AfterMoveMechanicEvent(AfterMoveMechanicEvent::SAND_WORM_COMPLETE));
}

// Calls finishStep() after the duration of the piece's clip. The clip's COMPLETE event would not be sent if the piece was
// disposed earlier.
void SandWorm::finishStepAfterAnimation(const BaseBall& piece) {
    if (clipOf(piece).frameCount() == 0) Log::e("[SandWorm] the clip has no frames:", piece.toString());
    rt::clock().afterSeconds(clipOf(piece).totalSeconds(), this, [this] { finishStep(); });
}

// Called after each move. Makes the holes that the sand worm has left behind smaller. After several moves, a hole closes. Until
// then, no piece can fall into its cell.
void SandWorm::shrinkHoles() {
    anyHoleClosed_ = false;
    for (BubbleCell* cell : field().getCellsWithBallsOfType(BallType::SAND_WORM_HOLE)) {
        auto& hole = static_cast<SandWormHoleBall&>(*cell->ball());
        hole.weaken(); // makes the hole smaller, or closes it
        if (!hole.hasClosed()) continue;

        // Empty the cell. The flag tells the field that pieces must fall again.
        cell->setBall(nullptr);
        anyHoleClosed_ = true;
    }
}

void SandWorm::creep() {
    undergroundWorm_->start();
    circleInCurrentSquare();
}

// Takes the victim out of its cell, and throws it into the worm's mouth. Returns the victim, which is still visible for a moment.
BallPtr SandWorm::swallowVictim() {
    const BallPtr food = victimCell_->ball();
    victimCell_->setBall(nullptr);
    if (food->isCherryBomb()) --CherryBombBall::createdCount(); // counts only the bombs that are still on the field
    animateSwallowing(*food);
    return food;
}

// Lets the sand worm come out of the ground in the cell of its victim, a vegetable, and eat the victim.
void SandWorm::eat() {
    BubbleLog::write("worm eats {}", victimCell_->pos().toString());
    undergroundWorm_->stop(); // while the worm eats, it throws up no soil

    // Take the vegetable out of its cell, and let it fly into the worm's mouth. Now the cell is free for the worm.
    const BallPtr food = swallowVictim();

    // Put the worm into the cell. When the worm has eaten, the turn continues.
    const BallPtr worm = field().addBall(victimCell_->x, victimCell_->y, BallType::SAND_WORM_ATTACK);
    finishStepAfterAnimation(*worm);

    // Show the flying vegetable in front of the worm. If it was in a swamp, it has been hidden until now.
    field().add(food); // adding it again moves it to the front
    food->setVisible(true);
    SoundManager::playSound(MSound::WORM_EAT);

    // If leaves or a swamp cover the cell, they stay in front of the worm. The vegetable flies up from behind them.
    const bool isCovered = victimCell_->isLeaves() || victimCell_->isSwamp();
    if (isCovered) victimCell_->updateView(); // moves the leaves or the swamp to the front
}

// Replaces the worm, which has eaten in the previous step, by a hole. From now on, the worm creeps under the ground again and
// closes in on a new victim.
void SandWorm::leaveHoleBehind() {
    const BallPtr hole = field().addBall(victimCell_->x, victimCell_->y, BallType::SAND_WORM_HOLE);
    undergroundWorm_->start();
    finishStepAfterAnimation(*hole);
    phase_ = firstApproachPhase;
    chooseVictimAnywhere();
}

// -- Choosing a victim

bool SandWorm::chooseVictimIn(const SquareArea& square) {
    BubbleField::Cells food = field().getEffectTargetCandidates(canBecomeVictim);
    std::erase_if(food, [&](const BubbleCell* cell) { return !square.contains(*cell); });
    if (food.empty()) return false;
    victimCell_ = food[std::size_t(rt::gameplayRandom().integerBelow(int(food.size())))];
    return true;
}

void SandWorm::chooseVictimAnywhere() {
    victimCell_ = nullptr;
    if (!chooseVictimIn(wholeField)) return;
    squaresAroundVictim_.clear();
    approachVictim();
}

// Chooses a victim in the small square in which the worm has just circled. Returns false if there is none.
bool SandWorm::chooseVictimNearby() {
    if (!hasCircledAroundVictim()) return false;
    const SquareArea& smallSquare = squaresAroundVictim_.back();
    return chooseVictimIn(smallSquare);
}

// Called if an attack has found nothing to eat. Before the attack, the worm has circled in a large, a medium and a small square.
// Now it looks for a new victim in the medium square, then in the large square, and finally in the whole field.
void SandWorm::chooseVictimForNextAttack() {
    if (!hasCircledAroundVictim()) return attackAfterNextMove();
    const bool hasFoundVictim = chooseVictimForPhase(secondApproachPhase) || chooseVictimForPhase(firstApproachPhase);
    if (hasFoundVictim) return;
    phase_ = firstApproachPhase; // the worm circles in all three squares again
    chooseVictimAnywhere();
}

// Lets the worm attack without circling around its victim before.
void SandWorm::attackAfterNextMove() {
    phase_ = lastApproachPhase; // the next move starts the next phase, which is the attack
    chooseVictimAnywhere();
}

// Lets the worm return to an earlier phase and close in on a new victim from there. Returns false if the square of that phase
// contains nothing to eat.
bool SandWorm::chooseVictimForPhase(int earlierPhase) {
    if (!chooseVictimIn(squaresAroundVictim_[std::size_t(earlierPhase)])) return false;
    phase_ = earlierPhase;
    // The squares from this phase on lie around the old victim. Replace them by squares around the new victim.
    squaresAroundVictim_.resize(std::size_t(earlierPhase));
    approachVictim();
    return true;
}

// Lets the worm close in on its victim: adds a square to `squaresAroundVictim_` for each phase until the attack. Each square lies
// in the previous square and contains the victim.
void SandWorm::approachVictim() {
    for (int phase = phase_; phase < attackPhase; ++phase) {
        const SquareArea outer = squaresAroundVictim_.empty() ? wholeField : squaresAroundVictim_.back();
        squaresAroundVictim_.push_back(outer.randomSquareInside(squareSizes[phase], *victimCell_));
    }
    circleInCurrentSquare();
}

// Returns false if the worm has found a victim too late to circle around it before the attack, or if it has not found any.
bool SandWorm::hasCircledAroundVictim() const {
    constexpr std::size_t squareCount = std::size(squareSizes); // a large, a medium and a small square
    return squaresAroundVictim_.size() == squareCount;
}

// Lets the sand worm creep in a circle around its victim. The circle fills the square of the current phase. This square is first
// six cells wide, then four, then two.
void SandWorm::circleInCurrentSquare() {
    // Without a square, the worm stays on its old circle. For example, there is no square for the attack.
    const bool hasSquare = phase_ < int(squaresAroundVictim_.size());
    if (!hasSquare) return;

    // Calculate the circle in cells, and then convert it to pixels.
    const SquareArea& square = squaresAroundVictim_[std::size_t(phase_)];
    const double half = square.size / 2.0;
    const rt::Point centre{square.left + half, square.top + half};
    const double radius = half - 0.5; // the circle runs through the middle of the outer cells
    undergroundWorm_->setCircle(centre * cellSize, radius * cellSize);
}

} // namespace hollyfen
