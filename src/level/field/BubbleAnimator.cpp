#include "level/field/BubbleAnimator.h"

#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/animations/mushroom/MushroomInfectionAnimation.h"
#include "level/animations/powers/SoulAbsorbAnimation.h"
#include "level/animations/powers/SuperTransformAnimation.h"
#include "level/balls/BaseBall.h"
#include "level/balls/ingredients/IngredientBall.h"
#include "level/field/BubbleField.h"
#include "level/field/BubbleMatch.h"
#include "level/mechanics/MegaHarvest.h"
#include "runtime/data/Random.h"

#include <deque>
#include <map>
#include <set>

namespace hollyfen {

namespace {

constexpr double superAbsorbSeconds = 0.5; // duration in which five pieces in a line merge into one super vegetable

// Identifies a running action. Each cell can have only one running action of each kind.
struct ActionKey {
    BubbleAction kind;
    int row, column;
    auto operator<=>(const ActionKey&) const = default;
    std::string toString() const { return textOf(kind) + BubblePosition{column, row}.toString(); }
};

struct AnimatorState : LevelPart {
    bool started = false;
    bool active = false; // false while the animator is stopped or paused
    rt::OwnerRef field;
    std::deque<BubbleActionsPack> queuedPacks;
    std::map<ActionKey, BubbleActionPtr> runningActions;
    // The next three variables describe only the current pack, which is the group of actions that is playing now.
    // `cellsToDamage`: cells (row * 8 + column) that can be damaged because a piece beside them was matched. Each cell is damaged
    // at most once, even if several pieces beside it were matched.
    std::set<int> cellsToDamage;
    bool anyPieceCollected = false, anyPieceMoved = false;
    int registeredActionCount = 0; // also counts the actions that have already ended

