#include "level/field/BubbleActivation.h"

#include "level/BubbleLog.h"
#include "level/LevelTargets.h"
#include "level/balls/BaseBall.h"
#include "level/balls/ingredients/BoxBall.h"
#include "level/balls/storages/MiniBasketBall.h"
#include "level/field/BubbleMatch.h"
#include "runtime/data/Random.h"

namespace hollyfen {

namespace {

using TransformAction = BubbleActionTransformVO;

std::shared_ptr<TransformAction> makeSubtypeChangeAction(int subtype) {
    auto action = std::make_shared<TransformAction>();
    action->subtype = subtype;
    return action;
}
std::shared_ptr<TransformAction> makeTypeChangeAction(int type) {
    auto action = std::make_shared<TransformAction>();
    action->type = type;
    return action;
}
std::shared_ptr<TransformAction> makeOverlayChangeAction(int overlay) {
    auto action = std::make_shared<TransformAction>();
    action->overlay = overlay;
    return action;
}

// Returns the random effect of a bad box on this cell: a cherry bomb, a web, leaves or, if the cell has no glass, swamp.
BubbleActionPtr makeRandomHarmfulAction(const BubbleCell& cell) {
    switch (rt::gameplayRandom().integerBelow(cell.isGlass() ? 3 : 4)) {
    case 0: return makeSubtypeChangeAction(BaseBall::CHERRY_BOMB);
    case 1: return makeOverlayChangeAction(CellType::SPIDER_WEB);
    case 2: return makeOverlayChangeAction(CellType::LEAVES_1);
    default: return makeOverlayChangeAction(CellType::SWAMP);
    }
}

// Called when a special piece, flask or box hits the piece in `cell`. Returns what happens to the piece that was hit.
//
// `kind` says what has hit it. For a special piece, such as a bomb, this is its subtype, a number below 100. For a flask or a
// box, it is the type, a number from 800 on. So one variable is enough for both.
BubbleActionPtr makeHitAction(int kind, const BubbleCell& cell) {
    switch (kind) {
    // A super pumpkin has its own effect, which SuperPumpkinAnimation applies.
    case BaseBall::SUPERBOMB_PUMPKIN: return nullptr;

    // A super pepper turns the piece into a bomb.
    case BaseBall::SUPERBOMB_PEPPER:
        return makeSubtypeChangeAction(rt::gameplayRandom().chance(0.5) ? BaseBall::L_BOMB : BaseBall::T_BOMB);

    // A red flask harms the player: the cell becomes a swamp, or the piece becomes a cherry bomb. A cell with glass cannot become
    // a swamp.
    case BallType::FLASK_RED: {
        const bool wantsSwamp = rt::gameplayRandom().chance(0.5);
        const bool canGetSwamp = !cell.isGlass();
        return wantsSwamp && canGetSwamp ? makeOverlayChangeAction(CellType::SWAMP)
                                         : makeSubtypeChangeAction(BaseBall::CHERRY_BOMB);
    }

    // A green flask or a good box turns the piece into a vegetable that is a target of the level, if there is one.
    case BallType::FLASK_GREEN:
    case BallType::BOX_GOOD: return makeTypeChangeAction(levelTargets().getRandomTransformColorForGreenFlask());

    // A super box turns the piece into a super vegetable, and a bad box harms the player.
    case BallType::BOX_SUPER: return makeSubtypeChangeAction(BaseBall::SUPERBOMB);
    case BallType::BOX_BAD: return makeRandomHarmfulAction(cell);
    default: break;
    }

    // All other boxes show a vegetable. They turn the piece into this vegetable.
    if (BallType::isBoxType(kind)) return makeTypeChangeAction(BallType::getPrimitiveTypeBox(kind));

    // All other special pieces, such as bombs, collect the piece.
    return std::make_shared<BubbleActionCollectVO>();
}

std::string textOf(const std::vector<BubblePosition>& area) {
    std::string text;
    for (const BubblePosition& position : area) text += " " + position.toString();
    return text;
}

void initSuperPowerAction(BubbleActionVO& action, const BubbleCell& cell, int chainLevel) {
    action.from = cell.pos();
    action.reason = BubbleActionReason::AFFECTED_BY_SUPERPOWER;
    action.delay = chainLevel; // milliseconds; later pieces of a chain reaction are collected a little later
}

// The effect of one special piece, flask or box on other cells.
class PowerActivation {
public:
    PowerActivation(const CellGrid& cells, ActionMatrix& cellActions, int chainLevel)
        : cells_(cells), plannedActions_(cellActions), chainLevel_(chainLevel) {}

