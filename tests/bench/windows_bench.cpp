#include "BenchmarkGame.h"
#include "play/Gallery.h"
#include "runtime/data/Mailbox.h"
#include "server/Connection.h"
#include "toolkit/windows/Dialog.h"
#include "world/GameServer.h"

#include <benchmark/benchmark.h>
#include <span>

using namespace hollyfen;

namespace {

constexpr int framesUntilAtRest = 90;

bool openMap(BenchmarkGame& game) {
    const world::Player player{.level = 17, .gold = 120, .friends = 30};
    if (!game.openMap(player)) return false;
    for (int sender = 100001; const int type : {6, 5, 2, 3, 1, 8})
        world::sendMail(game.world, player.network, std::to_string(sender++), player.id, type, 2);
    Connection::getSocialMail();
    game.driver.run(1);
    Connection::IS_QUESTS_ENABLE = true;
    return true;
}

// Opens a window and measures each frame until the window has stopped moving.
FrameTimes measureOpening(const gallery::Window& window) {
    for (int frame = 0; frame < 2; ++frame) measureFrame([] {}); // first draw the map without the window
    FrameTimes frames{measureFrame(window.open)};
    for (int frame = 0; frame < framesUntilAtRest; ++frame) {
        rt::mailbox::awaitAllResults(); // some windows need a response from the server
        frames.push_back(measureFrame([] {}));
    }
    return frames;
}

// Opens each window once or several times (`times`), but measures only the last opening.
void openEveryWindow(benchmark::State& state, int times, double FrameTime::*time, const char* required) {
    BenchmarkGame game;
    if (!openMap(game)) return state.SkipWithError("the map has not opened");
    std::vector<std::pair<double, std::string_view>> longestOfEach;
    for (auto _ : state) {
        for (const auto group :
             {gallery::levelWindows(), gallery::noticeWindows(), gallery::otherWindows(), gallery::miniGameWindows()}) {
            for (const gallery::Window& window : group) {
                for (int opened = 0; opened < times; ++opened) {
                    const FrameTimes frames = measureOpening(window);
                    const bool came = !Dialog::createdDialogs().empty(); // some windows do not open a second time
                    for (const auto& shown : Dialog::DialogList(Dialog::createdDialogs())) shown->destruct();
                    if (!came && opened == 0)
                        state.SkipWithError(fmt::format("the window {} has not opened", window.name).c_str());
                    if (came && opened == times - 1) longestOfEach.emplace_back(longestTime(frames, time), window.name);
                }
            }
        }
    }
    std::ranges::sort(longestOfEach, std::greater());
    state.counters["windows"] = double(longestOfEach.size());
    state.counters["longestMs"] = longestOfEach.front().first;
    std::string slowest;
    for (const auto& [most, name] : std::span(longestOfEach).first(3)) slowest += fmt::format(" {} {:.1f} ms", name, most);
    state.SetLabel(fmt::format("required: {}; slowest windows:{}", required, slowest));
}

// Measures how long each window takes to open for the first time.
void openingEveryWindow(benchmark::State& state) {
    openEveryWindow(state, 1, &FrameTime::totalMs, "no frame takes more than 50 ms");
}
BENCHMARK(openingEveryWindow)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

void openingEveryWindowAgain(benchmark::State& state) {
    openEveryWindow(state, 2, &FrameTime::processorMs, "the game's thread needs at most 8 ms for each frame");
}
BENCHMARK(openingEveryWindowAgain)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
