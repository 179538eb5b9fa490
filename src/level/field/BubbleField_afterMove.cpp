#include "base/log/Log.h"
#include "level/AfterMoveMechanicEvent.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/balls/storages/PizzaBall.h"
#include "level/field/BubbleField.h"
#include "level/mechanics/BossHitManager.h"
#include "level/mechanics/BugBallActionManager.h"
#include "level/mechanics/MegaHarvest.h"
#include "level/mechanics/SandWorm.h"
#include "level/mechanics/SnailManager.h"
#include "level/mechanics/SnowballMachine.h"
#include "level/mechanics/SpiderManager.h"
#include "tutorial/HelperHF.h"

// Between two moves, the spiders, snails and other mechanics of the level act in a fixed order. Each mechanic sends an event that
// starts the next mechanic.
namespace hollyfen {

namespace {

// explodeBombsOnField() waits this many milliseconds before the special pieces explode, so that the player can see the last
// match.
constexpr int explosionDelay = 100;

// Lets a mechanic of the level act, for example the spiders or the snails. `complete` is called when the mechanic has finished.
// It is called at once if `mechanic` is null, because the level then does not have this mechanic.
template <class Mechanic>
void runGameMechanic(Mechanic* mechanic, const std::function<void()>& complete) {
    if (mechanic)
        mechanic->act(complete);
    else
        complete();
}

} // namespace

// After each move of the player, the spiders, snails and other mechanics of the level act one after another. This list contains
// them in their order.
//
// In each line, the event on the left starts the function on the right. When the function has finished, it sends the event of the
// next line. Some events are named after the function that has finished, such as SPIDERS_COMPLETE. Others are named after the
// function that they start, such as SPAWN_BUG.
const std::array<BubbleField::AfterMoveStep, 12>& BubbleField::afterMoveSteps() {
    using Event = AfterMoveMechanicEvent;
    static constexpr std::array<AfterMoveStep, 12> steps{{
        {Event::START, &BubbleField::startSpidersPhase},
        {Event::SPIDERS_COMPLETE, &BubbleField::startSnowballPhase},
        {Event::SNOWBALL_COMPLETE, &BubbleField::startSwampExpansion},
        {Event::SWAMP_COMPLETE, &BubbleField::startSandWormPhase},
        {Event::SAND_WORM_COMPLETE, &BubbleField::startSnailsPhase},
        {Event::SNAILS_COMPLETE, &BubbleField::startRichSoilPhase},
        {Event::EXTRA_HERBAL_COMPLETE, &BubbleField::startMegaHarvestPhase},
        {Event::MEGA_HARVEST_COMPLETE, &BubbleField::updateCherryBombs},
        {Event::SPAWN_BUG, &BubbleField::spawnBug},
        {Event::MOVE_BUG, &BubbleField::moveBug},
        {Event::PIZZA_ROTATE, &BubbleField::rotateAllPizza},
        {Event::PIZZA_ROTATE_COMPLETE, &BubbleField::startBossPhase},
    }};
    return steps;
}

// Called each time the pieces have come to rest and no matches are left. Starts what comes next in the turn: first the mechanics
// of the level act (for example, spiders), then the boss, and then the turn ends. The mechanics and the boss can make pieces
// fall. Then this function is called again when these pieces have come to rest.
void BubbleField::executeAftermoveMechanics() {
    Log::i("Execute aftermove mechanics");
    if (phase_ == Phase::PiecesSwapped) // the player has swapped two pieces
        startStepsAfterMove();
    else if (phase_ == Phase::MechanicsDone) // the mechanics have already acted
        letBossActOrEndTurn();
    else // the boss has already acted, or the player has used a booster
        endTurn();
}

void BubbleField::startStepsAfterMove() {
    lockField();
    enter(Phase::AfterMove);
    subscribeForAfterMoveEvents();
    sendAfterMoveEvent(AfterMoveMechanicEvent::START);
}

void BubbleField::letBossActOrEndTurn() {
    const bool hasBoss = BossHitManager::isBossMode() && !HelperHF::hasInstance(); // bosses do not attack during the tutorial
    if (!hasBoss) return endTurn();
    enter(Phase::Locked);
    BossHitManager::doBossActions(); // then lets pieces fall, which leads to endTurn()
}

void BubbleField::endTurn() {
    enter(Phase::Locked);
    BubbleMain::getInstance()->checkEndGame();
}

void BubbleField::subscribeForAfterMoveEvents() {
    for (const AfterMoveStep& step : afterMoveSteps())
        BubbleMain::getInstance()->dispatcher.on(step.event, this, &BubbleField::onAfterMoveMechanicsProgressHandler);
}

void BubbleField::onAfterMoveMechanicsProgressHandler(rt::Event& event) {
    // Remove the listener before the step runs, so that the same event cannot start this step a second time in the same turn.
    BubbleMain::getInstance()->dispatcher.off(event.type, this, &BubbleField::onAfterMoveMechanicsProgressHandler);
    BubbleLog::write("chain {}", event.type);
    for (const AfterMoveStep& step : afterMoveSteps())
        if (event.type == step.event) return (this->*step.run)();
}

void BubbleField::sendAfterMoveEvent(const char* event) {
    BubbleMain::getInstance()->dispatcher.dispatch(AfterMoveMechanicEvent(event));
}

std::function<void()> BubbleField::makeNextStepCallback(const char* event) {
    return [field = rt::Weak<BubbleField>(this), event] {
        if (field) field->sendAfterMoveEvent(event);
    };
}

void BubbleField::startSpidersPhase() {
    runGameMechanic(gameData.getSpidersManager(), makeNextStepCallback(AfterMoveMechanicEvent::SPIDERS_COMPLETE));
}

void BubbleField::startSnowballPhase() {
    runGameMechanic(gameData.getSnowballMachine(), makeNextStepCallback(AfterMoveMechanicEvent::SNOWBALL_COMPLETE));
}

void BubbleField::startSandWormPhase() {
    if (SandWorm* worm = gameData.getSandWorm())
        worm->act(); // the worm sends SAND_WORM_COMPLETE when it has finished
    else
        sendAfterMoveEvent(AfterMoveMechanicEvent::SAND_WORM_COMPLETE);
}

void BubbleField::startSnailsPhase() {
    runGameMechanic(gameData.getSnailsManager(), makeNextStepCallback(AfterMoveMechanicEvent::SNAILS_COMPLETE));
}

void BubbleField::startRichSoilPhase() {
    addExtraValueHerbalField();
    sendAfterMoveEvent(AfterMoveMechanicEvent::EXTRA_HERBAL_COMPLETE);
}

// In the mode MODE_ADD_BOMBS, this step does nothing. BubbleMain::checkEndGame() later lets the bonus round (MegaHarvest) create
// its bombs.
void BubbleField::startMegaHarvestPhase() {
    MegaHarvest& harvest = MegaHarvest::getInstance();
    if (MegaHarvest::isActive() && harvest.harvestMode == MegaHarvest::MODE_ADD_EXTRABONUSES)
        harvest.startOrContinue(); // MegaHarvest sends MEGA_HARVEST_COMPLETE when it has finished
    else
        sendAfterMoveEvent(AfterMoveMechanicEvent::MEGA_HARVEST_COMPLETE);
}

void BubbleField::rotateAllPizza() {
    for (const BubbleCell* cell : getCellsWithBallsOfType(BallType::PIZZA))
        if (const auto pizza = std::dynamic_pointer_cast<PizzaBall>(cell->ball())) pizza->rotate();
    sendAfterMoveEvent(AfterMoveMechanicEvent::PIZZA_ROTATE_COMPLETE);
}

// Returns true if pieces possibly have to fall again, because a hole of the sand worm has closed, snow has melted or a bug has
// moved.
bool BubbleField::isRefillNeeded() const {
    const SandWorm* worm = gameData.getSandWorm();
    const SnowballMachine* machine = gameData.getSnowballMachine();
    return (worm && worm->anyHoleClosed()) || (machine && machine->anySnowdriftMeltdown()) ||
           BugBallActionManager::instance().anyBugWasMoved();
}

// Called when all mechanics of the level (for example, spiders) have acted after the player's move. Now the boss acts, if there
// is one, and the turn ends.
void BubbleField::startBossPhase() {
    if (isRefillNeeded()) {
        // The mechanics may have made room for other pieces, so let pieces fall first.
        enter(Phase::MechanicsDone); // in this phase, letBossActOrEndTurn() is called when the pieces have come to rest
        fullDown();
    } else if (hasExpiredCherryBomb()) {
        endTurn(); // the countdown of a bomb has reached 0, which ends the level, so the boss does not act any more
    } else {
        letBossActOrEndTurn();
    }
}

// Called when the player has won, and during the bonus round. Lets all special pieces on the field explode: super vegetables and
// bombs. Returns false if there are none.
bool BubbleField::explodeBombsOnField() {
    // Find the special pieces. Leave out frozen pieces, which lie under leaves, swamp or snow.
    Balls bombs;
    for (const auto& cell : cells_)
        if (cell->ball() && cell->ball()->isSuper() && !cell->isFrozen()) bombs.push_back(cell->ball());
    if (bombs.empty()) return false;

    // The player must not swap pieces before the explosions.
    lockField();
    BubbleLog::write("event explodeBombs {}", bombs.size());

    // After a short delay, collect the special pieces as if the player had used a booster on them. This makes them explode.
    rt::timers().afterMilliseconds(explosionDelay, this, [this, bombs = std::move(bombs)] { useBoosterOnBalls(bombs); });
    return true;
}

} // namespace hollyfen
