#include "app/SimulatedPlayer.h"

#include "app/Display.h"
#include "app/Main.h"
#include "drive/Driver.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/hud/GamePanel.h"
#include "play/MoveJudge.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

#include <algorithm>
#include <map>

namespace hollyfen {
namespace {

constexpr double checkInterval = 0.25; // seconds between two checks of the screen
constexpr int maxChecks = 40'000;      // give up after this many checks; this is enough to play a level dozens of times
constexpr int quietChecks = 16;        // if no window has opened during this many checks, no further window will open

// The windows that can start or repeat a level, each with the name of the button that does this. The simulated player closes all
// other windows.
const std::map<std::string, const char*> buttonsThatStartLevel = {{"LevelInfoDialog", "btnPlay"},
                                                                  {"BossIntroDialog", "btnPlay"},
                                                                  {"RetryLevelDialog", "ok_button"},
                                                                  {"BossLooseDialog", "ok_button"},
                                                                  {"NoMoreCombinationsBossDialog", "retry_button"},
                                                                  {"SelectBossDamage", "damag0"},
                                                                  {"StartLevelOnTime", "btnStart"}};

// Does not call Dialog::hasAnyDialog(), because each call of that function writes to the log.
bool isWindowOpen() { return !Dialog::createdDialogs().empty(); }

bool isMapReady() { return Display::isMap() && !LevelLoadingPanel::onScreen && !isWindowOpen() && !HelperHF::onScreen; }

} // namespace

void SimulatedPlayer::winLevel(int level) {
    playUntilResults(level);
    returnToMap();
}

void SimulatedPlayer::playUntilResults(int level) {
    goalLevel_ = level;
    playUntil([] { return frontWindow().ends_with("LevelCompletedResultsDialog"); }, "win level " + std::to_string(level));
    goalLevel_ = 0;
}

void SimulatedPlayer::enterLevel(int level) {
    goalLevel_ = level;
    playUntil(
        [this] { return Display::isGame() && levelPlayer_.isOpen() && levelPlayer_.level().canEscapeGame && !isWindowOpen(); },
        "enter level " + std::to_string(level));
}

void SimulatedPlayer::returnToMap() {
    goalLevel_ = 0;
    int quiet = 0;
    playUntil([&] { return (quiet = isMapReady() ? quiet + 1 : 0) > quietChecks; }, "return to the map");
}

void SimulatedPlayer::startQuestsAndTakeRewards() {
    for (int slot = 1; const rt::DisplayObject* const arrow = driver_.find("quests/" + std::to_string(slot) + "/status");
         ++slot) {
        if (!arrow->isVisible()) continue;
        // After the press, begin with the first icon again, because the icons may have moved.
        driver_.press("quests/" + std::to_string(std::exchange(slot, 0)));
        returnToMap();
    }
}

void SimulatedPlayer::playUntil(const std::function<bool()>& arrived, const std::string& what) {
    for (int glances = 0; !arrived(); ++glances) {
        if (glances == maxChecks)
            throw drive::ActionError("cannot " + what + ". The front window is \"" + frontWindow() +
                                     "\". Texts on the screen:\n" + driver_.visibleTexts());
        takeNextAction();
        driver_.run(checkInterval);
    }
}

void SimulatedPlayer::playUntil(const std::string& window) {
    playUntil([&] { return frontWindow() == window; }, "reach the window " + window);
}

void SimulatedPlayer::waitForWindow(const std::string& window) {
    constexpr double longest = 300; // seconds; this is longer than the time limit of any level
    for (double waited = 0; frontWindow() != window; waited += checkInterval) {
        if (waited > longest)
            throw drive::ActionError("the window " + window + " does not open. The front window is \"" + frontWindow() +
                                     "\". Texts on the screen:\n" + driver_.visibleTexts());
        driver_.run(checkInterval);
    }
}

bool SimulatedPlayer::canPress(const std::string& path) const {
    try {
        return driver_.touchPoint(path), true;
    } catch (const drive::ActionError&) {
        return false;
    }
}

std::string SimulatedPlayer::frontWindow() {
    const Dialog::DialogList& windows = Dialog::createdDialogs();
    const bool rests = !windows.empty() && windows.back()->currentState() == Dialog::SHOWED &&
                       !LevelLoadingPanel::shownWithoutCook && !LevelLoadingPanel::getInstance().isOnStage();
    return rests ? drive::className(*windows.back()) : "";
}

void SimulatedPlayer::takeNextAction() {
    if (const std::string window = frontWindow(); !window.empty()) return closeWindowOrStartLevel(window);
    if (HelperHF::onScreen) return followLesson();
    if (isWindowOpen() || LevelLoadingPanel::onScreen) return;
    if (Display::isGame()) return makeMove();
    if (const std::string stone = std::to_string(goalLevel_); goalLevel_ && Display::isMap() && canPress(stone))
        driver_.press(stone);
}

void SimulatedPlayer::closeWindowOrStartLevel(const std::string& window) {
    if (window == "LevelCompletedPopup" || window == "MegaHarvesterPanel") return; // these windows close by themselves
    if (const auto way = buttonsThatStartLevel.find(window); goalLevel_ && way != buttonsThatStartLevel.end()) {
        if (!canPress(way->second)) return;
        if (Main::player.life == 0 && window != "StartLevelOnTime") return waitForLives();
        attemptCount += window != "SelectBossDamage" && window != "StartLevelOnTime";
        driver_.press(way->second);
    } else if (window == "QuestDialog" && (HelperHF::hasInstance() || !canPress("close_button"))) {
        if (canPress("skip_button")) driver_.press("skip_button"); // starts the quest, or takes the reward of the quest
    } else if (canPress("close_button")) {
        driver_.press("close_button");
    } else {
        driver_.pressKey("back");
    }
    if (window == "NoMoreLivesDialog") waitForLives();
}

void SimulatedPlayer::waitForLives() {
    ++lifeWaitCount;
    driver_.sendToBackground();
    driver_.run(User::DEFAULT_LIFE_REFILL_TIME);
    driver_.bringToForeground();
    driver_.run(3);
}

void SimulatedPlayer::followLesson() {
    driver_.run(1); // wait until the cook, who explains the lesson, has appeared
    if (!HelperHF::onScreen) return;
    if (!Display::isGame()) return canPress("quests/1") ? driver_.press("quests/1") : driver_.tap({5, 5});
    for (const char* const booster : {"pick", "locust", "plus1", "cat"})
        if (canPress(booster)) return completeBoosterLesson(booster);
    if (const auto allowed = levelPlayer_.movesAllowedByLesson(); !allowed.empty()) return swipe(allowed.front());
    driver_.tap(findCell(HelperHF::canMoveTo).value_or(rt::Point{5, 5}));
}

void SimulatedPlayer::completeBoosterLesson(const char* button) {
    ++boosterLessonCount;
    driver_.press(button);
    driver_.run(1.5);
    if (!HelperHF::onScreen) return; // some boosters work at once, so the player does not choose a cell
    if (!GamePanel::instance->boosterTargetWasChosen()) {
        const auto isLit = [this](int column, int row) {
            const BallPtr& piece = levelPlayer_.field().getBallByPosition(column, row);
            return piece && HelperHF::inHotItems(piece->currentImage.get());
        };
        driver_.tap(findCell(isLit).value());
        driver_.run(0.5);
    }
    driver_.press(GamePanel::returnAcceptBoosterBtn()->name());
}

void SimulatedPlayer::makeMove() {
    if (levelPlayer_.hasEnded()) return;
    if (levelPlayer_.field().isCauldronJugActive) { // the player must choose a cell for the cauldron's potion
        const auto takesPotion = [this](int column, int row) {
            return BubbleCell::isVulnerableToCauldronPotion(levelPlayer_.field().cellAt(column, row));
        };
        return driver_.tap(findCell(takesPotion).value());
    }
    if (!levelPlayer_.isOpen() || MegaHarvest::isActive() || HelperHF::noNoGodPleasesNoNoooooClick || levelPlayer_.pourPotion())
        return;
    const auto moves = levelPlayer_.possibleMoves();
    const auto worth = [this](const LevelPlayer::Move& each) { return MoveJudge(levelPlayer_.field(), each).rating(); };
    if (!moves.empty()) swipe(std::ranges::max(moves, {}, worth));
}

void SimulatedPlayer::swipe(const LevelPlayer::Move& move) {
    driver_.swipe(centreOfCell(move.column, move.row), centreOfCell(move.column + !move.down, move.row + move.down));
}

rt::Point SimulatedPlayer::centreOfCell(int column, int row) const {
    return levelPlayer_.field().toGlobal(levelPlayer_.field().cellAt(column, row).getCenterPoint());
}

std::optional<rt::Point> SimulatedPlayer::findCell(const std::function<bool(int, int)>& wanted) const {
    for (int row = 0; row < BubbleField::FIELD_SIZE; ++row)
        for (int column = 0; column < BubbleField::FIELD_SIZE; ++column)
            if (wanted(column, row)) return centreOfCell(column, row);
    return std::nullopt;
}

} // namespace hollyfen
