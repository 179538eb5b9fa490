#include "level/field/BubbleField.h"

#include "base/Dispatchers.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/LevelTargets.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleBallSelector.h"
#include "level/mechanics/SandWorm.h"

#include <algorithm>

namespace hollyfen {

namespace {
rt::Weak<BubbleField> currentField;
}

BubbleField* BubbleField::getInstance() { return currentField.get(); }

BubbleField::BubbleField(Game& gameData) : gameData(gameData) {}
BubbleField::~BubbleField() = default;

// Called when a level starts. Creates the field with its cells and first pieces.
void BubbleField::onCreated() {
    Log::i("######### Created BubbleField intance initialize method, game data level:", gameData.level);
    currentField = this; // from now on, getInstance() returns this field
    createLayers();
    moveHint_ = std::make_unique<BubbleSuggest>(*this); // finds possible moves

    // BubbleAnimator moves the pieces. Each time all movements have ended, it sends NEXT_STEP, and the field runs the next step
    // of the turn.
    BubbleAnimator::start(weakRef());
    BubbleAnimator::dispatcher().on(BubbleEvent::NEXT_STEP, this, &BubbleField::execNextFunc);

    // Listen to other events.
    on(ADDED_TO_STAGE, this, &BubbleField::placeLayers);
    on(REMOVED_FROM_STAGE, this, &BubbleField::dispose); // a field never returns to the stage; dispose() also ends its timers
    Dispatchers::gui().on(GuiEvent::BOOSTER_CHOOSE, this, &BubbleField::onBoosterChoose);

    startGame(); // fills the field with pieces
    Log::i("BubbleField  constructor complete");
}

// Starts another phase of the turn. The phase decides what the player can press now. After the end of the level, this function
// does nothing.
void BubbleField::enter(Phase phase) {
    if (isGameFinished()) return;
    const Phase previous = std::exchange(phase_, phase);

    // In the phase OnlyPotionAllowed, no moves are left, but the player can still win by pouring a potion. So highlight the
    // cauldrons with the last potion during this phase.
    if (phase == Phase::OnlyPotionAllowed)
        setFinalPotionsHighlighted(true);
    else if (previous == Phase::OnlyPotionAllowed)
        setFinalPotionsHighlighted(false);

    // The player can select a piece only in the phase Open. In all other phases, deselect the selected piece.
    if (phase != Phase::Open) resetSelectBeforeUseBooster();
}

void BubbleField::stopGame() {
    enter(Phase::Finished);
    if (moveHint_) moveHint_->stopTimer();
}

// If the level had already ended, lets it continue. After this function, BubbleMain handles the same event (ADD_MOVES or
// ADD_TIME) and unlocks the field.
void BubbleField::onAddMovesOrTime() {
    if (isGameFinished()) phase_ = Phase::Locked;
}

bool BubbleField::hasPendingWork() const {
    return levelTargets().countFlyElementsNow() > 0 || std::ranges::any_of(pendingWork_, &rt::OwnerRef::isAlive);
}

void BubbleField::addPendingWork(const rt::CallbackOwner& work) {
    std::erase_if(pendingWork_, [](const rt::OwnerRef& other) { return !other.isAlive(); });
    pendingWork_.push_back(work.weakRef());
}

void BubbleField::removePendingWork(const rt::CallbackOwner& work) { std::erase(pendingWork_, work.weakRef()); }

// Called when the field is removed from the screen, for example because the player leaves the level. Ends everything that the
// field has started.
void BubbleField::cleanUp() {
    // Remove what the field shows and plays.
    BubbleBallSelector::setInstance(nullptr); // removes the ring around the selected piece
    SoundManager::stopAllAmbientSounds();
    dispatcher.removeAllListeners(); // from now on, nobody gets the field's events
    if (SandWorm* worm = gameData.getSandWorm()) worm->destroy();
    moveHint_->cleanUp(); // the hint that shows a possible move

    // Cancel the current turn.
    BubbleAnimator::stop();
    actionStack_.clear();
    animData_.clear();
    swappedBalls_.clear();
    savedRemixedBalls_.clear();
    selectedBall = nullptr;

    // From now on, getInstance() returns null. If the next level has already created its field, keep that field.
    if (currentField.get() == this) currentField = nullptr;
}

void BubbleField::dispose() {
    if (isDisposed()) return;
    cleanUp();
    Sprite::dispose();
}

} // namespace hollyfen