    void onComplete(BubbleActionCompleteEvent& report);
};
AnimatorState& animator() { return levelPart<AnimatorState>(); }

BubbleField& field() { return *BubbleField::getInstance(); }

void registerAction(const BubbleActionPtr& action, BubblePosition at) {
    const ActionKey key{action->actionType, at.y, at.x};
    const auto [entry, added] = animator().runningActions.try_emplace(key, action);
    if (!added)
        return Log::w("Attempt to override registered action: " + key.toString(), ":", entry->second->toString(), ">",
                      action->toString());
    ++animator().registeredActionCount;
}

void startNextPack();

// -- Effects of a match on the neighbouring cells

void addCellsToDamageAround(const BubbleCell& cell) {
    constexpr int below[] = {0, 1}, above[] = {0, -1}, right[] = {1, 0}, left[] = {-1, 0};
    for (const int* step : {below, above, right, left}) {
        const BubblePosition at{cell.x + step[0], cell.y + step[1]};
        if (!at.isValid()) continue;
        const BubbleCell& neighbour = field().getCellByPosition(at);
        const bool wearsAway = neighbour.ball() && neighbour.ball()->hasHitPoints();
        if (neighbour.isBlocked() || neighbour.isFrozen() || neighbour.isCloud() || wearsAway)
            animator().cellsToDamage.insert(at.y * FieldMeasures::FIELD_SIZE + at.x);
    }
}

void infectCellsAround(BubbleCell& mushroom) {
    auto targets =
        BubbleMatch::getCellsAffectedBySuperPower(field().getFieldCells(), BubbleCell::MUSHROOM_INFECTION_PHASE, mushroom.pos());
    makeAnimation<MushroomInfectionAnimation>(mushroom, std::move(targets))->start();
    if (!MegaHarvest::isActive()) BubbleMain::getInstance()->mushroomsInfected = true;
}

void hitOverlay(BubbleCell& cell) {
    const int before = cell.getCellType();
    cell.upgradeCellType();
    BubbleLog::write("hit {} {} > {}", cell.pos().toString(), before, cell.getCellType());
    if (cell.getCellType() != before && cell.getCellType() == BubbleCell::MUSHROOM_INFECTION_PHASE) infectCellsAround(cell);
}

void damageCells() {
    const std::set<int> hit = std::exchange(animator().cellsToDamage, {});
    for (const int index : hit) {
        BubbleCell& cell = field().cellAt(index % FieldMeasures::FIELD_SIZE, index / FieldMeasures::FIELD_SIZE);
        if (cell.isSnowCovered() || cell.isSwampGenerator()) continue;
        if (cell.isBlocked() || cell.isFrozen() || cell.isCloud())
            hitOverlay(cell);
        else if (cell.ball() && cell.ball()->hasHitPoints())
            cell.upgradeElement();
    }
}

void damageGlass(BubbleCell& cell, const BaseBall& piece) {
    if (cell.isGlass() && piece.isAvailableToGlassUpdate()) cell.updateGroundType();
}

// -- Starting one action

void startAdd(const BubbleActionPtr& action, const BallPtr& piece) {
    registerAction(action, *action->to);
    animator().anyPieceMoved = true;
    field().setBallToField(piece, action->to->x, action->to->y);
    piece->moveTo(action->to->x, action->to->y, action->speedFactor, BubbleAction::ADD);
}

void startMove(const BubbleActionPtr& action, const BallPtr& piece) {
    registerAction(action, *action->to);
    piece->moveTo(action->to->x, action->to->y, action->speedFactor);
    field().getCellByPosition(*action->from).setBall(nullptr); // onComplete() assigns the piece to its new cell
}

void startJump(const BubbleActionPtr& action, const BallPtr& piece) {
    registerAction(action, *piece->pos());
    animator().anyPieceMoved = true;
    if (piece->isBox()) SoundManager::addPostSound(MSound::BOX_FALL);
    piece->jump();
}

void startCollect(const BubbleActionPtr& action, const BallPtr& piece) {
    if (piece->getSubType() == BaseBall::SUPERBOMB_WATERMELON) return; // a super watermelon becomes a timer bomb instead
    if (const auto ingredient = std::dynamic_pointer_cast<IngredientBall>(piece);
        ingredient && action->leavesField && !ingredient->isFallen) {
        ingredient->isFallen = true;
        BubbleLog::write("event {} {}", BubbleEvent::INGRIDIENT_FALL_COMPLETE, piece->toString());
        BubbleAnimator::dispatcher().dispatch(BubbleEvent(BubbleEvent::INGRIDIENT_FALL_COMPLETE, piece));
    }
    BubbleCell& cell = field().getCellByPosition(*action->from);
    registerAction(action, *action->from);
    if (action->reason == BubbleActionReason::MATCH)
        addCellsToDamageAround(cell);
    else
        field().affectElementsAdjacentToCell(cell);
    cell.collectElement(action->delay);
    if (action->comboType == BubbleCombinationPattern::SHAPE_4LINE) piece->addEffectPreciousCollect();
    animator().anyPieceCollected = true;
    damageGlass(cell, *piece);
}

bool staysAsTimerBomb(const BallPtr& part) {
    return part &&
           (part->getSubType() == BaseBall::SUPERBOMB_WATERMELON || part->getSubType() == BaseBall::TIMER_BOMB_WATERMELON);
}

// Lets the other pieces of the match fly into `piece`, which then becomes a special piece.
void absorbAndTransform(const BubbleActionTransformVO& action, BubbleCell& cell, const BallPtr& piece) {
    const bool five = action.comboType == BubbleCombinationPattern::SHAPE_5LINE;
    if (five && !piece->isWorm()) {
        SuperTransformAnimation::transformToSuper(*piece, action.transformParts);
        damageGlass(cell, *piece);
    }
    if (cell.isSpiderWeb()) cell.destroySpiderWeb();
    std::vector<BallPtr> souls = action.transformParts;
    std::erase_if(souls, staysAsTimerBomb);
    const auto absorb = makeAnimation<SoulAbsorbAnimation>(cell, std::move(souls),
                                                           five ? superAbsorbSeconds : SoulAbsorbAnimation::ABSORB_TIME_DEFAULT);
    absorb->on(SoulAbsorbAnimation::COMPLETE, &field(),
               [piece, subtype = action.subtype] { piece->doTransform(BallType::INHERIT, subtype); });
    absorb->start();
}

void changePiece(const BubbleActionTransformVO& action, BubbleCell& cell, const BallPtr& piece) {
    const int type = action.type == BallType::INHERIT ? piece->type : action.type;
    const int subtype = action.subtype == BallType::INHERIT ? piece->getSubType() : action.subtype;
    if (type != piece->type || action.subtype == BaseBall::CHERRY_BOMB) {
        Log::i("TRANSFORM : recreate ball", cell.toString());
        field().replaceBall(cell.x, cell.y, type, subtype)->doTransform(BallType::INHERIT, BallType::INHERIT);
    } else {
        Log::i("TRANSFORM : same ball", cell.toString());
        piece->doTransform(BallType::INHERIT, subtype);
    }
}

void startTransform(const BubbleActionPtr& record, const BallPtr& piece) {
    const auto& action = static_cast<const BubbleActionTransformVO&>(*record);
    BubbleCell& cell = field().getCellByPosition(*action.from);
    registerAction(record, *piece->pos());
    if (piece->isWorm() && !piece->isWormChrysalis()) damageGlass(cell, *piece);
    if (action.breakCell && action.reason == BubbleActionReason::MATCH) {
        Log::i("Add to stack blocked around :", action.toString());
        addCellsToDamageAround(cell);
    }
    const bool changesPiece = action.type != BallType::INHERIT || action.subtype != BallType::INHERIT;
    if (!action.transformParts.empty())
        absorbAndTransform(action, cell, piece);
    else if (changesPiece)
        changePiece(action, cell, piece);
    if (action.overlay == CellType::INHERIT) return;
    cell.changeCellType(action.overlay);
    if (cell.ball()) cell.ball()->affectedBySuperPower = false;
    if (!changesPiece)
        BubbleAnimator::dispatcher().dispatch(BubbleActionCompleteEvent(field().ref(), cell.pos(), piece, BubbleAction::TRANSFORM,
                                                                        "finalizeBubbleAction : " + action.toString()));
}

void startAction(const BubbleActionPtr& action) {
    if (action->actionType == BubbleAction::CHECK) return;
    if (action->actionType == BubbleAction::UPGRADE_CELL) return field().getCellByPosition(*action->from).upgradeCellType();
    const BallPtr piece =
        action->manualBall || !action->from ? action->manualBall : field().getCellByPosition(*action->from).ball();
    if (!piece) return;
    switch (action->actionType) {
    case BubbleAction::ADD: return startAdd(action, piece);
    case BubbleAction::MOVE: return startMove(action, piece);
    case BubbleAction::JUMP: return startJump(action, piece);
    case BubbleAction::COLLECT: return startCollect(action, piece);
    case BubbleAction::TRANSFORM: return startTransform(action, piece);
    case BubbleAction::UPGRADE_CELL:
    case BubbleAction::CHECK: return;
    }
}

std::string descriptionOf(const BubbleActionVO& action) {
    std::string line = textOf(action.actionType);
    if (action.from) line += " " + action.from->toString();
    if (action.to && action.to != action.from) line += " > " + action.to->toString();
    if (action.actionType == BubbleAction::ADD)
        line += fmt::format(" {}_{}", action.manualBall->type, action.manualBall->getSubType());
    if (action.actionType == BubbleAction::TRANSFORM) {
        const auto& change = static_cast<const BubbleActionTransformVO&>(action);
        line += fmt::format(" to {}_{}", change.type, change.subtype);
        if (change.overlay != CellType::INHERIT) line += fmt::format(" cell {}", change.overlay);
    }
    if (action.actionType == BubbleAction::COLLECT && action.delay) line += fmt::format(" after {}", action.delay);
    if (action.speedFactor != 1) line += fmt::format(" x{:.1f}", action.speedFactor);
    return line;
}

void playCollectionSounds() {
    if (!animator().anyPieceCollected) return;
    SoundManager::playSound(std::string(MSound::UPLINE) + "1");
    SoundManager::playSound(std::string(MSound::VEGETABLE_YAHOO) + (rt::visualRandom().chance(0.5) ? "_1" : "_2"));
}

void startNextPack() {
    if (!animator().runningActions.empty()) return;
    animator().cellsToDamage.clear();
    animator().anyPieceCollected = animator().anyPieceMoved = false;
    if (animator().queuedPacks.empty()) return BubbleAnimator::checkAndProcessNextAction();
    const BubbleActionsPack pack = std::move(animator().queuedPacks.front());
    animator().queuedPacks.pop_front();
    if (pack.empty()) return BubbleAnimator::checkAndProcessNextAction();

    BubbleLog::write("pack of {}", pack.size());
    // This flag must be a local variable. An action in this loop can already start the next group of actions, and that resets the
    // flags in State.
    bool anyRegistered = false;
    for (const BubbleActionPtr& action : pack) {
        if (BubbleLog::lineListener) BubbleLog::write("{}", descriptionOf(*action));
        const int before = animator().registeredActionCount;
        startAction(action);
        anyRegistered |= animator().registeredActionCount != before;
    }
    playCollectionSounds();
    field().collectCompleteStorages();
    damageCells();
    // Normally, the next group of actions starts when all actions in `pack` have ended. If there is no action to wait for, start
    // the next group now.
    if (!anyRegistered) BubbleAnimator::checkAndProcessNextAction();
}

void AnimatorState::onComplete(BubbleActionCompleteEvent& report) {
    if (report.field != field) return; // the report comes from a level that has ended
    const ActionKey key{report.actionType, report.pos.y, report.pos.x};
    if (!runningActions.erase(key)) Log::w("Attempt to delete unregistered action: " + key.toString());
    const bool changesCell = report.actionType != BubbleAction::COLLECT && report.actionType != BubbleAction::TRANSFORM;
    if (changesCell && report.piece && !report.piece->isDisposed())
        BubbleField::getInstance()->bindBallToCell(report.pos.x, report.pos.y, report.piece);
    BubbleAnimator::checkAndProcessNextAction();
}

} // namespace

rt::Dispatcher& BubbleAnimator::dispatcher() {
    static rt::Dispatcher dispatcher;
    return dispatcher;
}

void BubbleAnimator::start(rt::OwnerRef field) {
    animator().started = animator().active = true;
    animator().field = std::move(field);
    dispatcher().on(BubbleEvent::BUBBLE_ACTION_COMPLETE, &animator(), &AnimatorState::onComplete);
}

void BubbleAnimator::stop() {
    animator().started = animator().active = false;
    animator().stopAndRelease();
}

void BubbleAnimator::setPaused(bool paused) {
    if (!animator().started || animator().active == !paused) return;
    animator().active = !paused;
    if (!paused) startNextPack();
}

void BubbleAnimator::addActionsPack(BubbleActionsPack pack) {
    if (!animator().started) return;
    animator().queuedPacks.push_back(std::move(pack));
    if (animator().active && animator().queuedPacks.size() == 1) startNextPack();
}

void BubbleAnimator::checkAndProcessNextAction() {
    if (!animator().started || !animator().runningActions.empty()) return;
    if (!animator().queuedPacks.empty())
        startNextPack();
    else
        dispatchBubbleEvent(BubbleEvent::NEXT_STEP);
}

bool BubbleAnimator::isIdle() { return animator().active && animator().queuedPacks.empty() && animator().runningActions.empty(); }
int BubbleAnimator::actionsInProcessTotal() { return int(animator().runningActions.size()); }

std::string BubbleAnimator::getDump() {
    std::string queued, flying, blocked;
    for (const BubbleActionsPack& pack : animator().queuedPacks)
        for (const BubbleActionPtr& action : pack) queued += (queued.empty() ? "" : ",") + action->toString();
    for (const auto& [key, action] : animator().runningActions)
        flying += (flying.empty() ? "" : ",") + key.toString() + ":" + action->toString();
    for (const int index : animator().cellsToDamage)
        blocked += (blocked.empty() ? "" : ",") + BubblePosition{index % 8, index / 8}.toString();
    return "* BubbleAnimator: \n- _actionsQueue : " +
           (animator().started ? fmt::format("{} : {}", animator().queuedPacks.size(), queued) : std::string()) +
           fmt::format("\n- _active : {}\n- _blockedItemsStack : {}\n- _hasAnyBallMoved : {}\n- _hasAnyMatchCollected : {}\n"
                       "- _actionsInProcessTotal : {}\n- actionsInProcess : Actions in process : {} : {}",
                       animator().active, blocked, animator().anyPieceMoved, animator().anyPieceCollected,
                       animator().runningActions.size(), animator().runningActions.size(), flying);
}

} // namespace hollyfen
