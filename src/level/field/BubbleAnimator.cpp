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

constexpr double lineOfFiveMergeSeconds = 0.5; // duration in which five pieces in a line merge into one super vegetable

// Identifies a running action. Each cell can have only one running action of each kind.
struct ActionId {
    BubbleAction kind;
    int row, column;
    auto operator<=>(const ActionId&) const = default;
    std::string toString() const { return textOf(kind) + BubblePosition{column, row}.toString(); }
};

struct RowOrder {
    bool operator()(BubblePosition a, BubblePosition b) const { return a.y != b.y ? a.y < b.y : a.x < b.x; }
};

// A pack is a group of actions that start together. The next pack starts when all of them have ended.
struct FieldAnimation : LevelPart {
    bool started = false, isPaused = false;
    rt::OwnerRef field;
    std::deque<BubbleActionsPack> queuedActionPacks;
    std::map<ActionId, BubbleActionPtr> runningActions;
    // The next three variables describe only the pack that is playing now.
    // `cellsToDamage`: cells that can be damaged because a piece beside them was matched. Each cell is damaged at most once, even
    // if several pieces beside it were matched.
    std::set<BubblePosition, RowOrder> cellsToDamage;
    bool anyPieceCollected = false, anyPieceMoved = false;
    int startedActionCount = 0; // how many actions `runningActions` has contained since the start of the level

    void onComplete(BubbleActionCompleteEvent& report);
};
FieldAnimation& fieldAnimation() { return levelPart<FieldAnimation>(); }

BubbleField& field() { return *BubbleField::getInstance(); }

void startNextActionPack();

// An action is a change on the field, for example a falling piece. Called when an action starts. `at` is the cell where the
// action ends. The turn waits until no action is left in `runningActions`. onComplete() removes the action when it has ended.
void registerAction(const BubbleActionPtr& action, BubblePosition at) {
    const ActionId key{action->actionType, at.y, at.x};
    const auto [entry, isNew] = fieldAnimation().runningActions.try_emplace(key, action);

    // Two actions of the same kind should never run in the same cell. If this happens, the turn waits for only one of them.
    if (!isNew)
        return Log::w("Attempt to override registered action: " + key.toString(), ":", entry->second->toString(), ">",
                      action->toString());

    ++fieldAnimation().startedActionCount;
}

// -- Effects of a match on the neighbouring cells

// Called when the piece in `cell` is matched. A match also damages the obstacles, snails and goo in the four cells beside it.
// Remembers these cells. damageCellsBesideMatches() damages them later.
void markNeighboursForDamage(const BubbleCell& cell) {
    const int x = cell.x, y = cell.y;
    for (const BubblePosition& position : {BubblePosition{x, y + 1}, {x, y - 1}, {x + 1, y}, {x - 1, y}}) {
        if (!position.isValid()) continue; // outside the field
        const BubbleCell& neighbour = field().getCellByPosition(position);
        const bool hasObstacle = neighbour.isBlocked() || neighbour.isFrozen() || neighbour.isCloud();
        const bool hasSnailOrGoo = neighbour.ball() && neighbour.ball()->hasHitPoints();
        if (hasObstacle || hasSnailOrGoo) fieldAnimation().cellsToDamage.insert(position);
    }
}

void infectCellsAround(BubbleCell& mushroom) {
    auto targets =
        BubbleMatch::getCellsAffectedBySuperPower(field().getFieldCells(), BubbleCell::MUSHROOM_INFECTION_PHASE, mushroom.pos());
    makeAnimation<MushroomInfectionAnimation>(mushroom, std::move(targets))->start();
    if (!MegaHarvest::isActive()) BubbleMain::getInstance()->mushroomsInfected = true;
}

