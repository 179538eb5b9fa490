#include "monkey/Monkey.h"

#include "app/Display.h"
#include "app/Main.h"
#include "level/hud/GamePanel.h"
#include "map/Map.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/field/CellView.h"
#include "minesweeper/field/MinerField.h"
#include "monkey/Sight.h"
#include "play/MoveJudge.h"
#include "runtime/display/Stage.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/Dialog.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

namespace monkey {
namespace {

using namespace hollyfen;

constexpr int framesOfTap = 3, fieldSize = 8;
constexpr double absenceSeconds[] = {0.1, 3, 40, 400, 2000, 9000, 86'400}; // seconds

// Removes the digits from a button's name, so that the monkey treats the buttons of all levels or friends as one button.
std::string withoutNumbers(std::string name) {
    std::erase_if(name, [](char each) { return each >= '0' && each <= '9'; });
    return name;
}

bool leadsToPlay(const std::string& name) {
    return name == "next level" || name.find("play") != std::string::npos || name.find("Play") != std::string::npos;
}

bool isLogoutButton(const std::string& name) { return !PellSocApi::isNO() && name.find("socNetwork") != std::string::npos; }

bool isInLevel() {
    return !sight::isLoading() && Display::isGame() && LevelPlayer::hasLevel() && Dialog::createdDialogs().empty();
}

} // namespace

// -- touches

bool Monkey::answerAlert() {
    const auto buttons = environment_.driver.fakeDevice.systemServices->alertButtons();
    if (buttons.empty()) return false;
    const std::string button = randomElement(random_, buttons);
    writeDiary("answer " + button);
    environment_.driver.answerAlert(button);
    return true;
}

bool Monkey::makeMove() {
    if (!isInLevel()) return false;
    const LevelPlayer player;
    // While the field accepts no input, the monkey waits if its mood is `Eager` (true). Otherwise, the monkey tries another
    // action (false).
    if (!player.isOpen()) return mood_ == Eager;
    std::vector<LevelPlayer::Move> moves = player.possibleMoves();
    if (moves.empty()) return false;
    random_.shuffle(moves);
    const auto worth = [&](const LevelPlayer::Move& each) { return MoveJudge(player.field(), each).rating(); };
    const bool wantsToLose = task_.seed % 3 == 0 && mood_ != Curious;
    const auto [column, row, down] = mood_ == Wild || HelperHF::onScreen ? moves.front()
                                     : wantsToLose                       ? std::ranges::min(moves, {}, worth)
                                                                         : std::ranges::max(moves, {}, worth);
    writeDiary(fmt::format("swap {} {} {}", column, row, down ? "down" : "right"));
    rt::Point from = sight::centreOfCell(column, row), to = sight::centreOfCell(column + !down, row + down);
    if (random_.chance(0.5)) std::swap(from, to);
    drag(from, to, 4);
    return true;
}

bool Monkey::tapCell() {
    if (!isInLevel()) return false;
    // Tap a random cell, or swipe from this cell to the right or down. Most of these swipes are not valid moves.
    const int column = random_.integerBelow(fieldSize), row = random_.integerBelow(fieldSize), way = random_.integerBelow(5);
    writeDiary(fmt::format("cell {} {} way {}", column, row, way));
    drag(sight::centreOfCell(column, row),
         sight::centreOfCell(std::min(column + (way == 1), fieldSize - 1), std::min(row + (way == 2), fieldSize - 1)),
         framesOfTap);
    return true;
}

bool Monkey::openMineCell() {
    if (!sight::canOpenMineCell()) return false;
    const BaseCell& cell =
        MinesweeperManager::field()->cellAt({double(random_.integerBelow(fieldSize)), double(random_.integerBelow(fieldSize))});
    // The monkey knows where the hidden bombs are, and avoids most of them.
    if (cell.isOpen() || (cell.isBomb() && random_.chance(mood_ == Eager ? 0.99 : 0.8))) return false;
    writeDiary("mine cell " + cell.getUID());
    const rt::Point place = cell.view().boundsIn(rt::stage()).centre();
    drag(place, place, framesOfTap);
    return true;
}

bool Monkey::press() {
    const std::vector<sight::TouchTarget> targets = sight::touchTargets();
    if (targets.empty()) return mood_ != Wild && random_.chance(0.9); // usually wait until there is something to press
    std::vector<double> bounds;
    double total = 0;
    for (const sight::TouchTarget& target : targets) {
        const double novelty = 1.0 / (1 + memory_["pressed"][withoutNumbers(target.name)].integer());
        const double appeal = mood_ == Eager && leadsToPlay(target.name) ? 5 : mood_ == Wild ? 1 : novelty;
        // The monkey rarely logs the player out, because most windows need a logged-in player.
        bounds.push_back(total += isLogoutButton(target.name) ? appeal / 30 : appeal);
    }
    const auto& target = targets[std::size_t(std::ranges::lower_bound(bounds, random_.between(0, total)) - bounds.begin())];
    incrementCount(memory_["pressed"], withoutNumbers(target.name));
    do {
        writeDiary("press " + target.name);
        drag(target.point, target.point, framesOfTap);
        runGame(random_.between(0, 0.2));
    } while (random_.chance(mood_ == Wild ? 0.3 : 0.05));
    return true;
}

// Checks that the map still reacts to touches. For this, the monkey taps a level or the button of the shop until a window opens.
bool Monkey::checkMapReacts() {
    constexpr int tries = 8;
    constexpr double answerSeconds = 3;
    const auto isCalm = [this] {
        return sight::windowNamesText() == "map" && !environment_.areServersBroken() && !sight::isPlayBlocked();
    };
    if (!isCalm()) return false;
    if (GamePanel::instance && GamePanel::instance->isOnStage()) throw FoundBug("the map shows the panel of a level");
    const std::string wanted = random_.chance(0.5) ? "level" : "btnShop";
    for (int attempt = 0; isCalm(); ++attempt) {
        if (attempt == tries) throw FoundBug("nothing opens when the player taps \"" + wanted + "\" on the map");
        const std::vector<sight::TouchTarget> targets = sight::touchTargets();
        const auto target =
            std::ranges::find_if(targets, [&](const auto& each) { return each.name.find(wanted) != std::string::npos; });
        // Stop if the visible part of the map contains no level.
        if (target == targets.end() && wanted == "level" && Main::map->isTouchable()) break;
        writeDiary("probe " + wanted);
        if (target != targets.end()) drag(target->point, target->point, framesOfTap);
        runGame(answerSeconds);
    }
    return true;
}

bool Monkey::tapAnywhere() {
    const rt::Point place = randomPoint();
    writeDiary(fmt::format("tap {} {}", place.x, place.y));
    drag(place, place, framesOfTap);
    return true;
}

bool Monkey::swipe() {
    const std::vector<sight::TouchTarget> targets = sight::touchTargets();
    const rt::Point from = !targets.empty() && random_.chance(0.5) ? randomElement(random_, targets).point : randomPoint(),
                    to = randomPoint();
    writeDiary(fmt::format("swipe {:.0f} {:.0f} {} {}", from.x, from.y, to.x, to.y));
    drag(from, to, 2 + random_.integerBelow(30));
    return true;
}

bool Monkey::pinch() {
    const rt::Point centre = randomPoint();
    const double factor = random_.between(0.3, 3);
    writeDiary(fmt::format("pinch {} {} {:.2f}", centre.x, centre.y, factor));
    environment_.driver.pinch(centre, factor);
    return true;
}

// Holds a second finger on an object while the monkey does something else.
bool Monkey::holdFinger() {
    const std::vector<sight::TouchTarget> targets = sight::touchTargets();
    if (targets.empty()) return false;
    const sight::TouchTarget& target = randomElement(random_, targets);
    writeDiary("hold " + target.name);
    rt::stage().touch(2, rt::TouchPhase::Began, target.point);
    runGame(random_.between(0, 0.5));
    (this->*randomElement(random_, std::array{&Monkey::press, &Monkey::press, &Monkey::makeMove, &Monkey::pressBackKey,
                                              &Monkey::rotateScreen}))();
    runGame(random_.fraction() * random_.fraction() * 2);
    writeDiary("release");
    rt::stage().touch(2, rt::TouchPhase::Ended, target.point);
    return true;
}

// -- the device

bool Monkey::pressBackKey() {
    writeDiary("key back");
    rt::app().pressKey("back");
    return true;
}

bool Monkey::pressMenuKey() {
    writeDiary("key menu");
    rt::app().pressKey("menu");
    return true;
}

bool Monkey::idle() {
    writeDiary("idle");
    runGame(random_.between(2, 9));
    return true;
}

bool Monkey::rotateScreen() {
    writeDiary("turn");
    writeDiary(environment_.rotateScreen(random_));
    return true;
}

bool Monkey::spendTimeInBackground() {
    const double seconds = randomElement(random_, absenceSeconds);
    writeDiary(fmt::format("away for {} s", seconds));
    rt::app().goToBackground();
    environment_.runFrame();
    rt::app().step(rt::ticks(seconds));
    if (random_.chance(0.15)) loseGraphicsContext();
    if (random_.chance(0.15)) rotateScreen();
    if (random_.chance(0.1)) return killGame();
    environment_.runFrame();
    rt::app().returnToForeground();
    return true;
}

// Simulates that the device sleeps while the game is in the foreground.
bool Monkey::letDeviceSleep() {
    constexpr double shortest = 11; // seconds; the game cannot distinguish a shorter sleep from a slow frame
    const double seconds = shortest + randomElement(random_, absenceSeconds);
    writeDiary(fmt::format("asleep for {} s", seconds));
    rt::app().step(rt::ticks(seconds));
    return true;
}

bool Monkey::loseGraphicsContext() {
    writeDiary("lose-context");
    rt::app().recreateGraphicsContext();
    if (environment_.hasGraphics()) rt::app().stepAndDraw(0);
    return true;
}

bool Monkey::killGame() {
    writeDiary("kill");
    return wasKilled_ = true;
}

bool Monkey::quitGame() {
    writeDiary("quit");
    rt::app().close();
    return true;
}

// -- the simulated servers

bool Monkey::breakServers() {
    writeDiary(environment_.breakServers(random_));
    repairTime_ = now_ + (environment_.isLagging() ? random_.between(1, 12) : random_.between(5, 150));
    return true;
}

bool Monkey::simulateEvent() {
    writeDiary(environment_.simulateEvent(random_));
    return true;
}

bool Monkey::refuseCommands() {
    writeDiary(environment_.refuseCommands(random_));
    return true;
}

bool Monkey::changePlayerAnswers() {
    writeDiary(environment_.changePlayerAnswers(random_));
    return true;
}

} // namespace monkey
