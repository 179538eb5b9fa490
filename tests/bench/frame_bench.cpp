#include "runtime/app/App.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"

#include <benchmark/benchmark.h>
#include <filesystem>

using namespace rt;

namespace {

// Starts the runtime without graphics. Game time only advances in App::step() and App::runFor().
struct SteppedRuntime {
    SteppedRuntime() {
        App::Options options;
        options.renderMode = Renderer::RenderMode::None;
        options.wallClockFollowsGameTime = true;
        options.storageFolder = std::filesystem::temp_directory_path() / "bench";
        app().start(options);
    }
    ~SteppedRuntime() { shutDown(); }
};

void tenThousandTweens(benchmark::State& state) {
    const SteppedRuntime runtime;
    std::vector<std::shared_ptr<Quad>> quads;
    for (int i = 0; i < 10'000; ++i) {
        quads.push_back(make<Quad>(10, 10));
        rt::clock().tween(quads.back().get(), 100'000, Ease::OutQuad).moveTo(500, 800);
    }
    for (auto _ : state) app().step();
    state.SetLabel("required: less than 1 ms per frame");
}
BENCHMARK(tenThousandTweens)->Unit(benchmark::kMillisecond);

void hourOfAnEmptyScene(benchmark::State& state) {
    const SteppedRuntime runtime;
    for (auto _ : state) app().runFor(3600);
    state.SetLabel("required: less than 2 s");
}
BENCHMARK(hourOfAnEmptyScene)->Unit(benchmark::kSecond)->Iterations(1);

void eventToTenListeners(benchmark::State& state) {
    EventDispatcher dispatcher;
    std::vector<std::unique_ptr<CallbackOwner>> owners;
    int heard = 0;
    for (int i = 0; i < 10; ++i) {
        owners.push_back(std::make_unique<CallbackOwner>());
        dispatcher.on("score", owners.back().get(), [&heard] { ++heard; });
    }
    for (auto _ : state) dispatcher.dispatch("score");
    benchmark::DoNotOptimize(heard);
}
BENCHMARK(eventToTenListeners);

} // namespace
