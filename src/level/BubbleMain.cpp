#include "level/BubbleMain.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/BubbleBackground.h"
#include "level/EndGameDialogManager.h"
#include "level/LevelTargets.h"
#include "level/balls/BaseBall.h"
#include "level/dialogs/LeaveLevelDialog.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleField.h"
#include "level/field/BubbleFieldMask.h"
#include "level/field/SelectionCells.h"
#include "level/hud/FloatingWordsLayer.h"
#include "level/mechanics/IngredientsManager.h"
#include "level/mechanics/MegaHarvest.h"
#include "level/mechanics/SpawnBugManager.h"
#include "level/mechanics/relief/EasementData.h"
#include "level/mechanics/relief/EasementManager.h"
#include "quests/QuestManager.h"
#include "runtime/data/Json.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

// Creation, setup and destruction of a level.
namespace hollyfen {

namespace {

// Returns the pointer to the latest level, even if that level has been closed.
std::shared_ptr<BubbleMain>& latestLevel() {
    // Never destroy this pointer, because other static objects may use the level while the program exits.
    static auto& level = *new std::shared_ptr<BubbleMain>;
    return level;
}

constexpr int tickSeconds = 1, slowTickSeconds = 2; // real seconds for each second of the countdown
constexpr int timeLimitPercentWithAmulet = 115, subscriptionBonusSeconds = 10;

bool ownsAmulet(int amulet) { return UserBoosters::hasAmulet(std::to_string(amulet)); }

struct MovesBonus {
    int amulet, moves;
    const char* logText;
};
constexpr MovesBonus extraMovesOfAmulets[] = {
    {ShopListItems::AMULET_OF_MOVEMENT, 5, "AM_MOVEMENT activated"},
    {ShopListItems::AMULET_OF_SAINT_PUMPKIN, 5, "AM_SAINT_PUMPKIN activated"},
};
constexpr int subscriptionBonusMoves = 2;

// Closes the previous level. From now on, BubbleMain::getInstance() returns `level`.
void switchToLevel(std::shared_ptr<BubbleMain> level) {
    if (latestLevel()) latestLevel()->dispose(); // does nothing if the previous level has already been closed
    latestLevel() = std::move(level);
    LevelState::reset(); // ends all objects that were created since the previous level was closed
}

// The game compares the player's score with the two friends who have the highest scores on this level. Forgets these two friends
// if they were chosen for another level.
void forgetTopFriendsOfOtherLevel(int level) {
    if (BubbleMain::levelOfFriendScores == level) return;
    BubbleMain::friendMaxScoreOnCurrentLevel = BubbleMain::friendBeforeTheTopCurrentLevel = nullptr;
}

// Counts how often the player has started the level.
void countStartOfLevel(int level) {
    try {
        Main::player.addLevelToPlayed(level);
    } catch (const std::exception& error) { // the level must start even if the number cannot be stored
        Log::e("Mark level outside of BubbleMain", error);
        Log::processCrashLog();
    }
}

} // namespace

BubbleMain::BubbleMain(rt::Value start) : startData_(std::move(start)) {}
BubbleMain::~BubbleMain() = default;
BubbleMain* BubbleMain::getInstance() { return latestLevel().get(); }

rt::Clock& BubbleMain::levelClock() {
    return latestLevel() && latestLevel()->levelClock_ ? *latestLevel()->levelClock_ : rt::clock();
}

// Called when the screen of a new level is created. Creates the level's data, and then the field and everything else that the
// player sees.
void BubbleMain::onCreated() {
    switchToLevel(sharedPointer<BubbleMain>()); // closes the previous level

    // Create a clock for the level's animations. It stops when the level ends.
    levelClock_ = std::make_shared<rt::Clock>();
    rt::clock().add(std::static_pointer_cast<rt::Animatable>(levelClock_));

    // Create the level's data: its settings, and the player's moves, time and score.
    gameState = std::make_shared<Game>(startData_);

    // The targets are what the player must collect. When everything is collected, onTargetsMet() is called.
    levelTargets().start(*gameState);
    levelTargets().onTargetsMet = [this] { onTargetsMet(); };

    forgetTopFriendsOfOtherLevel(gameState->level); // the game compares the player's score with the best friends on this level
    countStartOfLevel(gameState->level);

    // Create the field and everything else that the player sees. The field listens to some of the same events as this object, and
    // must receive them first. So listenToEvents() comes last.
    createLayers();
    listenToEvents();
    Log::i("BubbleMain  constructor complete");
}

// Called when a level is created. Adds everything that the player sees in the level, from back to front.
void BubbleMain::createLayers() {
    // The picture of the location, and the tiles behind the cells
    createLocationAndTiles();

    // A layer that flashes when the player selects a booster
    fieldBackground = add(rt::make<BubbleBackground>(gameState->groundMap));
    fieldBackground->setTouchable(false);
    fieldBackground->setPosition(FIELD_X, FIELD_Y);

    // The field with the cells and the pieces
    field_ = rt::make<BubbleField>(*gameState);
    field_->dispatcher.on(BubbleEvent::FIN_DO_STEP, this, &BubbleMain::onTurnStepsFinished); // all steps of a turn have finished
    field_->dispatcher.on(BubbleEvent::NO_MOVES, this, &BubbleMain::onNoMoves);
    add(field_);
    field_->setPosition(FIELD_X, FIELD_Y);

    // A layer for words that appear in front of the field, such as the name of a booster
    floatingWords = add(rt::make<FloatingWordsLayer>());
    floatingWords->setPosition(FIELD_X, FIELD_Y);

    // Ignore touches for now. showGameTypeMessage() enables them when the level has slid into the screen.
    setTouchable(false);
}

// Creates the picture of the location, and the tiles that lie behind the cells of the field.
void BubbleMain::createLocationAndTiles() {
    const auto location = rt::make<BubbleFieldMask>(gameState->groundMap); // also creates the tiles
    bgFieldMask = location;
    // The picture covers the whole screen, also behind the panel. So it is not part of this sprite, which moves with the field.
    if (Root3d::instance) Root3d::instance->gameContainer().add(location);
    const rt::SpritePtr tiles = location->fieldBG;
    add(tiles);
}

// Must be called after the field has been created. The field also listens to ADD_MOVES and ADD_TIME, and must receive them first.
void BubbleMain::listenToEvents() {
    dispatcher.on(BubbleEvent::ADD_MOVES, this, &BubbleMain::onAddMoves);
    dispatcher.on(BubbleEvent::ADD_TIME, this, &BubbleMain::onAddTime);
    on(REMOVED_FROM_STAGE, this, &BubbleMain::dispose);
}

// Called one second after the level was created, before it slides into the screen. Prepares everything that depends on the
// player's items, and the creatures of the level.
void BubbleMain::init() {
    // Listen to what happens on the field.
    field_->dispatcher.on(BubbleEvent::DO_MOVE, this, &BubbleMain::onMoveMade); // the player has made a move
    BubbleAnimator::dispatcher().on(BubbleEvent::INGRIDIENT_FALL_COMPLETE, this, &BubbleMain::onIngredientFallComplete);
    BubbleAnimator::dispatcher().on(BubbleEvent::SWAMP_DESTROYED, this, &BubbleMain::onSwampDestroyed);

    initMoveOrTimeLimit(); // the player can own items that give them more moves or seconds

    // Create what acts after each move. Each function does nothing if the level does not need it.
    gameState->initSandWorm();
    gameState->initSnowballMachine();
    gameState->initSpiderManager();
    gameState->initSnailsManager();

    QuestManager::instance().clearQueues(); // discards quest progress of the previous level that was never reported
    useAmuletOfDestructionAfterTutorial();  // this amulet turns a vegetable into a super vegetable
    LeaveLevelDialog::hideAnyOpen();        // closes the dialog that asks whether to leave the level
    SelectionCells::init();                 // creates the layer on which cells are highlighted

    // In the newest level, help players who have difficulties: useful pieces then fall more often.
    const bool isHighestLevelOfPlayer = Main::player.level() == gameState->level;
    if (EasementData::isEnabled && isHighestLevelOfPlayer) EasementManager::instance().checkStartData(*gameState);

    field_->addExtraValueHerbalField(); // vegetables on rich soil count as several vegetables

    // Hide the loading screen as soon as the level is part of the screen.
    if (parent())
        hideLoadingPanel();
    else
        on(ADDED, this, &BubbleMain::hideLoadingPanel);
}

// Called before a level starts. An amulet is an item that helps the player in every level, usually for some days. Some amulets
// and the VIP subscription give the player more seconds or moves. This function adds them to the level's limit.
void BubbleMain::addMovesOrTimeFromAmulets() {
    // In a level with a time limit, the player gets more seconds.
    if (gameState->type == Game::ON_TIME) {
        // The amulet of time gives 15 % more time. For example, 60 seconds become 69. "+ 50" rounds the result.
        if (ownsAmulet(ShopListItems::AMULET_OF_TIME)) {
            gameState->timeLimit = (gameState->timeLimit * timeLimitPercentWithAmulet + 50) / 100;
            Log::i("AM_TIME activated");
        }
        if (UserBoosters::hasSubscription()) {
            gameState->timeLimit += subscriptionBonusSeconds;
            Log::i("VIP activated");
        }
        return;
    }

    // In all other levels, the player gets more moves.
    for (const MovesBonus& bonus : extraMovesOfAmulets) {
        if (!ownsAmulet(bonus.amulet)) continue;
        gameState->maxMoves += bonus.moves;
        Log::i(bonus.logText);
    }
    if (UserBoosters::hasSubscription()) {
        gameState->maxMoves += subscriptionBonusMoves;
        Log::i("VIP activated");
    }
}

// Prepares what limits the player: the number of moves or, in a timed level, the countdown.
void BubbleMain::initMoveOrTimeLimit() {
    addMovesOrTimeFromAmulets();
    if (gameState->type == Game::ON_TIME)
        prepareCountdown();
    else
        Display::dispEvent(GuiEvent::UPDATE_MOVES, gameState->maxMoves); // shows the number of moves
}

// Creates the countdown of a timed level, which calls tick() again and again. It does not run yet: startCountdown() starts it
// when the level has appeared on the screen.
void BubbleMain::prepareCountdown() {
    // Usually, each second of the countdown takes one second. If the player has chosen the booster "freeze", it takes two.
    const bool isSlow = gameState->hasAmulet(Game::BOOSTER_ID_FREEZE);
    const int secondsBetweenTicks = isSlow ? slowTickSeconds : tickSeconds;

    constexpr int repeatForever = 0;
    timerCountdown_ = std::make_shared<rt::DelayedCall>(
        secondsBetweenTicks, this, [this] { tick(); }, repeatForever);

    gameState->setTimeLeft(gameState->timeLimit); // also shows the time on the screen
}

// Uses the amulet of destruction now or, if the level has a tutorial, after the tutorial. The amulet changes a piece, which the
// tutorial may have to explain.
void BubbleMain::useAmuletOfDestructionAfterTutorial() {
    const bool hasTutorial = !HelperHF::absenceHelper(*gameState);
    if (!hasTutorial) return useAmuletOfDestruction();
    amuletWaitsForTutorial_ = true;
    Display::GLOBAL_DISPATCHER().on(GuiEvent::TUTORIAL_COMPLETE, this, &BubbleMain::onTutorialComplete);
}

void BubbleMain::stopWaitingForTutorialEnd() {
    amuletWaitsForTutorial_ = false;
    Display::GLOBAL_DISPATCHER().off(GuiEvent::TUTORIAL_COMPLETE, this);
}

void BubbleMain::onTutorialComplete() {
    stopWaitingForTutorialEnd();
    if (!field_) return; // the tutorial has ended because the level has ended
    field_->dispatcher.on(BubbleEvent::FIN_DO_STEP, this, &BubbleMain::onFirstStepAfterTutorial); // sent during the next turn
}

void BubbleMain::onFirstStepAfterTutorial() {
    field_->dispatcher.off(BubbleEvent::FIN_DO_STEP, this, &BubbleMain::onFirstStepAfterTutorial);
    useAmuletOfDestruction();
}

void BubbleMain::useAmuletOfDestruction() {
    if (ownsAmulet(ShopListItems::AMULET_OF_DESTRUCTION)) field_->upgradeRandomVegetableToSuper();
}

void BubbleMain::letPlayerMove() { field_->assurePossibleMoves(); }

void BubbleMain::hideLoadingPanel() {
    if (LevelLoadingPanel::onScreen) LevelLoadingPanel::getInstance().hideNow();
}

// Called when a new level has slid into the screen. Lets the player begin, and shows the level's first message.
void BubbleMain::showGameTypeMessage() {
    letPlayerBegin();

    // Show the extra moves that a friend has sent. If there are none, start the tutorial or show the time limit.
    const bool hasFriendSentHelp = !Main::player.haveHelpOnJammedLevel.empty() && Main::player.level() == gameState->level;
    const bool needsMoves = gameState->type != Game::ON_TIME; // otherwise, the help is extra time, which appears later
    if (hasFriendSentHelp && needsMoves)
        showHelpFromFriend();
    else
        startTutorialOrShowTimeLimit();

    // The player can own an amulet that turns a vegetable into a super vegetable. It must not do this during the tutorial.
    const bool isTutorialRunning = HelperHF::onScreenSessionHelper;
    if (!isTutorialRunning) useAmuletIfNotUsedYet();

    Display::dispEvent(GuiEvent::UI_UPDATE_DIALOG); // at present, nothing listens to this event
}

// Must be called before the tutorial starts. letPlayerMove() restarts the time after which an idle player sees a hint, and the
// tutorial then shortens this time.
void BubbleMain::letPlayerBegin() {
    Display::dispEvent(GuiEvent::UI_SHOW_BTN_CLOSE);
    startCountdown();
    setTouchable(true);
    letPlayerMove();
}

// Called if the level has begun without its tutorial. If the amulet of destruction was waiting for the tutorial, uses the amulet
// now.
void BubbleMain::useAmuletIfNotUsedYet() {
    if (!amuletWaitsForTutorial_) return;
    stopWaitingForTutorialEnd();
    useAmuletOfDestruction();
}

// The player has made a valid swap.
void BubbleMain::onMoveMade() {
    ++gameState->movesUsed;
    Display::dispEvent(GuiEvent::UPDATE_MOVES);
    if (IngredientsManager* supply = gameState->getIngredientsManager()) supply->updateTurn(gameState->movesUsed);
    if (SpawnBugManager* spawner = gameState->getSpawnManager()) spawner->updateTurn(gameState->movesUsed);
}

void BubbleMain::onTurnStepsFinished() {
    field_->somethingGoingOn = false;
    Log::i("FinDoStep");
}

void BubbleMain::onIngredientFallComplete(BubbleEvent& event) {
    Log::i("onIngredientFallCompleteHandler :", event.ball->toString());
    if (IngredientsManager* supply = gameState->getIngredientsManager()) supply->addIngredientCollected(event.ball->type);
    SoundManager::playSound(MSound::INGREDIENT);
}

// Saves the win immediately, because the program may be closed before the level ends.
void BubbleMain::onTargetsMet() {
    // Wait until the last collected piece has been added to the quest progress, because saveWin() also saves this progress.
    rt::timers().afterMilliseconds(0, field_.get(), [this] {
        if (!field_->isGameFinished()) EndGameDialogManager::saveWin();
    });
}

void BubbleMain::onSwampDestroyed() { field_->setSwampExpansionAllowed(false); }

void BubbleMain::redrawBubbleFieldMask() {
    if (BubbleFieldMask::instance()) BubbleFieldMask::instance()->redrawBubbleFieldMask();
}

// Describes the state of the level as a text for error reports.
std::string BubbleMain::getDump() const {
    // The level's data. It is missing if the level has already been closed.
    rt::Value data;
    if (gameState) {
        data = rt::Value::record({{"level", gameState->level},
                                  {"type", gameState->type},
                                  {"moves", gameState->movesUsed},
                                  {"maxMoves", gameState->maxMoves},
                                  {"timeLeft", gameState->timeLeft()},
                                  {"timeLimit", gameState->timeLimit},
                                  {"score", gameState->score},
                                  {"currentLevelObj", gameState->currentLevelObj}});
    }

    // Add the state of this object. `_typeEndGame` tells how the level has ended; -1: it is still running.
    return fmt::format(
        "* BubbleMain: \n\n- gameData : {}\n- _paused : {}\n- _typeEndGame : {}\n- megaHarvester : {}\n- gameWithMushrooms : {}\n"
        "- isCherryBoomTime : {}\n- mushroomsInfected : {}",
        rt::json::write(data), isPaused_, typeEndGame_, MegaHarvest::isActive(), gameWithMushrooms,
        field_ && field_->hasExpiredCherryBomb(), mushroomsInfected);
}

// Called once, when the level leaves the screen or the next level starts. Ends everything that belongs to the level.
void BubbleMain::closeLevel() {
    Log::i("BUBLEMAIN DELETE");

    // Stop the countdown of a level with a time limit.
    stopCountdown();
    timerCountdown_ = nullptr;
    canEscapeGame = false; // from now on, the back key does not ask whether to leave the level

    // Remove the field. This must come before `gameState` is released, because the field uses `gameState`.
    field_->stopGame();
    field_->dispose();
    field_ = nullptr;

    // End all other objects of the level, for example the one that controls the spiders. Then release the level's data. The
    // windows with the results may still use this data, and then keep it alive.
    LevelState::reset();
    gameState = nullptr;

    // End the listeners and the animations.
    dispatcher.removeAllListeners();
    levelClock_->removeAll();
    rt::clock().remove(*levelClock_);
    levelClock_ = nullptr;
}

// Called when the level leaves the screen, or when the next level starts. Ends the level and removes it from the screen.
void BubbleMain::dispose() {
    if (isDisposed()) return;
    if (field_) closeLevel(); // ends the level; `field_` is null if this has already happened
    Sprite::dispose();        // removes the level from the screen

    // Release the layers.
    bgFieldMask = nullptr;
    floatingWords = nullptr;
    fieldBackground = nullptr;
}

} // namespace hollyfen
