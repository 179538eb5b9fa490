#include "level/BubbleMain.h"

#include "analytics/AttributionTrackerData.h"
#include "app/Display.h"
#include "app/Main.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/UserBoosters.h"
#include "level/dialogs/HelpJammedFriend.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/dialogs/QuitLevelWithAmuletDialog.h"
#include "level/dialogs/StartLevelOnTime.h"
#include "level/field/BubbleField.h"
#include "level/mechanics/MegaHarvest.h"
#include "runtime/app/App.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "server/PlayerSave.h"
#include "shop/BuySeedsPopup.h"
#include "shop/PurchaseProofPopUp.h"
#include "toolkit/windows/Dialog.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

// Countdown, pause, extra moves, extra time, and the dialogs at the start of a level.
namespace hollyfen {

namespace {

// When the player receives extra time, the countdown of each cherry bomb is extended by this number of turns.
constexpr int extraCherryBombTurns = 5;

struct ExtraMovesOrTime {
    int amount;          // moves or seconds
    int cherryBombTurns; // the countdown of each cherry bomb is extended by this number of turns
};

// Reads the data of the event ADD_MOVES or ADD_TIME: a record, or only the number of moves or seconds.
ExtraMovesOrTime readExtraMovesOrTime(const rt::Value& data, std::string_view key) {
    if (data.has("CherryBombs")) return {data[key].integer(), data["CherryBombs"].integer()};
    const int amount = data.integer();
    return {amount, key == "Time" ? extraCherryBombTurns : amount};
}

// Returns true if the player can pause the level now, which opens the quit dialog.
bool canPause(const BubbleField& field) {
    if (!field.waitsForPlayer() || !Dialog::queue().empty() || MegaHarvest::isActive()) return false;
    // An open purchase dialog has already stopped the countdown, and it would close if the quit dialog opened.
    return !PurchaseProofPopUp::isOpen() && !BuySeedsPopup::isOpen();
}

// Runs `call` and logs its exceptions instead of passing them on, because the level must start even if the tutorial fails.
template <class Call>
void runAndLogErrors(const char* failure, Call&& call) {
    try {
        call();
    } catch (const std::exception& error) {
        Log::e(failure, error);
    }
}

} // namespace

// Called for each second of the countdown in a timed level. When the time is up, ends the level.
void BubbleMain::tick() {
    // Take one second away.
    gameState->setTimeLeft(std::max(0, gameState->timeLeft() - 1));

    // If there is time left, the level continues. But if the player is using another program and no turn is running, stop the
    // countdown until they touch the field again.
    if (gameState->timeLeft() > 0) {
        if (!rt::app().hasFocus() && field_->waitsForPlayer()) stopCountdown();
        return;
    }

    // The time is up.
    stopCountdown();
    finishGameOnTime(); // if a turn is running, the level ends after this turn
}

void BubbleMain::startCountdown() {
    if (!timerCountdown_) return; // the level has no time limit
    if (isPaused_ || StartLevelOnTime::onScreenLvOnTime || field_->isGameFinished() || MegaHarvest::isActive()) return;
    // Do not start the countdown while the program has no focus, for example behind a payment page. The player's next touch
    // starts the countdown.
    if (gameState->timeLeft() > 0 && rt::app().hasFocus()) rt::clock().add(timerCountdown_);
}

void BubbleMain::stopCountdown() { rt::clock().remove(timerCountdown_); }
bool BubbleMain::isCountingDown() const { return timerCountdown_ && rt::clock().contains(*timerCountdown_); }

void BubbleMain::finishGameOnTime() {
    if (!field_) return;
    const bool isTurnRunning = !field_->weCanMove() && !field_->isCauldronJugActive;
    if (!isTurnRunning) checkEndGame(); // every turn calls checkEndGame() when it ends
}

// `on` is true: pauses the level and opens the dialog that asks whether the player wants to leave it. Called when the player
// switches to another program during a level with a time limit.
// `on` is false: continues the level. Called when this dialog closes.
void BubbleMain::setPaused(bool on) {
    Log::i("[BubbleMain] pause :: Try to set value:", on);

    // Do nothing during the tutorial, or if the level is already in the wanted state. A level cannot be paused at some moments,
    // for example while a turn is running.
    const bool isTutorialOpen = HelperHF::onScreen || HelperHF::onScreenSessionHelper;
    if (isTutorialOpen || on == isPaused_ || !field_) return;
    if (on && !canPause(*field_)) return;

    isPaused_ = on;
    if (on) {
        // Stop the time and open the dialog. A player with endless lives gets a different dialog.
        stopCountdown();
        if (PlayerSave::hasEndlessLives(UserBoosters::list()))
            QuitLevelWithAmuletDialog::getInstance().show();
        else
            QuitLevelDialog::getInstance().show();
    } else {
        resumeCountdown();
        showHelpFromFriend(); // a friend may have sent extra moves or extra time during the pause
    }

    Log::i("[BubbleMain] pause :: Set value:", isPaused_);
}

void BubbleMain::pauseTimeForHelper(bool on) {
    if (on)
        stopCountdown();
    else
        resumeCountdown();
}

// Restarts the countdown after a pause, but only once in each run of the program. After all later pauses, the countdown continues
// at the player's next touch.
void BubbleMain::resumeCountdown() {
    if (!timerCountdown_ || MegaHarvest::isActive() || !wait_start) return;
    startCountdown();
    wait_start = false;
}

bool BubbleMain::isAvailableForExtraTime() const {
    return field_ && gameState->type == Game::ON_TIME && !field_->isGameFinished() &&
           gameState->score < gameState->scoreTargets.at(0);
}

void BubbleMain::addExtraTime(int seconds) {
    if (!field_ || field_->isGameFinished()) return;
    gameState->setTimeLeft(gameState->timeLeft() + seconds);
    startCountdown();
}

void BubbleMain::onAddMoves(rt::Event& event) {
    const bool couldNotMove = hasEnded() || gameState->movesLeft() == 0 || field_->hasExpiredCherryBomb();
    const ExtraMovesOrTime extra = readExtraMovesOrTime(event.data, "Moves");
    gameState->movesUsed -= extra.amount;
    Display::dispEvent(GuiEvent::UPDATE_MOVES);
    continueLevel(extra.cherryBombTurns, couldNotMove);
}

void BubbleMain::onAddTime(rt::Event& event) {
    const ExtraMovesOrTime extra = readExtraMovesOrTime(event.data, "Time");
    gameState->setTimeLeft(gameState->timeLeft() + extra.amount);
    constexpr bool couldNotMove = true; // only a player who has lost the level receives extra time
    continueLevel(extra.cherryBombTurns, couldNotMove);
    startCountdown();
}

// Continues the level after the player has received extra moves or time. `couldNotMove`: true if the player could not make
// another move before that.
void BubbleMain::continueLevel(int cherryBombTurns, bool couldNotMove) {
    const bool isTurnRunning = !hasEnded() && !field_->acceptsInput();
    typeEndGame_ = -1; // from now on, hasEnded() returns false
    SoundManager::playMusic(MSound::getGamePlayTrackName());
    field_->addTimeToCherryBombs(cherryBombTurns);
    if (couldNotMove && !isTurnRunning) letPlayerMove(); // a running turn does this itself when it ends
}

// A friend can send extra moves or extra time to a player who is stuck ("jammed") on a level. If this has happened, shows the
// dialog in which the player receives the help.
void BubbleMain::checkJammed() {
    runAndLogErrors("ERROR checkJammed", [this] {
        // Find out whether a friend has sent help for this level. `friendId` is empty if there is no help.
        std::string& friendId = Main::player.haveHelpOnJammedLevel;
        if (!gameState || friendId.empty() || Main::player.level() != gameState->level) return;

        // If the level has ended or is paused, do not use the help yet. The player gets it when the level continues or starts
        // again.
        if (!field_ || field_->isGameFinished() || isPaused_) return;

        // Show the dialog. The time stands still while it is open.
        HelpJammedFriend::getInstance().showHelp(gameState->type, friendId);
        pauseTimeForHelper(true); // stops the countdown of a timed level

        // The player gets this help only once. So forget it here, and tell the server that it was accepted.
        friendId.clear(); // a reference, so this changes `Main::player`
        const rt::Value answer = rt::Value::record({{"action", "accept"}, {"source", "BubbleMain"}});
        Connection::accept_help_jammed_level(rt::Value::record({{"j_data", rt::json::write(answer)}}));
    });
}

// Called at the start of a level. Starts the level's lesson of the tutorial, if there is one. If not, and if the level has a time
// limit, opens a dialog that shows this limit.
void BubbleMain::checkHelper() {
    runAndLogErrors("ERROR INIT HELPER", [this] {
        // Start the lesson, unless the player has already seen it. learnGame() returns false if no lesson has started.
        const int level = gameState->level;
        const bool isDebuggingTutorial = HelperHF::seeHelper(); // true: show every lesson, but do not mark it as seen
        if (isDebuggingTutorial) {
            HelperHF::learnGame(*field_, *gameState);
        } else if (HelperHF::needLearnGame(level)) {
            const bool hasStarted = HelperHF::learnGame(*field_, *gameState);
            if (hasStarted && level == 1) AttributionTrackerData::track(AttributionTrackerData::tutorStart);
        }

        // Without a lesson, a timed level begins with the dialog about the time limit.
        const bool isLessonRunning = HelperHF::onScreenSessionHelper;
        if (!isLessonRunning && gameState->type == Game::ON_TIME) StartLevelOnTime::getInstance().showDialog();
    });
}

} // namespace hollyfen
