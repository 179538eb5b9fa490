#include "Project.h"
#include "runtime/display/Stage.h"
#include "runtime/display/Text.h"
#include "runtime/gpu/Renderer.h"
#include "runtime/layout/Layout.h"

#include <benchmark/benchmark.h>
#include <fstream>
#include <iterator>

using namespace rt;

namespace {

std::string readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Loads the largest atlas, as the game does when a level begins. The target "assets" creates the files of the atlas.
void loadFieldAtlas(benchmark::State& state) {
    const std::string file = PROJECT_FOLDER + "/build/assets/HD/AtlasCrystalsMainNew";
    if (readFile(file + ".xml").empty()) return state.SkipWithError("build the target \"assets\" first");
    if (!startRenderer(Renderer::RenderMode::Offscreen)) return state.SkipWithError("no graphics context");
    for (auto _ : state) {
        const Atlas atlas("field", Texture::fromAstc(readFile(file + ".astc")), readFile(file + ".xml"));
        benchmark::DoNotOptimize(atlas.regionNames().size());
    }
    stopRenderer();
}
BENCHMARK(loadFieldAtlas)->UseRealTime()->Unit(benchmark::kMillisecond);

// Measures how long the game needs to draw a text with an outline after the text has changed, for example the score.
void drawChangedText(benchmark::State& state) {
    if (!startRenderer(Renderer::RenderMode::Offscreen)) return state.SkipWithError("no graphics context");
    stage().resize(1080, 1920);
    const auto text = stage().content().add(make<Text>(400, 80, "", TextFormat{.size = 48, .color = 0xffffff}));
    text->setEffects({{.kind = TextEffect::Kind::Outline, .color = 0x402000, .blurX = 4}});
    int score = 0;
    for (auto _ : state) {
        text->setText("Счёт: " + std::to_string(++score));
        renderer().draw(stage());
    }
    stage().clear();
    stopRenderer();
}
BENCHMARK(drawChangedText)->Unit(benchmark::kMillisecond);

void readLayout(benchmark::State& state) {
    for (auto _ : state) {
        clearLayoutCache();
        if (!loadLayout("NotificationDialog")) return state.SkipWithError("build the target \"assets\" first");
    }
}
BENCHMARK(readLayout)->Unit(benchmark::kMillisecond);

} // namespace
