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

constexpr int squareSizes[] = {6, 4, 2}; // cells, by phase
constexpr int attackPhase = 3, holePhase = 4;
constexpr int startDelay = 4;     // frames
constexpr int closingDelay = 300; // milliseconds for which a dead worm's hole is seen to close

constexpr double cellSize = BubbleCell::CELL_SIZE;
constexpr double lift = 0.2 * cellSize;
constexpr double tossDelay = 0.1, tossSeconds = 0.5, tossScale = 0.9, dropSeconds = 0.4, dropScale = 0.6;

BubbleField& field() { return *BubbleField::getInstance(); }

// What the worm takes once it has come.
bool holdsFood(const BubbleCell& cell) {
    const BallPtr& piece = cell.ball();
    return piece && !cell.isGlass() && !cell.isSnowCovered() && !cell.isReserved &&
           SandWorm::canEat(piece->type, piece->getSubType());
}

// What it sets out for.
bool isEatable(const BubbleCell& cell) {
    return holdsFood(cell) && !cell.ball()->isBug() && (cell.isClean() || cell.isSwamp() || cell.isLeaves());
}

rt::FrameClip& clipOf(const BaseBall& piece) { return static_cast<rt::FrameClip&>(*piece.currentImage->mcCurrent_); }

// Thrown into the air, it drops into the mouth, which shuts as it vanishes: at frame 20 of "sandwormAttack.clip.json", when
// "worm_eat" crunches.
void swallow(BaseBall& piece) {
    PivotPoint::center(piece);
    piece.setTouchable(false);
    const double y = piece.y(), scale = piece.scaleX();
    rt::clock().tween(&piece, tossSeconds, rt::Ease::OutQuad).y(y - cellSize).scale(scale * tossScale).delay(tossDelay);
    rt::clock()
        .tween(&piece, dropSeconds, rt::Ease::OutBounce)
        .y(y - lift)
        .scale(scale * dropScale)
        .delay(tossDelay + tossSeconds)
        .onComplete([&piece] { piece.dispose(); });
}

} // namespace

bool SandWorm::Square::holds(const BubbleCell& cell) const {
    return cell.x >= left && cell.x < left + size && cell.y >= top && cell.y < top + size;
}

bool SandWorm::canEat(int type, int) {
    const LevelTargets& targets = levelTargets();
    return BallType::isBaseType(type) && targets.checkTypeRequiredForQuest(type) &&
           (!targets.isQuestElementTypeComplete(type) || !targets.hasAnyQuestVegetableIncomplete());
}