void damageOverlay(BubbleCell& cell) {
    const int oldOverlay = cell.getCellType();
    cell.upgradeCellType();
    const int newOverlay = cell.getCellType();
    BubbleLog::write("hit {} {} > {}", cell.pos().toString(), oldOverlay, newOverlay);
    const bool isNowRipeMushroom = newOverlay != oldOverlay && newOverlay == BubbleCell::MUSHROOM_INFECTION_PHASE;
    if (isNowRipeMushroom) infectCellsAround(cell);
}

// Called when matched pieces are collected. Damages the obstacles, snails and goo beside them. Each of them takes one hit, even
// if several matched pieces are beside it.
void damageCellsBesideMatches() {
    // Take the cells that markNeighboursForDamage() has remembered.
    const auto cellsToDamage = std::exchange(fieldAnimation().cellsToDamage, {});
    for (const BubblePosition& position : cellsToDamage) {
        BubbleCell& cell = field().getCellByPosition(position);

        // Matches do not damage snow and frogs. Snow melts by itself, and only the booster "pick" removes frogs.
        const bool isFrog = cell.isSwampGenerator();
        if (cell.isSnowCovered() || isFrog) continue;

        // Damage the obstacle in the cell, or otherwise the snail or goo.
        if (cell.isBlocked() || cell.isFrozen() || cell.isCloud())
            damageOverlay(cell);
        else if (cell.ball() && cell.ball()->hasHitPoints())
            cell.damagePiece();
    }
}

void damageGlass(BubbleCell& cell, const BaseBall& piece) {
    if (cell.isGlass() && piece.isAvailableToGlassUpdate()) cell.updateGroundType();
}

// -- Starting one action

void startAdd(const BubbleActionPtr& action, const BallPtr& piece) {
    registerAction(action, *action->to);
    fieldAnimation().anyPieceMoved = true;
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
    fieldAnimation().anyPieceMoved = true;
    if (piece->isBox()) SoundManager::addPostSound(MSound::BOX_FALL);
    piece->jump();
}

// Tells the level that an ingredient has reached an exit and leaves the field.
void reportFallenIngredient(const BallPtr& piece) {
    const auto ingredient = std::dynamic_pointer_cast<IngredientBall>(piece);
    if (!ingredient || ingredient->isFallen) return;
    ingredient->isFallen = true;
    BubbleLog::write("event {} {}", BubbleEvent::INGRIDIENT_FALL_COMPLETE, piece->toString());
    BubbleAnimator::dispatcher().dispatch(BubbleEvent(BubbleEvent::INGRIDIENT_FALL_COMPLETE, piece));
}

// Lets a piece that is being collected affect the cells beside it. A match damages the obstacles there. A piece that a bomb or a
// booster has hit goes into the baskets there. Matched pieces have done this before, when the match was found.
void affectNeighbours(const BubbleActionVO& action, BubbleCell& cell) {
    const bool isMatched = action.reason == BubbleActionReason::MATCH;
    if (isMatched)
        markNeighboursForDamage(cell);
    else
        field().affectElementsAdjacentToCell(cell);
}

// Takes the piece out of its cell. The piece also affects the cells beside it and the glass under it.
void collectPiece(const BubbleActionVO& action, BubbleCell& cell, BaseBall& piece) {
    affectNeighbours(action, cell); // only possible while the piece is in its cell
    cell.collectElement(action.delay);
    const bool isInLineOfFour = action.comboType == BubbleCombinationPattern::SHAPE_4LINE;
    if (isInLineOfFour) piece.addEffectPreciousCollect(); // a flash
    fieldAnimation().anyPieceCollected = true;            // makes startActionPack() play a sound
    damageGlass(cell, piece);
}

// Lets the piece leave the field, for example after a match.
void startCollect(const BubbleActionPtr& action, const BallPtr& piece) {
    // A super watermelon is not collected yet. Another action turns it into a timer bomb, which explodes in the next step.
    if (piece->getSubType() == BaseBall::SUPERBOMB_WATERMELON) return;
    if (action->leavesField) reportFallenIngredient(piece); // only counts the ingredient
    registerAction(action, *action->from);                  // from now on, the turn waits until the piece has been collected
    collectPiece(*action, field().getCellByPosition(*action->from), *piece);
}

