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
constexpr double breaks[] = {1, 30, 600, 7200, 90'000, 700'000}; // possible numbers of seconds until the game is started again

// Restarts the timeout that detects a frame that never ends. The timeout counts processor time, because on a busy machine, real
// time could cause a false alarm.
void allowAnotherDeed() {
    const itimerval timeout{.it_value = {.tv_sec = 120}};
    setitimer(ITIMER_VIRTUAL, &timeout, nullptr);
}

} // namespace

// clang-format off
const Monkey::Deed Monkey::deeds[] = {
    // The relative frequency of each action in the monkey's four moods.
    //                eager curious  wild  unlucky
    {"alert",        {100,  100,     100,  100},   &Monkey::answerAlert},
    {"move",         {3000, 60,      60,   1500},  &Monkey::move},
    {"cell",         {100,  20,      30,   40},    &Monkey::tapCell},
    {"mine cell",    {3000, 100,     60,   1000},  &Monkey::openMineCell},
    {"press",        {60,   100,     100,  100},   &Monkey::press},
    {"probe",        {2,    3,       3,    1},     &Monkey::probeMap},
    {"tap",          {4,    6,       25,   4},     &Monkey::tapAnywhere},
    {"swipe",        {1,    6,       12,   1},     &Monkey::swipe},
    {"pinch",        {0,    0.5,     3,    0},     &Monkey::pinch},
    {"hold",         {0,    0.5,     5,    4},     &Monkey::holdOn},
    {"back",         {0.5,  6,       15,   8},     &Monkey::backKey},
    {"menu",         {0,    0.5,     2,    0},     &Monkey::menuKey},
    {"idle",         {2,    2,       1,    1},     &Monkey::idle},
    {"rotate",       {0.5,  2,       5,    8},     &Monkey::rotateScreen},
    {"background",   {0.3,  1,       3,    8},     &Monkey::stayAway},
    {"sleep",        {0.3,  1,       3,    8},     &Monkey::sleep},
    {"lost context", {0.2,  0.5,     1,    1},     &Monkey::loseContext},
    {"bad servers",  {0.3,  1,       2,    12},    &Monkey::breakServers},
    {"news",         {1,    4,       2,    8},     &Monkey::simulateEvent},
    {"refusal",      {0.03, 0.1,     0.1,  0.4},   &Monkey::refuse},
    {"answers",      {0.2,  1,       1,    2},     &Monkey::changePlayerAnswers},
    {"kill",         {0.1,  0.3,     0.4,  2},     &Monkey::kill},
    {"quit",         {0,    0.1,     0.1,  0.3},   &Monkey::quit},
};
// clang-format on

Monkey::Monkey(Task task, rt::Value memory)
    : task_(std::move(task)), memory_(std::move(memory)),
      chance_(~(std::uint64_t(task_.seed) << 20 | std::uint64_t(memory_["runs"].integer()))),
      environment_(task_.seed, task_.folder, memory_), watch_(environment_, memory_),
      diary_(task_.folder + "/diary.txt", std::ios::app) {
    hollyfen::Log::toTerminal = false;
    if (task_.shots) environment_.driver.options.mode = rt::Renderer::Mode::Offscreen;
}

void Monkey::play() {
    try {
        live();
    } catch (const FoundBug& find) {
        memory_.set("find", find.what());
        if (!rt::app().exiting()) std::ofstream(task_.folder + "/tree.txt") << environment_.driver.tree();
        if (!rt::app().exiting() && environment_.draws()) environment_.driver.shot(task_.folder + "/find.png");
    }
    watch_.keep();
    rt::setWallClock(rt::wallClock() + anyOf(chance_, breaks));
    environment_.keep();
    memory_.set("seconds", memory_["seconds"].number() + now_);
    countIn(memory_, "runs");
}

