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

using Transform = BubbleActionTransformVO;

bool isFlask(int kind) { return BallType::isFlaskType(kind); }
bool isBox(int kind) { return BallType::isBoxType(kind); }

std::shared_ptr<Transform> makeSubtypeChange(int subtype) {
    auto action = std::make_shared<Transform>();
    action->subtype = subtype;
    return action;
}
std::shared_ptr<Transform> makeTypeChange(int type) {
    auto action = std::make_shared<Transform>();
    action->type = type;
    return action;
}
std::shared_ptr<Transform> makeOverlayChange(int overlay) {
    auto action = std::make_shared<Transform>();
    action->overlay = overlay;
    return action;
}

// Returns the random effect of a bad box on this cell: a cherry bomb, a web, leaves or, if the cell has no glass, swamp.
BubbleActionPtr makeRandomHarmfulAction(const BubbleCell& cell) {
    switch (rt::gameplayRandom().integerBelow(cell.isGlass() ? 3 : 4)) {
    case 0: return makeSubtypeChange(BaseBall::CHERRY_BOMB);
    case 1: return makeOverlayChange(CellType::SPIDER_WEB);
    case 2: return makeOverlayChange(CellType::LEAVES_1);
    default: return makeOverlayChange(CellType::SWAMP);
    }
}

// Returns what happens when a special piece, flask or box hits the piece in `cell`. `kind`: the subtype of the special piece, or
// the type of the flask or box.
BubbleActionPtr makeEffectAction(int kind, const BubbleCell& cell) {
    switch (kind) {
    case BaseBall::SUPERBOMB_PUMPKIN: return nullptr; // SuperPumpkinAnimation applies the effect
    case BaseBall::SUPERBOMB_PEPPER:
        return makeSubtypeChange(rt::gameplayRandom().chance(0.5) ? BaseBall::L_BOMB : BaseBall::T_BOMB);
    case BallType::FLASK_RED:
        return rt::gameplayRandom().chance(0.5) && !cell.isGlass() ? makeOverlayChange(CellType::SWAMP)
                                                                   : makeSubtypeChange(BaseBall::CHERRY_BOMB);
    case BallType::FLASK_GREEN:
    case BallType::BOX_GOOD: return makeTypeChange(levelTargets().getRandomTransformColorForGreenFlask());
    case BallType::BOX_SUPER: return makeSubtypeChange(BaseBall::SUPERBOMB);
    case BallType::BOX_BAD: return makeRandomHarmfulAction(cell);
    default: break;
    }
    if (isBox(kind)) return makeTypeChange(BallType::getPrimitiveTypeBox(kind));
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
    action.delay = chainLevel;
}

// Applies the effect of one special piece, flask or box to the affected cells.
class PowerActivation {
public:
    PowerActivation(const CellGrid& cells, ActionMatrix& matrix, int kind, int chainLevel)
        : cells_(cells), cellActions_(matrix), kind_(kind), chainLevel_(chainLevel) {}

    void applyToCell(const BubblePosition& position) {
        BubbleCell& cell = *cells_[position.y][position.x];
        BubbleActionPtr& claim = cellActions_[position.y][position.x];
        if (claim && !isFlask(kind_) && !isBox(kind_)) return;
        if (!isPumpkin()) claim = claimedCellMark();
        if (cell.isImmuneToSuperEffects()) return;
        if (cell.isLeaves() || cell.isSwamp() || cell.isSpiderWeb() || cell.isFlower() || cell.isCloud()) {
            if (isPumpkin()) return;
            if (!isBox(kind_) && !isFlask(kind_) && kind_ != BaseBall::SUPERBOMB_PEPPER)
                addAction<BubbleActionUpgradeCellVO>(cell);
            if (cell.isLeaves() || cell.isSwamp()) return; // leaves and swamp protect the piece that they cover
        }
        const BallPtr piece = cell.ball();
        if (piece &&
            (piece->isOfBaseType() || piece->isFlask() || piece->isBox() || (piece->hasHitPoints() && piece->hitPoints() == 1))) {
            hitPiece(cell, *piece);
        } else if (piece && piece->isMiniBasket() && canHitPieceIn(cell)) {
            static_cast<MiniBasketBall&>(*piece).overturn();
        } else if (piece && piece->hasHitPoints() && canHitPieceIn(cell)) {
            piece->upgradeFast();
            if (piece->hitPoints() == 0) addAction<BubbleActionCollectVO>(cell);
        } else if (cell.isBlocked() && !cell.isClosed()) {
            addAction<BubbleActionCollectVO>(cell);
        }
    }

