#include "OnTheMap.h"
#include "play/Gallery.h"
#include "runtime/data/Mailbox.h"
#include "server/Connection.h"
#include "toolkit/windows/Dialog.h"
#include "world/GameServer.h"

#include <benchmark/benchmark.h>

using namespace hollyfen;

namespace {

constexpr int framesUntilAtRest = 90;

// Each window for the first time in this run, from the request until it has come to rest.
void openingEveryWindow(benchmark::State& state) {
    OnTheMap game;
    const world::Player player{.level = 17, .gold = 120, .friends = 30};
    if (!game.arrive(player)) return state.SkipWithError("the player has not come to his map");
    for (int sender = 100001; const int type : {6, 5, 2, 3, 1, 8})
        world::post(game.world, player.network, std::to_string(sender++), player.id, type, 2);
    Connection::getSocialMail();
    game.driver.run(1);
    Connection::IS_QUESTS_ENABLE = true;
    std::vector<std::pair<double, std::string_view>> longest;
    for (auto _ : state) {
        for (const auto group : {gallery::aroundALevel(), gallery::notices(), gallery::others(), gallery::inTheMiniGame()}) {
            for (const gallery::Window& window : group) {
                for (int frame = 0; frame < 2; ++frame) timeFrameAfter([] {}); // the map as it was
                double most = timeFrameAfter(window.open);
                for (int frame = 0; frame < framesUntilAtRest; ++frame) {
                    rt::mailbox::awaitAll(1); // some are made from the server's answer
                    most = std::max(most, timeFrameAfter([] {}));
                }
                if (Dialog::createdDialogs().empty()) state.SkipWithError(fmt::format("{} has not come", window.name).c_str());
                for (const auto& shown : Dialog::List(Dialog::createdDialogs())) shown->destruct();
                longest.emplace_back(most, window.name);
            }
        }
    }
    std::ranges::sort(longest, std::greater());
    state.counters["windows"] = double(longest.size());
    state.counters["longestMs"] = longest.front().first;
    state.SetLabel(fmt::format("promised: no frame above 50 ms; the slowest is \"{}\"", longest.front().second));
}
BENCHMARK(openingEveryWindow)->UseRealTime()->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
