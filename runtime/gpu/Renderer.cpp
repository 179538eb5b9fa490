#include "gpu/Renderer.h"

#include "display/Stage.h"

#include <algorithm>
#include <cmath>

namespace rt {

namespace {

class NoRenderer final : public Renderer {
public:
    Mode mode() const override { return Mode::None; }
    void resize(int, int) override {}
    void draw(Stage&) override {}
    void present() override {}
    Bitmap read() override { return Bitmap(std::max(stage().pixelWidth(), 1), std::max(stage().pixelHeight(), 1)); }
    void loseContext() override {}
    int largestTexture() const override { return 4096; }
    const Painter::Counts& counts() const override { return counts_; }
    std::size_t textureBytes() const override { return 0; }

private:
    Painter::Counts counts_;
};

} // namespace

Renderer& renderer() {
    static NoRenderer none;
    return none;
}

bool startRenderer(Renderer::Mode mode, SDL_Window*) { return mode == Renderer::Mode::None; }
void prepareWindow() {}
void stopRenderer() {}

void paintInto(const Texture&, const DisplayObject&, const Matrix&, bool) {}
Bitmap paintBitmap(const DisplayObject&, const Matrix&, int width, int height) { return Bitmap(width, height); }

Bitmap paintBitmap(const DisplayObject& object, const Rect& area, double scale) {
    const auto side = [scale](double size) { return std::max(1, int(std::ceil(size * scale - 1e-6))); };
    return paintBitmap(object, Matrix{scale, 0, 0, scale, -area.x * scale, -area.y * scale}, side(area.width), side(area.height));
}

} // namespace rt
