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
#include "server/SaveRecord.h"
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
    int amount, cherryBombs;
};

// Reads the data of the event ADD_MOVES or ADD_TIME. BubbleEvent.h describes the format.
ExtraMovesOrTime readExtraMovesOrTime(const rt::Value& data, std::string_view key) {
    if (data.has("CherryBombs")) return {data[key].integer(), data["CherryBombs"].integer()};
    return {data.integer(), key == "Time" ? extraCherryBombTurns : data.integer()};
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

void BubbleMain::tick() {
    // The time left can already be 0 here, because an attacking bug (see BugBall) takes all the remaining time.
    gameState->setTimeLeft(std::max(0, gameState->timeLeft() - 1));
    if (gameState->timeLeft() > 0) {
        // If the program has lost the focus and no turn is running, stop the countdown until the player touches the field again.
        if (!rt::app().hasFocus() && field_->waitsForPlayer()) stopCountdown();
        return;
    }
    stopCountdown();
    finishGameOnTime();
}

void BubbleMain::startCountdown() {
    if (!timerCountdown_ || isPaused_ || StartLevelOnTime::onScreenLvOnTime || field_->isGameFinished() ||
        MegaHarvest::isActive())
        return;
    // Do not start the countdown while the program has no focus, for example behind a payment page. The player's next touch
    // starts the countdown.
    if (gameState->timeLeft() > 0 && rt::app().hasFocus()) rt::clock().add(timerCountdown_);
}

void BubbleMain::stopCountdown() { rt::clock().remove(timerCountdown_); }
bool BubbleMain::isCountingDown() const { return timerCountdown_ && rt::clock().contains(*timerCountdown_); }

// Does nothing while a turn is running, because every turn calls checkEndGame() when it ends.
void BubbleMain::finishGameOnTime() {
    if (field_ && (field_->weCanMove() || field_->isCauldronJugActive)) checkEndGame();
}

void BubbleMain::setPaused(bool on) {
    Log::i("[BubbleMain] pause :: Try to set value:", on);
    if (HelperHF::onScreen || HelperHF::onScreenSessionHelper || on == isPaused_) return;
    if (!field_ || (on && (!field_->waitsForPlayer() || !Dialog::queue().empty() || MegaHarvest::isActive()))) return;
    // Do not open the quit dialog while a purchase dialog is open, because the purchase dialog would then close. The level does
    // not need to be paused, because an open purchase dialog already stops the countdown.
    if (on && (PurchaseProofPopUp::isOpen() || BuySeedsPopup::isOpen())) return;
    isPaused_ = on;
    if (!on) {
        resumeCountdown();
        // A friend may have sent extra moves or extra time during the pause.
        checkJammed();
    } else {
        stopCountdown();
        if (SaveRecord::hasEndlessLives(UserBoosters::list()))
            QuitLevelWithAmuletDialog::getInstance().show();
        else
            QuitLevelDialog::getInstance().show();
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
    const bool stuck = gameState->movesLeft() == 0 || field_->hasExpiredCherryBomb();
    const ExtraMovesOrTime grant = readExtraMovesOrTime(event.data, "Moves");
    gameState->movesUsed -= grant.amount;
    Display::dispEvent(GuiEvent::UPDATE_MOVES);
    continueLevel(grant.cherryBombs, stuck);
}

void BubbleMain::onAddTime(rt::Event& event) {
    const ExtraMovesOrTime grant = readExtraMovesOrTime(event.data, "Time");
    gameState->setTimeLeft(gameState->timeLeft() + grant.amount);
    continueLevel(grant.cherryBombs, true);
    startCountdown();
}

void BubbleMain::continueLevel(int cherryBombs, bool reopen) {
    const bool hadEnded = std::exchange(typeEndGame_, -1) >= 0;
    SoundManager::playMusic(MSound::getGamePlayTrackName(), true);
    field_->addTimeToCherryBombs(cherryBombs);
    // If a turn is still running, leave the field locked. The turn unlocks the field when it ends.
    if (hadEnded || (reopen && field_->acceptsInput())) field_->assurePossibleMoves();
}

void BubbleMain::checkJammed() {
    runAndLogErrors("ERROR checkJammed", [this] {
        std::string& friendId = Main::player.haveHelpOnJammedLevel;
        if (!gameState || friendId.empty() || Main::player.level() != gameState->level) return;
        // If the level has ended or is paused, do not use the friend's help yet. The player gets the help when the level
        // continues or starts again.
        if (!field_ || field_->isGameFinished() || isPaused_) return;
        HelpJammedFriend::getInstance().showHelp(gameState->type, friendId);
        pauseTimeForHelper(true);
        friendId.clear();
        const rt::Value answer = rt::Value::record({{"action", "accept"}, {"source", "BubbleMain"}});
        Connection::accept_help_jammed_level(rt::Value::record({{"j_data", rt::json::write(answer)}}));
    });
}

void BubbleMain::checkHelper() {
    runAndLogErrors("ERROR INIT HELPER", [this] {
        const int level = gameState->level;
        if (HelperHF::seeHelper()) {
            HelperHF::learnGame(*field_, *gameState);
        } else if (HelperHF::needLearnGame(level)) {
            if (HelperHF::learnGame(*field_, *gameState) && level == 1)
                AttributionTrackerData::track(AttributionTrackerData::tutorStart);
        }
        if (!HelperHF::onScreenSessionHelper && gameState->type == Game::ON_TIME) StartLevelOnTime::getInstance().showDialog();
    });
}

} // namespace hollyfen