// Also returns true for a timer bomb. A super watermelon explodes twice, and is a timer bomb between the two explosions.
bool isSuperWatermelon(const BallPtr& piece) {
    return piece &&
           (piece->getSubType() == BaseBall::SUPERBOMB_WATERMELON || piece->getSubType() == BaseBall::TIMER_BOMB_WATERMELON);
}

// Shows a flash behind the piece, along the line of the match.
void showFlash(BaseBall& piece, const BubbleActionTransformVO& action) {
    SuperTransformAnimation::transformToSuper(piece, action.transformParts);
}

// Returns the other pieces of the match, which fly into the new special piece.
std::vector<BallPtr> piecesToAbsorb(const BubbleActionTransformVO& action) {
    std::vector<BallPtr> pieces = action.transformParts;
    std::erase_if(pieces, isSuperWatermelon); // a super watermelon stays in its cell, because it explodes there
    return pieces;
}

// Called when a match turns `piece` into a special piece, for example a bomb. The other pieces of the match fly into `piece`.
// When they have arrived, `piece` changes.
void absorbAndTransform(const BubbleActionTransformVO& action, BubbleCell& cell, const BallPtr& piece) {
    // A new super vegetable also shows a flash and damages the glass under it. Other special pieces do not do this.
    const bool becomesSuperVegetable = action.subtype == BaseBall::SUPERBOMB;
    if (becomesSuperVegetable) {
        showFlash(*piece, action);
        damageGlass(cell, *piece);
    }

    // The match frees the piece from a spider's web.
    if (cell.isSpiderWeb()) cell.destroySpiderWeb();

    // Let the other pieces fly into `piece`. This takes longer if five pieces in a line were matched.
    const bool isLineOfFive = action.comboType == BubbleCombinationPattern::SHAPE_5LINE;
    const double flightSeconds = isLineOfFive ? lineOfFiveMergeSeconds : SoulAbsorbAnimation::ABSORB_TIME_DEFAULT;
    const auto flight = makeAnimation<SoulAbsorbAnimation>(cell, piecesToAbsorb(action), flightSeconds);

    // When they have arrived, turn `piece` into the special piece.
    flight->on(SoulAbsorbAnimation::COMPLETE, &field(), [piece, subtype = action.subtype] { piece->doTransform(subtype); });
    flight->start();
}

// Turns a piece into another piece without an animation, for example when a flask has hit it. A piece has a type, such as
// "tomato", and a subtype, such as "cherry bomb".
void changePieceAtOnce(const BubbleActionTransformVO& action, BubbleCell& cell, const BallPtr& piece) {
    // INHERIT means that the piece keeps its type or subtype.
    const int newType = action.type == BallType::INHERIT ? piece->type : action.type;
    const int newSubtype = action.subtype == BallType::INHERIT ? piece->getSubType() : action.subtype;

    // A piece can change its subtype, but not its type. A cherry bomb also needs a new piece, because it has its own class.
    const bool needsNewPiece = newType != piece->type || action.subtype == BaseBall::CHERRY_BOMB;

    // In both cases, the piece reports the end of the change, because the turn waits for it. doTransform() does this by itself.
    if (needsNewPiece) {
        Log::i("TRANSFORM : recreate ball", cell.toString());
        const BallPtr newPiece = field().replaceBall(cell.x, cell.y, newType, newSubtype);
        newPiece->reportTransformEnd();
    } else {
        Log::i("TRANSFORM : same ball", cell.toString());
        piece->doTransform(newSubtype);
    }
}

void changePiece(const BubbleActionTransformVO& action, BubbleCell& cell, const BallPtr& piece) {
    const bool isCausedByMatch = !action.transformParts.empty();
    if (isCausedByMatch)
        absorbAndTransform(action, cell, piece); // first, the other pieces of the match fly into this piece
    else
        changePieceAtOnce(action, cell, piece);
}

