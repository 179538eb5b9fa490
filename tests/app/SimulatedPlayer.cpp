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

constexpr double glance = 0.25;     // seconds between two checks of the screen
constexpr int mostGlances = 40'000; // give up after this many checks; this is enough to play a level dozens of times
constexpr int glancesOfRest = 16;   // if no window has opened during this many checks, no further window will open

// The windows that can start or repeat a level, each with the name of the button that does this. The simulated player closes all
// other windows.
const std::map<std::string, const char*> waysIn = {{"LevelInfoDialog", "btnPlay"},
                                                   {"BossIntroDialog", "btnPlay"},
                                                   {"RetryLevelDialog", "ok_button"},
                                                   {"BossLooseDialog", "ok_button"},
                                                   {"NoMoreCombinationsBossDialog", "retry_button"},
                                                   {"SelectBossDamage", "damag0"},
                                                   {"StartLevelOnTime", "btnStart"}};

// Does not call Dialog::hasAnyDialog(), because each call of that function writes to the log.
bool hasWindow() { return !Dialog::createdDialogs().empty(); }

bool isMapFree() { return Display::isMap() && !LevelLoadingPanel::onScreen && !hasWindow() && !HelperHF::onScreen; }

} // namespace

void SimulatedPlayer::win(int level) {
    reachResults(level);
    returnToMap();
}

void SimulatedPlayer::reachResults(int level) {
    goal_ = level;
    goOnUntil([] { return frontWindow().ends_with("LevelCompletedResultsDialog"); }, "win level " + std::to_string(level));
    goal_ = 0;
}

void SimulatedPlayer::enter(int level) {
    goal_ = level;
    goOnUntil([this] { return Display::isGame() && playing_.isOpen() && playing_.level().canEscapeGame && !hasWindow(); },
              "enter level " + std::to_string(level));
}

void SimulatedPlayer::returnToMap() {
    goal_ = 0;
    int quiet = 0;
    goOnUntil([&] { return (quiet = isMapFree() ? quiet + 1 : 0) > glancesOfRest; }, "return to the map");
}

void SimulatedPlayer::tendQuests() {
    for (int slot = 1; const rt::DisplayObject* const arrow = driver_.find("quests/" + std::to_string(slot) + "/status");
         ++slot) {
        if (!arrow->visible()) continue;
        // After the press, begin with the first icon again, because the icons may have moved.
        driver_.press("quests/" + std::to_string(std::exchange(slot, 0)));
        returnToMap();
    }
}

void SimulatedPlayer::goOnUntil(const std::function<bool()>& arrived, const std::string& what) {
    for (int glances = 0; !arrived(); ++glances) {
        if (glances == mostGlances)
            throw drive::Refusal("cannot " + what + ". The front window is \"" + frontWindow() + "\". Texts on the screen:\n" +
                                 driver_.texts());
        act();
        driver_.run(glance);
    }
}

void SimulatedPlayer::goOnUntil(const std::string& window) {
    goOnUntil([&] { return frontWindow() == window; }, "reach the window " + window);
}

void SimulatedPlayer::waitFor(const std::string& window) {
    constexpr double longest = 300; // seconds; this is longer than the time limit of any level
    for (double waited = 0; frontWindow() != window; waited += glance) {
        if (waited > longest)
            throw drive::Refusal("the window " + window + " does not open. The front window is \"" + frontWindow() +
                                 "\". Texts on the screen:\n" + driver_.texts());
        driver_.run(glance);
    }
}

bool SimulatedPlayer::reaches(const std::string& path) const {
    try {
        return driver_.at(path), true;
    } catch (const drive::Refusal&) {
        return false;
    }
}

std::string SimulatedPlayer::frontWindow() {
    const Dialog::List& windows = Dialog::createdDialogs();
    const bool rests = !windows.empty() && windows.back()->currentState() == Dialog::SHOWED &&
                       !LevelLoadingPanel::shownWithoutCook && !LevelLoadingPanel::getInstance().onStage();
    return rests ? drive::className(*windows.back()) : "";
}

