#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <GLES3/gl3.h>
#include <SDL.h>
#include <benchmark/benchmark.h>
#include <random>

using namespace rt;

namespace {

constexpr int width = 1080, height = 1920, spriteCount = 2'000, spriteSide = 71;

std::vector<Point> spritePositions() {
    std::mt19937 chance(7);
    std::vector<Point> all;
    for (int i = 0; i < spriteCount; ++i)
        all.push_back({double(chance() % (width - spriteSide)), double(chance() % (height - spriteSide))});
    return all;
}

Bitmap vegetableBitmap() {
    Bitmap picture(spriteSide, spriteSide);
    picture.fillCircle({spriteSide / 2.0, spriteSide / 2.0}, spriteSide / 2.0 - 1, 0xe05030);
    return picture;
}

// Measures how long it takes to draw 2000 sprites. The benchmark's argument is the number of textures, which the sprites use in
// turn.
void sprites(benchmark::State& state) {
    if (!startRenderer(Renderer::RenderMode::Offscreen)) return state.SkipWithError("no graphics context");
    stage().resize(width, height);
    std::vector<TexturePtr> textures;
    for (int i = 0; i < state.range(0); ++i) textures.push_back(Texture::fromBitmap(vegetableBitmap()));
    SpritePtr group;
    std::size_t next = 0;
    for (const Point& place : spritePositions()) {
        if (next % 20 == 0) group = stage().content().add(make<Sprite>());
        group->add(make<Picture>(textures[next++ % textures.size()]))->setPosition(place.x, place.y);
    }
    const auto frame = [] {
        renderer().draw(stage());
        glFinish();
    };
    frame(); // the first frame compiles the shaders
    for (auto _ : state) frame();
    state.SetLabel(std::to_string(renderer().frameStatistics().drawCalls) + " draw calls");
    stage().clear();
    stopRenderer();
}
// With 1 texture, all sprites come from the same atlas. With 12 textures, the sprites come from many separate pictures.
BENCHMARK(sprites)->Arg(1)->Arg(12)->ArgName("textures")->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

// For comparison, draws the same sprites with SDL's own renderer.
void spritesBySdl(benchmark::State& state) {
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    SDL_SetHint(SDL_HINT_RENDER_BATCHING, "1");
    SDL_SetHint(SDL_HINT_RENDER_SCALE_QUALITY, "linear");
    SDL_SetHint(SDL_HINT_RENDER_DRIVER, "opengles2");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return state.SkipWithError(SDL_GetError());
    SDL_Window* const window = SDL_CreateWindow("", 0, 0, width, height, SDL_WINDOW_HIDDEN);
    SDL_Renderer* const renderer = SDL_CreateRenderer(window, -1, SDL_RENDERER_TARGETTEXTURE);
    if (!renderer) return state.SkipWithError(SDL_GetError());
    SDL_SetRenderTarget(renderer, SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_TARGET, width, height));
    const Bitmap picture = vegetableBitmap();
    std::vector<SDL_Texture*> textures;
    for (int i = 0; i < state.range(0); ++i) {
        textures.push_back(
            SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STATIC, spriteSide, spriteSide));
        SDL_UpdateTexture(textures.back(), nullptr, picture.pixels(), spriteSide * 4);
        SDL_SetTextureBlendMode(textures.back(), SDL_BLENDMODE_BLEND);
    }
    const std::vector<Point> all = spritePositions();
    const auto frame = [&] {
        SDL_RenderClear(renderer);
        std::size_t next = 0;
        for (const Point& place : all) {
            const SDL_FRect area{float(place.x), float(place.y), spriteSide, spriteSide};
            SDL_RenderCopyF(renderer, textures[next++ % textures.size()], nullptr, &area);
        }
        SDL_RenderFlush(renderer);
        glFinish();
    };
    frame();
    for (auto _ : state) frame();
    SDL_DestroyRenderer(renderer);
    SDL_DestroyWindow(window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}
BENCHMARK(spritesBySdl)
    ->Arg(1)
    ->Arg(12)
    ->ArgName("textures")
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
