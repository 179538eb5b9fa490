#include "monkey/Monkey.h"

#include "app/Main.h"
#include "base/log/Log.h"
#include "monkey/Sight.h"
#include "runtime/display/Stage.h"

#include <algorithm>
#include <sys/time.h>

namespace monkey {
namespace {

constexpr double frameSeconds = 1 / 60.0;
// Possible numbers of seconds until the game is started again.
constexpr double secondsBetweenRuns[] = {1, 30, 600, 7200, 90'000, 700'000};

// Restarts the timeout that detects a frame that never ends. The timeout counts processor time, because on a busy machine, real
// time could cause a false alarm.
void restartFrameTimeout() {
    const itimerval timeout{.it_value = {.tv_sec = 120}};
    setitimer(ITIMER_VIRTUAL, &timeout, nullptr);
}

} // namespace

// clang-format off
const Monkey::Action Monkey::actions[] = {
    // The relative frequency of each action in the monkey's four moods.
    //                eager curious  wild  unlucky
    {"alert",        {100,  100,     100,  100},   &Monkey::answerAlert},
    {"move",         {3000, 60,      60,   1500},  &Monkey::makeMove},
    {"cell",         {100,  20,      30,   40},    &Monkey::tapCell},
    {"mine cell",    {3000, 100,     60,   1000},  &Monkey::openMineCell},
    {"press",        {60,   100,     100,  100},   &Monkey::press},
    {"probe",        {2,    3,       3,    1},     &Monkey::checkMapReacts},
    {"tap",          {4,    6,       25,   4},     &Monkey::tapAnywhere},
    {"swipe",        {1,    6,       12,   1},     &Monkey::swipe},
    {"pinch",        {0,    0.5,     3,    0},     &Monkey::pinch},
    {"hold",         {0,    0.5,     5,    4},     &Monkey::holdFinger},
    {"back",         {0.5,  6,       15,   8},     &Monkey::pressBackKey},
    {"menu",         {0,    0.5,     2,    0},     &Monkey::pressMenuKey},
    {"idle",         {2,    2,       1,    1},     &Monkey::idle},
    {"rotate",       {0.5,  2,       5,    8},     &Monkey::rotateScreen},
    {"background",   {0.3,  1,       3,    8},     &Monkey::spendTimeInBackground},
    {"sleep",        {0.3,  1,       3,    8},     &Monkey::letDeviceSleep},
    {"lost context", {0.2,  0.5,     1,    1},     &Monkey::loseGraphicsContext},
    {"bad servers",  {0.3,  1,       2,    12},    &Monkey::breakServers},
    {"news",         {1,    4,       2,    8},     &Monkey::simulateEvent},
    {"refusal",      {0.03, 0.1,     0.1,  0.4},   &Monkey::refuseCommands},
    {"answers",      {0.2,  1,       1,    2},     &Monkey::changePlayerAnswers},
    {"kill",         {0.1,  0.3,     0.4,  2},     &Monkey::killGame},
    {"quit",         {0,    0.1,     0.1,  0.3},   &Monkey::quitGame},
};
// clang-format on

Monkey::Monkey(Task task, rt::Value memory)
    : task_(std::move(task)), memory_(std::move(memory)),
      random_(~(std::uint64_t(task_.seed) << 20 | std::uint64_t(memory_["runs"].integer()))),
      environment_(task_.seed, task_.folder, memory_), bugDetector_(environment_, memory_),
      diary_(task_.folder + "/diary.txt", std::ios::app) {
    hollyfen::Log::writesToTerminal = false;
    if (task_.savesScreenshots) environment_.driver.options.renderMode = rt::Renderer::RenderMode::Offscreen;
}

void Monkey::play() {
    try {
        playRun();
    } catch (const FoundBug& find) {
        memory_.set("find", find.what());
        if (!rt::app().isExiting()) std::ofstream(task_.folder + "/tree.txt") << environment_.driver.objectTree();
        if (!rt::app().isExiting() && environment_.hasGraphics()) environment_.driver.saveScreenshot(task_.folder + "/find.png");
    }
    bugDetector_.finishRun();
    rt::setWallClock(rt::wallClock() + randomElement(random_, secondsBetweenRuns));
    environment_.updateMemory();
    memory_.set("seconds", memory_["seconds"].number() + now_);
    incrementCount(memory_, "runs");
}

void Monkey::playRun() {
    restartFrameTimeout();
    // At the first start, the simulated servers never fail, because the game must be able to download its pictures.
    if (memory_.has("runs") && random_.chance(0.25)) breakServers();
    environment_.driver.start();
    writeDiary("start as " + memory_["who"].text());
    while (!wasKilled_ && !rt::app().isExiting() &&
           (memory_["seconds"].number() + now_ < task_.totalSeconds || bugDetector_.suspectsHang())) {
        restartFrameTimeout();
        if (environment_.areServersBroken() && (now_ > repairTime_ || bugDetector_.suspectsHang())) {
            writeDiary("world up");
            environment_.repairServers();
        }
        playRandomAction();
        if (rt::app().isExiting()) break;
        countOpenedWindows();
        bugDetector_.checkForBugs(now_);
    }
    if (!rt::app().isExiting()) return;
    rt::app().step();
    bugDetector_.readLog();
    environment_.repairServers();
    environment_.driver.quit();
}

void Monkey::playRandomAction() {
    // If a server error blocks the game, the player sometimes gives up and kills the game.
    if (environment_.refusesCommands() && sight::isPlayBlocked() && random_.chance(0.15)) return void(killGame());
    if (bugDetector_.suspectsHang()) {
        if (!answerAlert() && !tapCell()) tapAnywhere();
        return runGame(1);
    }
    if (now_ >= moodEndTime_) {
        mood_ = randomElement(random_, std::array{Eager, Eager, Curious, Curious, Curious, Wild, Wild, Wild, Unlucky, Unlucky});
        moodEndTime_ = now_ + random_.between(10, 40) * (mood_ == Eager ? 5 : mood_ == Wild ? 1 : 3);
    }
    double total = 0;
    for (const Action& deed : actions) total += deed.weights[mood_];
    for (;;) {
        double lot = random_.between(0, total);
        const auto deed = std::ranges::find_if(actions, [&](const Action& each) { return (lot -= each.weights[mood_]) < 0; });
        if (deed == std::end(actions) || !(this->*deed->attempt)()) continue;
        incrementCount(memory_["deeds"], deed->name);
        break;
    }
    if (wasKilled_) return;
    runGame(mood_ == Wild      ? random_.fraction() * random_.fraction() * 0.6
            : mood_ == Unlucky ? random_.fraction()
                               : random_.between(0.2, 1.6));
    constexpr double shareDrawn = 0.02;
    if (random_.chance(shareDrawn) && environment_.hasGraphics()) rt::app().stepAndDraw(0);
}

void Monkey::countOpenedWindows() {
    for (const auto before = std::exchange(windows_, sight::windowNames()); const std::string& name : windows_) {
        const std::string seen = name == windows_.front() ? name : name + "@" + windows_.front();
        if (std::ranges::count(before, name) == 0) incrementCount(memory_["windows"], seen);
        if (task_.savesScreenshots && memory_["windows"][seen].integer() == 1)
            environment_.driver.saveScreenshot(task_.folder + "/" + seen + ".png");
    }
}

void Monkey::writeDiary(const std::string& deed) {
    const hollyfen::User& player = hollyfen::Main::player;
    diary_ << fmt::format("{:8.2f} [{}; level {}, gold {}, lives {}] {}", rt::seconds(rt::gameTime()), sight::windowNamesText(),
                          player.level(), player.coins(), player.life, deed)
           << std::endl;
}

void Monkey::runGame(double seconds) {
    for (const double end = now_ + seconds; now_ < end && !rt::app().isExiting(); now_ += frameSeconds) {
        environment_.runFrame();
        bugDetector_.countLevelStarts();
    }
}

void Monkey::drag(rt::Point from, rt::Point to, int frames) {
    rt::stage().touch(1, rt::TouchPhase::Began, from);
    for (int frame = 1; frame <= frames; ++frame) {
        runGame(frameSeconds);
        if (from != to) rt::stage().touch(1, rt::TouchPhase::Moved, from + (to - from) * (double(frame) / frames));
    }
    rt::stage().touch(1, rt::TouchPhase::Ended, to);
}

rt::Point Monkey::randomPoint() {
    return {double(random_.integerBelow(rt::stage().pixelWidth())), double(random_.integerBelow(rt::stage().pixelHeight()))};
}

} // namespace monkey