    // Lets the special piece, flask or box in this cell take effect. For example, an L bomb hits all pieces in its row and
    // column. Returns the actions that collect or change these pieces.
    BubbleActionsPack activatePieceIn(BubbleCell& cell) {
        const BallPtr piece = cell.ball();
        if (!piece) return {};
        if (const auto box = std::dynamic_pointer_cast<BoxBall>(piece)) {
            if (box->wasActivated()) return {}; // each box opens only once
            box->activate();
        }
        kind_ = piece->getSuperPowerType();
        const std::vector<BubblePosition> affectedCells = BubbleMatch::getCellsAffectedBySuperPower(cells_, kind_, cell.pos());
        if (BubbleLog::logLineListener) BubbleLog::write("fire {} area{}", cell.toString(), textOf(affectedCells));
        for (const BubblePosition& position : affectedCells) hitCell(position); // if a special piece is hit, it takes effect too
        if (!affectedCells.empty()) BubbleMatch::startSuperPowerAnimation(cell, kind_, affectedCells);
        levelTargets().addCollectedSuperItem(*piece); // special pieces, flasks and boxes can be targets of the level
        return std::move(actions_);
    }

private:
    void hitCell(const BubblePosition& position) {
        BubbleCell& cell = *cells_[position.y][position.x];
        BubbleActionPtr& cellAction = plannedActions_[position.y][position.x];
        const bool isClaimed = cellAction != nullptr;     // another match or special piece already affects this cell
        if (isClaimed && !isFlaskOrBox()) return;         // only flasks and boxes also affect claimed cells
        if (!isPumpkin()) cellAction = claimedCellMark(); // a pumpkin leaves the cell free for other effects
        if (cell.isImmuneToSuperEffects()) return;
        const bool hasOverlay = cell.isLeaves() || cell.isSwamp() || cell.isSpiderWeb() || cell.isFlower() || cell.isCloud();
        if (hasOverlay && isPumpkin()) return;
        const bool canDamageOverlays = !isFlaskOrBox() && kind_ != BaseBall::SUPERBOMB_PEPPER;
        if (hasOverlay && canDamageOverlays) addAction<BubbleActionUpgradeCellVO>(cell);
        const bool isPieceProtected = cell.isLeaves() || cell.isSwamp();
        if (!isPieceProtected) damagePieceIn(cell);
    }

    // The super pumpkin is special, because SuperPumpkinAnimation applies most of its effects.
    bool isPumpkin() const { return kind_ == BaseBall::SUPERBOMB_PUMPKIN; }
    bool isFlaskOrBox() const { return BallType::isFlaskType(kind_) || BallType::isBoxType(kind_); }

    void damagePieceIn(BubbleCell& cell) {
        const BallPtr piece = cell.ball();
        const bool canDamagePiece = piece && !cell.isFrozen() && !isPumpkin();
        const bool hasLastHitPoint = piece && piece->hasHitPoints() && piece->hitPoints() == 1;
        if (piece && (piece->isOfBaseType() || piece->isFlask() || piece->isBox() || hasLastHitPoint)) {
            hitPiece(cell, *piece);
        } else if (canDamagePiece && piece->isMiniBasket()) {
            static_cast<MiniBasketBall&>(*piece).overturn();
        } else if (canDamagePiece && piece->hasHitPoints()) {
            piece->upgradeFast(); // takes several hit points from a snail
            if (piece->hitPoints() == 0) addAction<BubbleActionCollectVO>(cell);
        } else if (cell.isBlocked() && !cell.isClosed()) {
            addAction<BubbleActionCollectVO>(cell);
        }
    }

    template <class Action>
    void addAction(const BubbleCell& cell) {
        actions_.push_back(std::make_shared<Action>());
        initSuperPowerAction(*actions_.back(), cell, chainLevel_);
    }

    // Collects or transforms the piece. If it is a special piece, flask or box, this also activates it, which can lead to a chain
    // reaction.
    void hitPiece(BubbleCell& cell, const BaseBall& piece) {
        if (cell.isSnowCovered()) {
            if (kind_ == BaseBall::SUPERBOMB_AUBERGINE) return;
            if (piece.isFlask() || piece.isBox()) return cell.setSnowDepth(0); // the snow protects them from the first hit
        }
        BubbleActionPtr action = makeHitAction(kind_, cell);
        if (!action) return;
        initSuperPowerAction(*action, cell, chainLevel_);
        action = checkCreateTimerBomb(action, cell);
        actions_.push_back(action);
        if (!piece.canBeActivated()) return;
        const int nextChainLevel = chainLevel_ + 1;
        action->delay = nextChainLevel;
        const BubbleActionsPack chainActions = activateSpecialItem(cells_, cell.pos(), plannedActions_, nextChainLevel);
        actions_.insert(actions_.end(), chainActions.begin(), chainActions.end());
    }

    const CellGrid& cells_;
    // The actions that the turn has already planned. hitCell() adds marks for the cells that it hits.
    ActionMatrix& plannedActions_;
    const int chainLevel_;      // 1 for the first special piece, 2 for the special pieces that it hits, and so on
    int kind_ = 0;              // the subtype of the special piece, or the type of the flask or box
    BubbleActionsPack actions_; // what happens to the pieces and overlays in the hit cells
};

} // namespace

const BubbleActionPtr& claimedCellMark() {
    static const BubbleActionPtr mark = std::make_shared<BubbleActionCheckVO>();
    return mark;
}

// Called when a piece explodes or is hit. `action` says what would happen to the piece, for example that it is collected. Usually
// returns the same action. But a super watermelon explodes twice: after its first explosion, it becomes a timer bomb. So for a
// super watermelon, returns an action that turns it into a timer bomb.
BubbleActionPtr checkCreateTimerBomb(const BubbleActionPtr& action, const BubbleCell& cell) {
    const bool isSuperWatermelon = cell.ball() && cell.ball()->getSubType() == BaseBall::SUPERBOMB_WATERMELON;
    if (!isSuperWatermelon) return action;

    // The new action has the same place, cause and time as the old action.
    auto bomb = makeSubtypeChangeAction(BaseBall::TIMER_BOMB_WATERMELON);
    bomb->from = action->from;
    bomb->reason = action->reason;
    bomb->breakCell = action->breakCell;
    bomb->delay = action->delay;
    return bomb;
}

BubbleActionsPack activateSpecialItem(const CellGrid& cells, BubblePosition position, ActionMatrix& cellActions, int chainLevel) {
    return PowerActivation(cells, cellActions, chainLevel).activatePieceIn(*cells[position.y][position.x]);
}

} // namespace hollyfen