// Changes only the overlay of the cell, for example adds swamp.
void changeOverlay(const BubbleActionTransformVO& action, BubbleCell& cell, const BallPtr& piece) {
    cell.changeCellType(action.overlay);
    if (cell.ball()) cell.ball()->affectedBySuperPower = false; // from now on, other effects can hit the piece
    // The turn waits until the end of this action is reported. A changed piece reports it by itself, but here no piece changes.
    BubbleAnimator::dispatcher().dispatch(BubbleActionCompleteEvent(field().weakRef(), cell.pos(), piece, BubbleAction::TRANSFORM,
                                                                    "finalizeBubbleAction : " + action.toString()));
}

// Changes either the overlay of a cell (for example, adds swamp) or its piece (for example, turns a tomato into a bomb).
void startTransform(const BubbleActionPtr& record, const BallPtr& piece) {
    const auto& action = static_cast<const BubbleActionTransformVO&>(*record);
    BubbleCell& cell = field().getCellByPosition(*action.from); // the cell of the piece
    registerAction(record, cell.pos());                         // the turn continues when the change has ended

    // A worm that becomes a chrysalis damages the glass under it, like a collected piece.
    const bool becomesChrysalis = action.subtype == BaseBall::WORM_TRANFORM_2;
    if (becomesChrysalis) damageGlass(cell, *piece);

    // A match also damages the obstacles beside the piece, for example leaves.
    if (action.damagesNeighbours()) {
        Log::i("Add to stack blocked around :", action.toString());
        markNeighboursForDamage(cell);
    }

    if (action.changesOverlay())
        changeOverlay(action, cell, piece);
    else if (action.changesPiece())
        changePiece(action, cell, piece);
}

BallPtr pieceOf(const BubbleActionVO& action) {
    if (action.manualBall || !action.from) return action.manualBall;
    return field().getCellByPosition(*action.from).ball();
}

// Starts one change of the field, for example lets a piece fall or collects it.
void startAction(const BubbleActionPtr& action) {
    // This kind of action damages the overlay of a cell, for example leaves. It needs no piece.
    if (action->actionType == BubbleAction::UPGRADE_CELL) return field().getCellByPosition(*action->from).upgradeCellType();

    // All other actions need a piece. It may have disappeared since the action was queued.
    const BallPtr piece = pieceOf(*action);
    if (!piece) return;
    switch (action->actionType) {
    case BubbleAction::ADD: return startAdd(action, piece);
    case BubbleAction::MOVE: return startMove(action, piece);
    case BubbleAction::JUMP: return startJump(action, piece);
    case BubbleAction::COLLECT: return startCollect(action, piece);
    case BubbleAction::TRANSFORM: return startTransform(action, piece);
    case BubbleAction::UPGRADE_CELL: return; // handled above
    case BubbleAction::CHECK: return;        // changes nothing
    }
}

// Returns a text about an action for the log, for example "move {x:1,y:2} > {x:1,y:3}".
std::string descriptionOf(const BubbleActionVO& action) {
    // Write what happens and in which cells.
    std::string line = textOf(action.actionType);
    if (action.from) line += " " + action.from->toString();
    if (action.to && action.to != action.from) line += " > " + action.to->toString();

    // For a new piece, write its type and subtype, for example "4_0" for a plain tomato.
    if (action.actionType == BubbleAction::ADD)
        line += fmt::format(" {}_{}", action.manualBall->type, action.manualBall->getSubType());

    // For a change, write the new type and subtype, and the new overlay of the cell. -1 means that the piece keeps its old value.
    if (action.actionType == BubbleAction::TRANSFORM) {
        const auto& change = static_cast<const BubbleActionTransformVO&>(action);
        line += fmt::format(" to {}_{}", change.type, change.subtype);
        if (change.overlay != CellType::INHERIT) line += fmt::format(" cell {}", change.overlay);
    }

    // Write the delay in milliseconds and the speed, if they are unusual.
    if (action.actionType == BubbleAction::COLLECT && action.delay) line += fmt::format(" after {}", action.delay);
    if (action.speedFactor != 1) line += fmt::format(" x{:.1f}", action.speedFactor);
    return line;
}

