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
void actOrComplete(Mechanic* mechanic, const std::function<void()>& complete) {
    if (mechanic)
        mechanic->act(complete);
    else
        complete();
}

} // namespace

// The functions that run after each move, from top to bottom. Each function is started by the event in front of it. When it has
// finished, it sends the event of the next line.
const std::array<BubbleField::AfterMoveStep, 12>& BubbleField::afterMoveSteps() {
    using Event = AfterMoveMechanicEvent;
    static constexpr std::array<AfterMoveStep, 12> steps{{
        {Event::START, &BubbleField::startSpidersPhase},
        {Event::SPIDERS_COMPLETE, &BubbleField::startSnowballPhase},
        {Event::SNOWBALL_COMPLETE, &BubbleField::startSwampExpansion},
        {Event::SWAMP_COMPLETE, &BubbleField::startSandWormPhase},
        {Event::SAND_WORM_COMPLETE, &BubbleField::startSnailsPhase},
        {Event::SNAILS_COMPLETE, &BubbleField::startExtraHerbalPhase},
        {Event::EXTRA_HERBAL_COMPLETE, &BubbleField::startMegaHarvestPhase},
        {Event::MEGA_HARVEST_COMPLETE, &BubbleField::updateCherryBombs},
        {Event::SPAWN_BUG, &BubbleField::spawnBug},
        {Event::MOVE_BUG, &BubbleField::moveBug},
        {Event::PIZZA_ROTATE, &BubbleField::rotateAllPizza},
        {Event::PIZZA_ROTATE_COMPLETE, &BubbleField::finishAfterMove},
    }};
    return steps;
}

// Called each time the pieces have come to rest and no matches are left. After the player's move, the mechanics of the level
// (such as spiders) act first, then the boss, and then the turn ends. If the mechanics or the boss let pieces fall, this function
// is called again.
void BubbleField::executeAftermoveMechanics() {
    Log::i("Execute aftermove mechanics");
    if (phase_ == Phase::Move)
        startMechanics();
    else if (phase_ == Phase::MechanicsDone)
        letBossActOrEndTurn();
    else
        endTurn(); // the boss has acted, or the player has used a booster
}

void BubbleField::startMechanics() {
    lockField();
    enter(Phase::AfterMove);
    subscribeForAfterMoveEvents();
    startNextAfterMoveStep(AfterMoveMechanicEvent::START);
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

void BubbleField::startNextAfterMoveStep(const char* event) {
    BubbleMain::getInstance()->dispatcher.dispatch(AfterMoveMechanicEvent(event));
}

std::function<void()> BubbleField::makeNextStepCallback(const char* event) {
    return [field = rt::Weak<BubbleField>(this), event] {
        if (field) field->startNextAfterMoveStep(event);
    };
}

void BubbleField::startSpidersPhase() {
    actOrComplete(gameData.getSpidersManager(), makeNextStepCallback(AfterMoveMechanicEvent::SPIDERS_COMPLETE));
}

void BubbleField::startSnowballPhase() {
    actOrComplete(gameData.getSnowballMachine(), makeNextStepCallback(AfterMoveMechanicEvent::SNOWBALL_COMPLETE));
}

void BubbleField::startSandWormPhase() {
    if (SandWorm* worm = gameData.getSandWorm())
        worm->act(); // the worm sends SAND_WORM_COMPLETE when it has finished
    else
        startNextAfterMoveStep(AfterMoveMechanicEvent::SAND_WORM_COMPLETE);
}

void BubbleField::startSnailsPhase() {
    actOrComplete(gameData.getSnailsManager(), makeNextStepCallback(AfterMoveMechanicEvent::SNAILS_COMPLETE));
}

void BubbleField::startExtraHerbalPhase() {
    addExtraValueHerbalField();
    startNextAfterMoveStep(AfterMoveMechanicEvent::EXTRA_HERBAL_COMPLETE);
}

// In the mode MODE_ADD_BOMBS, this step does nothing. BubbleMain::checkEndGame() later lets the bonus round (MegaHarvest) create
// its bombs.
void BubbleField::startMegaHarvestPhase() {
    MegaHarvest& harvest = MegaHarvest::getInstance();
    if (MegaHarvest::isActive() && harvest.harvestMode == MegaHarvest::MODE_ADD_EXTRABONUSES)
        harvest.startOrContinue(); // MegaHarvest sends MEGA_HARVEST_COMPLETE when it has finished
    else
        startNextAfterMoveStep(AfterMoveMechanicEvent::MEGA_HARVEST_COMPLETE);
}

void BubbleField::rotateAllPizza() {
    for (const BubbleCell* cell : getCellsWithBallsOfType(BallType::PIZZA))
        if (const auto pizza = std::dynamic_pointer_cast<PizzaBall>(cell->ball())) pizza->rotate();
    startNextAfterMoveStep(AfterMoveMechanicEvent::PIZZA_ROTATE_COMPLETE);
}

// Returns true if pieces possibly have to fall again, because a hole of the sand worm has closed, snow has melted or a bug has
// moved.
bool BubbleField::isRefillNeeded() const {
    const SandWorm* worm = gameData.getSandWorm();
    const SnowballMachine* machine = gameData.getSnowballMachine();
    return (worm && worm->anyHoleClosed()) || (machine && machine->anySnowdriftMeltdown()) ||
           BugBallActionManager::instance().anyBugWasMoved();
}

void BubbleField::finishAfterMove() {
    if (isRefillNeeded()) {
        enter(Phase::MechanicsDone);
        fullDown(); // lets pieces fall, and then calls executeAftermoveMechanics() again
    } else if (hasExpiredCherryBomb()) {
        endTurn(); // the bomb ends the level, so the boss does not act any more
    } else {
        letBossActOrEndTurn();
    }
}

// Lets all special pieces explode. Returns false if the field contains none.
bool BubbleField::explodeBombsOnField() {
    Balls bombs;
    for (const auto& cell : cells_)
        if (cell->ball() && cell->ball()->isSuper() && !cell->isFrozen()) bombs.push_back(cell->ball());
    if (bombs.empty()) return false;
    // If the time has just run out, the field may still be unlocked. The player must not swap pieces before the explosions.
    lockField();
    BubbleLog::write("event explodeBombs {}", bombs.size());
    // The pieces explode when they are collected, as if the player had used a booster on them.
    rt::timers().afterMilliseconds(explosionDelay, this, [this, bombs = std::move(bombs)] { useBoosterOnBalls(bombs); });
    return true;
}

} // namespace hollyfen