void SandWorm::init() {
    Root3dAsset::getAtlas(Root3dAsset::ATLAS_SAND_WORM);
    creeper_ = rt::make<SandWormCreeper>();
    TimeoutUtil::timeout(this, startDelay, [this] {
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
    leave();
    victim_ = nullptr;
    if (creeper_) creeper_->dispose();
    Root3dAsset::unloadAsset(Root3dAsset::ATLAS_SAND_WORM);
}

// -- Its step

void SandWorm::act() {
    ++phase_;
    ageHoles();
    if (dead_ && anyHoleClosed_) {
        rt::timers().after(closingDelay, this, [this] { finishStep(); });
    } else if (dead_) {
        finishStep();
    } else if (phase_ == holePhase) {
        retreat();
        chooseVictimAnywhere();
    } else {
        creep();
        if (phase_ != attackPhase)
            finishStep();
        else if (victim_ && holdsFood(*victim_))
            eat();
        else
            chooseAnotherVictim();
    }
}

// The rest of the turn may run in here.
void SandWorm::finishStep() {
    BubbleMain::getInstance()->dispatcher.dispatch(AfterMoveMechanicEvent(AfterMoveMechanicEvent::SAND_WORM_COMPLETE));
}

// By its length, not by its event: the piece may be freed first.
void SandWorm::finishAfterClipOf(const BaseBall& piece) {
    if (clipOf(piece).frameCount() == 0) Log::e("[SandWorm] no frames to wait for:", piece.toString());
    rt::clock().after(clipOf(piece).totalSeconds(), this, [this] { finishStep(); });
}

void SandWorm::ageHoles() {
    anyHoleClosed_ = false;
    for (BubbleCell* cell : field().getCellsWithBallsOfType(BallType::SAND_WORM_HOLE)) {
        auto& hole = static_cast<SandWormHoleBall&>(*cell->ball());
        hole.upgrade();
        if (!hole.closed()) continue;
        cell->setBall(nullptr);
        anyHoleClosed_ = true;
    }
}

void SandWorm::creep() {
    creeper_->start();
    showPresentSquare();
}

void SandWorm::eat() {
    BubbleLog::write("worm eats {}", victim_->pos().toString());
    creeper_->stop();
    const BallPtr food = victim_->ball();
    victim_->setBall(nullptr);
    if (food->isCherryBomb()) --CherryBombBall::createdCount();
    swallow(*food);
    finishAfterClipOf(*field().addBall(victim_->x, victim_->y, BallType::SAND_WORM_ATTACK));
    field().add(food);
    SoundManager::playSound(MSound::WORM_EAT);
    food->setVisible(true); // it may have been under reeds
    if (victim_->isLeaves() || victim_->isSwamp()) victim_->updateView();
}

void SandWorm::retreat() {
    const BallPtr hole = field().addBall(victim_->x, victim_->y, BallType::SAND_WORM_HOLE);
    phase_ = 0;
    creeper_->start();
    finishAfterClipOf(*hole);
}

// -- Victims, and the way to them

bool SandWorm::chooseVictimIn(const Square& square) {
    BubbleField::Cells food = field().getEffectTargetCandidates(isEatable);
    std::erase_if(food, [&](const BubbleCell* cell) { return !square.holds(*cell); });
    if (food.empty()) return false;
    victim_ = food[std::size_t(rt::rules().below(int(food.size())))];
    return true;
}

void SandWorm::chooseVictimAnywhere() {
    victim_ = nullptr;
    if (chooseVictimIn({0, 0, BubbleField::FIELD_SIZE})) planFrom(0);
}

// The victim has gone. Food in the last square is eaten at once; for food in a wider one the worm has to close in again.
void SandWorm::chooseAnotherVictim() {
    --phase_;
    const Square* const last = presentSquare();
    if (last && chooseVictimIn(*last)) {
        phase_ = attackPhase;
        return eat();
    }
    finishStep();
    if (!alive()) return;
    while (last && phase_ > 0) {
        --phase_;
        if (chooseVictimIn(*presentSquare())) return planFrom(phase_);
    }
    chooseVictimAnywhere();
}

// The squares of this phase and the later ones, each within the one before; `kept` of the old ones stay.
void SandWorm::planFrom(int kept) {
    plan_.resize(std::size_t(kept));
    for (int phase = phase_; phase < attackPhase; ++phase) {
        const Square parent = plan_.empty() ? Square{0, 0, BubbleField::FIELD_SIZE} : plan_.back();
        Square square{0, 0, squareSizes[phase]};
        do {
            square.left = parent.left + rt::rules().below(parent.size - square.size + 1);
            square.top = parent.top + rt::rules().below(parent.size - square.size + 1);
        } while (!square.holds(*victim_));
        plan_.push_back(square);
    }
    showPresentSquare();
}

// A plan that was made late has none.
const SandWorm::Square* SandWorm::presentSquare() const {
    return phase_ < int(plan_.size()) ? &plan_[std::size_t(phase_)] : nullptr;
}

void SandWorm::showPresentSquare() {
    const Square* const square = presentSquare();
    if (!square) return;
    const double half = square->size / 2.0;
    creeper_->circle(rt::Point{square->left + half, square->top + half} * cellSize, (half - 0.5) * cellSize);
}

} // namespace hollyfen