void Monkey::live() {
    allowAnotherDeed();
    // At the first start, the simulated servers never fail, because the game must be able to download its pictures.
    if (memory_.has("runs") && chance_.chance(0.25)) breakServers();
    environment_.driver.start();
    tell("start as " + memory_["who"].text());
    while (!killed_ && !rt::app().exiting() && (memory_["seconds"].number() + now_ < task_.seconds || watch_.suspectsHang())) {
        allowAnotherDeed();
        if (environment_.spoiled() && (now_ > worldMends_ || watch_.suspectsHang())) {
            tell("world up");
            environment_.repairServers();
        }
        doSomething();
        if (rt::app().exiting()) break;
        noteWindows();
        watch_.look(now_);
    }
    if (!rt::app().exiting()) return;
    rt::app().step();
    watch_.readLog();
    environment_.repairServers();
    environment_.driver.quit();
}

void Monkey::doSomething() {
    // If a server error blocks the game, the player sometimes gives up and kills the game.
    if (environment_.refuses() && sight::isShutOut() && chance_.chance(0.15)) return void(kill());
    if (watch_.suspectsHang()) {
        if (!answerAlert() && !tapCell()) tapAnywhere();
        return pass(1);
    }
    if (now_ >= moodEnds_) {
        mood_ = anyOf(chance_, std::array{Eager, Eager, Curious, Curious, Curious, Wild, Wild, Wild, Unlucky, Unlucky});
        moodEnds_ = now_ + chance_.between(10, 40) * (mood_ == Eager ? 5 : mood_ == Wild ? 1 : 3);
    }
    double total = 0;
    for (const Deed& deed : deeds) total += deed.weights[mood_];
    for (;;) {
        double lot = chance_.between(0, total);
        const auto deed = std::ranges::find_if(deeds, [&](const Deed& each) { return (lot -= each.weights[mood_]) < 0; });
        if (deed == std::end(deeds) || !(this->*deed->attempt)()) continue;
        countIn(memory_["deeds"], deed->name);
        break;
    }
    if (killed_) return;
    pass(mood_ == Wild ? chance_.unit() * chance_.unit() * 0.6 : mood_ == Unlucky ? chance_.unit() : chance_.between(0.2, 1.6));
    constexpr double shareDrawn = 0.02;
    if (chance_.chance(shareDrawn) && environment_.draws()) rt::app().step(true, 0);
}

void Monkey::noteWindows() {
    for (const auto before = std::exchange(windows_, sight::windows()); const std::string& name : windows_) {
        const std::string seen = name == windows_.front() ? name : name + "@" + windows_.front();
        if (std::ranges::count(before, name) == 0) countIn(memory_["windows"], seen);
        if (task_.shots && memory_["windows"][seen].integer() == 1) environment_.driver.shot(task_.folder + "/" + seen + ".png");
    }
}

void Monkey::tell(const std::string& deed) {
    const hollyfen::User& player = hollyfen::Main::player;
    diary_ << fmt::format("{:8.2f} [{}; level {}, gold {}, lives {}] {}", rt::seconds(rt::now()), sight::scene(), player.level(),
                          player.coins(), player.life, deed)
           << std::endl;
}

void Monkey::pass(double seconds) {
    for (const double end = now_ + seconds; now_ < end && !rt::app().exiting(); now_ += frameSeconds) {
        environment_.frame();
        watch_.glance();
    }
}

void Monkey::drag(rt::Point from, rt::Point to, int frames) {
    rt::stage().touch(1, rt::TouchPhase::Began, from);
    for (int frame = 1; frame <= frames; ++frame) {
        pass(frameSeconds);
        if (from != to) rt::stage().touch(1, rt::TouchPhase::Moved, from + (to - from) * (double(frame) / frames));
    }
    rt::stage().touch(1, rt::TouchPhase::Ended, to);
}

rt::Point Monkey::anywhere() {
    return {double(chance_.below(rt::stage().pixelWidth())), double(chance_.below(rt::stage().pixelHeight()))};
}

} // namespace monkey
