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

// Countdown, pause, extra moves and time, and what speaks to the player when the level opens.
namespace hollyfen {

namespace {

constexpr int cherryBombsPerAddedTime = 5; // moves that each bomb gains

struct Grant {
    int amount, cherryBombs;
};

// A number, or a record that also says what the cherry bombs gain.
Grant grantOf(const rt::Value& data, std::string_view key) {
    if (data.has("CherryBombs")) return {data[key].integer(), data["CherryBombs"].integer()};
    return {data.integer(), key == "Time" ? cherryBombsPerAddedTime : data.integer()};
}

// The level opens also when a helper fails.
template <class Call>
void logged(const char* failure, Call&& call) {
    try {
        call();
    } catch (const std::exception& error) {
        Log::e(failure, error);
    }
}

} // namespace

void BubbleMain::tick() {
    gdata->setTimeLeft(std::max(0, gdata->timeLeft() - 1)); // a bug may just have eaten what was left
    if (gdata->timeLeft() > 0) {
        // Until he comes back and touches the field. A turn under way costs its time wherever he is.
        if (!rt::app().hasFocus() && field_->waitsForPlayer()) stopCountdown();
        return;
    }
    stopCountdown();
    finishGameOnTime();
}

void BubbleMain::startCountdown() {
    if (!timerCountdown_ || paused_ || StartLevelOnTime::onScreenLvOnTime || field_->isGameFinished() || MegaHarvest::isActive())
        return;
    // What ends while he is in another window, such as a purchase, leaves this to his next touch.
    if (gdata->timeLeft() > 0 && rt::app().hasFocus()) rt::clock().add(timerCountdown_);
}

void BubbleMain::stopCountdown() { rt::clock().remove(timerCountdown_); }
bool BubbleMain::isCountingDown() const { return timerCountdown_ && rt::clock().contains(*timerCountdown_); }

// A turn that is under way ends with a decision of its own.
void BubbleMain::finishGameOnTime() {
    if (field_ && (field_->weCanMove() || field_->isCauldronJugActive)) checkEndGame();
}

void BubbleMain::pause(bool on) {
    Log::i("[BubbleMain] pause :: Try to set value:", on);
    if (HelperHF::onScreen || HelperHF::onScreenSessionHelper || on == paused_) return;
    if (!field_ || (on && (!field_->waitsForPlayer() || !Dialog::queue().empty() || MegaHarvest::isActive()))) return;
    // The clock stands under these two. A payment takes the game to the background, and the pause window would close them.
    if (on && (PurchaseProofPopUp::isOpen() || BuySeedsPopup::isOpen())) return;
    paused_ = on;
    if (!on) {
        resumeCountdown();
        checkJammed(); // help that came meanwhile
    } else {
        stopCountdown();
        if (SaveRecord::hasEndlessLives(UserBoosters::list()))
            QuitLevelWithAmuletDialog::getInstance().show();
        else
            QuitLevelDialog::getInstance().show();
    }
    Log::i("[BubbleMain] pause :: Set value:", paused_);
}

void BubbleMain::pauseTimeForHelper(bool on) {
    if (on)
        stopCountdown();
    else
        resumeCountdown();
}

// Only the first resume of the process starts the clock; later the player's next touch does.
void BubbleMain::resumeCountdown() {
    if (!timerCountdown_ || MegaHarvest::isActive() || !wait_start) return;
    startCountdown();
    wait_start = false;
}

bool BubbleMain::isAvailableForExtraTime() const {
    return field_ && gdata->type == Game::ON_TIME && !field_->isGameFinished() && gdata->score < gdata->scoreTargets.at(0);
}

void BubbleMain::addExtraTime(int seconds) {
    if (!field_ || field_->isGameFinished()) return;
    gdata->setTimeLeft(gdata->timeLeft() + seconds);
    startCountdown();
}

void BubbleMain::onAddMoves(rt::Event& event) {
    const bool stuck = gdata->movesLeft() == 0 || field_->hasExpiredCherryBomb();
    const Grant grant = grantOf(event.data, "Moves");
    gdata->moves -= grant.amount;
    Display::dispEvent(GuiEvent::UPDATE_MOVES);
    playOn(grant.cherryBombs, stuck);
}

void BubbleMain::onAddTime(rt::Event& event) {
    const Grant grant = grantOf(event.data, "Time");
    gdata->setTimeLeft(gdata->timeLeft() + grant.amount);
    playOn(grant.cherryBombs, true);
    startCountdown();
}

void BubbleMain::playOn(int cherryBombs, bool reopen) {
    const bool hadEnded = std::exchange(typeEndGame_, -1) >= 0;
    SoundManager::playMusic(MSound::getGamePlayTrackName(), true);
    field_->addTimeToCherryBombs(cherryBombs);
    // A turn that is still under way opens the field at its own end.
    if (hadEnded || (reopen && field_->takesPresses())) field_->assurePossibleMoves();
}

void BubbleMain::checkJammed() {
    logged("ERROR checkJammed", [this] {
        std::string& friendId = Main::player.haveHelpOnJammedLevel;
        if (!gdata || friendId.empty() || Main::player.level() != gdata->level) return;
        if (!field_ || field_->isGameFinished() || paused_) return; // it stays for the next try, or until he goes on
        HelpJammedFriend::getInstance().showHelp(gdata->type, friendId);
        pauseTimeForHelper(true);
        friendId.clear();
        const rt::Value answer = rt::Value::record({{"action", "accept"}, {"source", "BubbleMain"}});
        Connection::accept_help_jammed_level(rt::Value::record({{"j_data", rt::json::write(answer)}}));
    });
}

void BubbleMain::checkHelper() {
    logged("ERROR INIT HELPER", [this] {
        const int level = gdata->level;
        if (HelperHF::seeHelper()) {
            HelperHF::learnGame(*field_, *gdata);
        } else if (HelperHF::needLearnGame(level)) {
            if (HelperHF::learnGame(*field_, *gdata) && level == 1)
                AttributionTrackerData::track(AttributionTrackerData::tutorStart);
        }
        if (!HelperHF::onScreenSessionHelper && gdata->type == Game::ON_TIME) StartLevelOnTime::getInstance().showDialog();
    });
}

} // namespace hollyfen