void playCollectionSounds() {
    if (!fieldAnimation().anyPieceCollected) return;
    SoundManager::playSound(std::string(MSound::UPLINE) + "1");
    SoundManager::playSound(std::string(MSound::VEGETABLE_YAHOO) + (rt::visualRandom().chance(0.5) ? "_1" : "_2"));
}

// Returns true if the turn must wait until the actions report their end. Returns false if there is nothing to wait for, for
// example because all pieces have disappeared since the actions were queued.
bool startEachAction(const BubbleActionsPack& pack) {
    const int oldActionCount = fieldAnimation().startedActionCount;
    for (const BubbleActionPtr& action : pack) {
        if (BubbleLog::logLineListener) BubbleLog::write("{}", descriptionOf(*action));
        startAction(action);
    }
    return fieldAnimation().startedActionCount > oldActionCount;
}

// During a turn, the field changes in several steps. The changes of one step are called a pack, for example all pieces that are
// collected together. Starts all changes of a pack. The turn continues when the last of them has ended.
void startActionPack(const BubbleActionsPack& pack) {
    BubbleLog::write("pack of {}", pack.size());
    const bool mustTurnWait = startEachAction(pack);

    // Handle the effects that all collected pieces have together.
    playCollectionSounds();            // only if a piece is collected
    field().collectCompleteStorages(); // collects the baskets that are now full
    damageCellsBesideMatches();        // for example, damages the leaves beside matched pieces

    // Usually, the end of the last change continues the turn. If no change is running, continue the turn now.
    if (!mustTurnWait) BubbleAnimator::checkAndProcessNextAction();
}

// During a turn, the field changes in several steps. The changes of one step are called a pack, for example all pieces that are
// collected together. Starts the next pack, unless the previous pack is still running.
void startNextActionPack() {
    if (!fieldAnimation().runningActions.empty()) return; // the last of these actions will start the next pack when it ends

    // Forget what the previous pack has done.
    fieldAnimation().cellsToDamage.clear();
    fieldAnimation().anyPieceCollected = fieldAnimation().anyPieceMoved = false;

    // If no pack is left, tell the field to run the next step of the turn.
    if (fieldAnimation().queuedActionPacks.empty()) {
        BubbleAnimator::dispatchBubbleEvent(BubbleEvent::NEXT_STEP);
        return;
    }

    // Take the next pack out of the queue and start it. Skip an empty pack.
    const BubbleActionsPack pack = std::move(fieldAnimation().queuedActionPacks.front());
    fieldAnimation().queuedActionPacks.pop_front();
    if (pack.empty())
        startNextActionPack();
    else
        startActionPack(pack);
}

// Called when an action has ended, for example when a piece has fallen into a cell. `report.pos` is the cell where the action has
// ended. When all running actions have ended, the turn continues.
void FieldAnimation::onComplete(BubbleActionCompleteEvent& report) {
    if (report.field != field) return; // the report comes from a level that has ended

    // Remove the action from the list of running actions.
    const ActionId key{report.actionType, report.pos.y, report.pos.x};
    const bool wasRegistered = runningActions.erase(key) > 0;
    if (!wasRegistered) Log::w("Attempt to delete unregistered action: " + key.toString());

    // If a piece has moved, store it in the cell where it has arrived.
    const bool hasMoved = report.actionType == BubbleAction::ADD || report.actionType == BubbleAction::MOVE ||
                          report.actionType == BubbleAction::JUMP;
    if (hasMoved && report.piece && !report.piece->isDisposed())
        BubbleField::getInstance()->bindBallToCell(report.pos.x, report.pos.y, report.piece);

    // If no other action is running, start the next group of actions.
    BubbleAnimator::checkAndProcessNextAction();
}

} // namespace