void SimulatedPlayer::act() {
    if (const std::string window = frontWindow(); !window.empty()) return answer(window);
    if (HelperHF::onScreen) return followLesson();
    if (hasWindow() || LevelLoadingPanel::onScreen) return;
    if (Display::isGame()) return move();
    if (const std::string stone = std::to_string(goal_); goal_ && Display::isMap() && reaches(stone)) driver_.press(stone);
}

void SimulatedPlayer::answer(const std::string& window) {
    if (window == "LevelCompletedPopup" || window == "MegaHarvesterPanel") return; // these windows close by themselves
    if (const auto way = waysIn.find(window); goal_ && way != waysIn.end()) {
        if (!reaches(way->second)) return;
        if (Main::player.life == 0 && window != "StartLevelOnTime") return waitForLives();
        tries += window != "SelectBossDamage" && window != "StartLevelOnTime";
        driver_.press(way->second);
    } else if (window == "QuestDialog" && (HelperHF::hasInstance() || !reaches("close_button"))) {
        if (reaches("skip_button")) driver_.press("skip_button"); // starts the quest, or takes the reward of the quest
    } else if (reaches("close_button")) {
        driver_.press("close_button");
    } else {
        driver_.key("back");
    }
    if (window == "NoMoreLivesDialog") waitForLives();
}

void SimulatedPlayer::waitForLives() {
    ++waitsForLives;
    driver_.background();
    driver_.run(User::DEFAULT_LIFE_REFILL_TIME);
    driver_.foreground();
    driver_.run(3);
}

void SimulatedPlayer::followLesson() {
    driver_.run(1); // wait until the cook, who explains the lesson, has appeared
    if (!HelperHF::onScreen) return;
    if (!Display::isGame()) return reaches("quests/1") ? driver_.press("quests/1") : driver_.tap({5, 5});
    for (const char* const booster : {"pick", "locust", "plus1", "cat"})
        if (reaches(booster)) return useBooster(booster);
    if (const auto allowed = playing_.movesOfLesson(); !allowed.empty()) return swipe(allowed.front());
    driver_.tap(findCell(HelperHF::canMoveTo).value_or(rt::Point{5, 5}));
}

void SimulatedPlayer::useBooster(const char* button) {
    ++boosterLessons;
    driver_.press(button);
    driver_.run(1.5);
    if (!HelperHF::onScreen) return; // some boosters work at once, so the player does not choose a cell
    if (!GamePanel::instance->boosterTargetWasChosen()) {
        const auto isLit = [this](int column, int row) {
            const BallPtr& piece = playing_.field().getBallByPosition(column, row);
            return piece && HelperHF::inHotItems(piece->currentImage.get());
        };
        driver_.tap(findCell(isLit).value());
        driver_.run(0.5);
    }
    driver_.press(GamePanel::returnAcceptBoosterBtn()->name());
}

void SimulatedPlayer::move() {
    if (playing_.hasEnded()) return;
    if (playing_.field().isCauldronJugActive) { // the player must choose a cell for the cauldron's potion
        const auto takesPotion = [this](int column, int row) {
            return BubbleCell::isVulnerableToCauldronPotion(playing_.field().cellAt(column, row));
        };
        return driver_.tap(findCell(takesPotion).value());
    }
    if (!playing_.isOpen() || MegaHarvest::isActive() || HelperHF::noNoGodPleasesNoNoooooClick || playing_.pourPotion()) return;
    const auto moves = playing_.moves();
    const auto worth = [this](const LevelPlayer::Move& each) { return MoveJudge(playing_.field(), each).worth(); };
    if (!moves.empty()) swipe(std::ranges::max(moves, {}, worth));
}

void SimulatedPlayer::swipe(const LevelPlayer::Move& move) {
    driver_.swipe(middleOf(move.column, move.row), middleOf(move.column + !move.down, move.row + move.down));
}

rt::Point SimulatedPlayer::middleOf(int column, int row) const {
    return playing_.field().toGlobal(playing_.field().cellAt(column, row).getCenterPoint());
}

std::optional<rt::Point> SimulatedPlayer::findCell(const std::function<bool(int, int)>& wanted) const {
    for (int row = 0; row < BubbleField::FIELD_SIZE; ++row)
        for (int column = 0; column < BubbleField::FIELD_SIZE; ++column)
            if (wanted(column, row)) return middleOf(column, row);
    return std::nullopt;
}

} // namespace hollyfen