    BubbleActionsPack actions;

private:
    bool isPumpkin() const { return kind_ == BaseBall::SUPERBOMB_PUMPKIN; }
    bool canHitPieceIn(const BubbleCell& cell) const { return !cell.isFrozen() && !isPumpkin(); }

    template <class Action>
    void addAction(const BubbleCell& cell) {
        actions.push_back(std::make_shared<Action>());
        initSuperPowerAction(*actions.back(), cell, chainLevel_);
    }

    void hitPiece(BubbleCell& cell, const BaseBall& piece) {
        if (cell.isSnowCovered()) {
            if (kind_ == BaseBall::SUPERBOMB_AUBERGINE) return;
            if (piece.isFlask() || piece.isBox()) return cell.setSnowLevel(0);
        }
        BubbleActionPtr action = makeEffectAction(kind_, cell);
        if (!action) return;
        initSuperPowerAction(*action, cell, chainLevel_);
        action->breakCell = true;
        action = checkCreateTimerBomb(action, cell);
        actions.push_back(action);
        if (!piece.canBeActivated()) return;
        ++action->delay;
        const BubbleActionsPack more = activateSpecialItem(cells_, cell.pos(), cellActions_, chainLevel_ + 1);
        actions.insert(actions.end(), more.begin(), more.end());
    }

    const CellGrid& cells_;
    ActionMatrix& cellActions_;
    const int kind_, chainLevel_;
};

} // namespace

const BubbleActionPtr& claimedCellMark() {
    static const BubbleActionPtr check = std::make_shared<BubbleActionCheckVO>();
    return check;
}

BubbleActionPtr checkCreateTimerBomb(const BubbleActionPtr& action, const BubbleCell& cell) {
    if (!cell.ball() || cell.ball()->getSubType() != BaseBall::SUPERBOMB_WATERMELON || action->actionType == BubbleAction::CHECK)
        return action;
    auto bomb = makeSubtypeChange(BaseBall::TIMER_BOMB_WATERMELON);
    bomb->from = action->from;
    bomb->reason = action->reason;
    bomb->breakCell = action->breakCell;
    bomb->delay = action->delay;
    return bomb;
}

BubbleActionsPack activateSpecialItem(const CellGrid& cells, BubblePosition position, ActionMatrix& matrix, int chainLevel) {
    BubbleCell& cell = *cells[position.y][position.x];
    const BallPtr activator = cell.ball();
    if (!activator) return {};
    if (const auto box = std::dynamic_pointer_cast<BoxBall>(activator)) {
        if (box->wasActivated()) return {};
        box->activate();
    }
    const int kind = activator->getSuperPowerType();
    const std::vector<BubblePosition> area = BubbleMatch::getCellsAffectedBySuperPower(cells, kind, position);
    if (BubbleLog::lineListener) BubbleLog::write("fire {} area{}", cell.toString(), textOf(area));
    PowerActivation power(cells, matrix, kind, chainLevel);
    for (const BubblePosition& reached : area) power.applyToCell(reached);
    if (!area.empty()) BubbleMatch::startSuperPowerAnimation(cell, kind, area);
    levelTargets().addCollectedSuperItem(*activator);
    return std::move(power.actions);
}

} // namespace hollyfen