rt::EventDispatcher& BubbleAnimator::dispatcher() {
    static rt::EventDispatcher dispatcher;
    return dispatcher;
}

void BubbleAnimator::start(rt::OwnerRef field) {
    fieldAnimation().started = true;
    fieldAnimation().isPaused = false;
    fieldAnimation().field = std::move(field);
    dispatcher().on(BubbleEvent::BUBBLE_ACTION_COMPLETE, &fieldAnimation(), &FieldAnimation::onComplete);
}

void BubbleAnimator::stop() {
    fieldAnimation().started = false;
    fieldAnimation().shutDown();
}

void BubbleAnimator::setPaused(bool paused) {
    if (!fieldAnimation().started || fieldAnimation().isPaused == paused) return;
    fieldAnimation().isPaused = paused;
    if (!paused) startNextActionPack();
}

void BubbleAnimator::addActionsPack(BubbleActionsPack pack) {
    if (!fieldAnimation().started) return;
    fieldAnimation().queuedActionPacks.push_back(std::move(pack));
    if (!fieldAnimation().isPaused && fieldAnimation().queuedActionPacks.size() == 1) startNextActionPack();
}

// Continues the turn unless an action is still running: starts the next pack or, if there is none, sends NEXT_STEP.
void BubbleAnimator::checkAndProcessNextAction() {
    if (!fieldAnimation().started || !fieldAnimation().runningActions.empty()) return;
    if (!fieldAnimation().queuedActionPacks.empty())
        startNextActionPack();
    else
        dispatchBubbleEvent(BubbleEvent::NEXT_STEP);
}

bool BubbleAnimator::isIdle() {
    const bool canPlay = fieldAnimation().started && !fieldAnimation().isPaused;
    return canPlay && fieldAnimation().queuedActionPacks.empty() && fieldAnimation().runningActions.empty();
}

int BubbleAnimator::actionsInProcessTotal() { return int(fieldAnimation().runningActions.size()); }

// Returns a text for error reports. It describes all changes of the field that are running or waiting, such as falling pieces.
std::string BubbleAnimator::getDump() {
    const FieldAnimation& state = fieldAnimation();

    // Make three lists, whose entries are separated by commas.
    std::string queuedActions, runningActions, cellsToDamage;
    for (const BubbleActionsPack& pack : state.queuedActionPacks)
        for (const BubbleActionPtr& action : pack) queuedActions += (queuedActions.empty() ? "" : ",") + action->toString();
    for (const auto& [key, action] : state.runningActions)
        runningActions += (runningActions.empty() ? "" : ",") + key.toString() + ":" + action->toString();
    for (const BubblePosition& position : state.cellsToDamage)
        cellsToDamage += (cellsToDamage.empty() ? "" : ",") + position.toString();

    // Write one line for each value. The names in the text are older than the names in the code.
    std::string dump = "* BubbleAnimator: ";
    const auto addLine = [&dump](const char* name, const auto& value) { dump += fmt::format("\n- {} : {}", name, value); };
    const std::size_t runningCount = state.runningActions.size();
    addLine("_actionsQueue", state.started ? fmt::format("{} : {}", state.queuedActionPacks.size(), queuedActions) : "");
    addLine("_active", state.started && !state.isPaused);
    addLine("_blockedItemsStack", cellsToDamage);
    addLine("_hasAnyBallMoved", state.anyPieceMoved);
    addLine("_hasAnyMatchCollected", state.anyPieceCollected);
    addLine("_actionsInProcessTotal", runningCount);
    addLine("actionsInProcess", fmt::format("Actions in process : {} : {}", runningCount, runningActions));
    return dump;
}

} // namespace hollyfen
