#include "runtime/gpu/Renderer.h"

#include "runtime/anim/Time.h"
#include "runtime/display/Stage.h"
#include "runtime/gpu/Canvas.h"
#include "runtime/gpu/Pixels.h"

#include <algorithm>
#include <cmath>
#include <memory>

namespace rt {

namespace {

// Draws nothing. Used in tests of the game's rules, and before startRenderer().
class NoRenderer final : public Renderer {
public:
    RenderMode renderMode() const override { return RenderMode::None; }
    void draw(Stage&) override {}
    bool drawIfChanged(Stage&) override { return false; }
    void present() override {}
    Bitmap readPixels() override { return Bitmap(std::max(stage().pixelWidth(), 1), std::max(stage().pixelHeight(), 1)); }
    void recreateGraphicsContext() override {}
    int maxTextureSize() const override { return 4096; }
    const Painter::FrameStatistics& frameStatistics() const override { return frameStatistics_; }

private:
    Painter::FrameStatistics frameStatistics_;
};

class GpuRenderer final : public Renderer {
public:
    explicit GpuRenderer(Gpu& gpu) : gpu_(gpu) { canvases_.push_back(std::make_unique<Canvas>(gpu)); }

    RenderMode renderMode() const override { return gpu_.renderMode(); }
    int maxTextureSize() const override { return gpu_.maxTextureSize(); }
    const Painter::FrameStatistics& frameStatistics() const override { return canvases_[0]->frameStatistics(); }

    void draw(Stage& stage) override {
        canvases_[0]->forceFullRedraw();
        drawIfChanged(stage);
    }

    bool drawIfChanged(Stage& stage) override {
        if (!stage.isVisible()) return false;
        if (gpu_.mayLoseRenderTargets()) restoreRenderTargets();
        resize(stage.pixelWidth(), stage.pixelHeight());
        Canvas& canvas = *canvases_[0];
        const Canvas::RenderTarget target = screenTarget();
        return canvas.drawIfChanged(target, {0, 0, target.width, target.height}, {.color = stage.backgroundColor()},
                                    [&] { canvas.paint(stage); });
    }

    // Returns an unused canvas for drawing into a texture, which may happen while the screen is being drawn.
    Canvas& unusedCanvas() {
        const auto firstForTextures = canvases_.begin() + 1; // the canvas before it draws the screen
        const auto idle =
            std::find_if(firstForTextures, canvases_.end(), [](const auto& canvas) { return !canvas->isRecording(); });
        if (idle != canvases_.end()) return **idle;
        canvases_.push_back(std::make_unique<Canvas>(gpu_));
        return *canvases_.back();
    }

    void present() override {
        if (renderMode() != RenderMode::Window) return;
        const Canvas::RenderTarget screen = screenTarget();
        const bool isCopied = gpu_.copyToWindow(screen.framebuffer, screen.width, screen.height);
        if (!isCopied) drawToWindow(screen);
        gpu_.swapBuffers();
    }

    Bitmap readPixels() override {
        const Canvas::RenderTarget screen = screenTarget();
        Bitmap bitmap = gpu_.readPixels(screen.framebuffer, 0, 0, screen.width, screen.height);
        // Make all pixels opaque, as on the screen.
        const std::size_t count = std::size_t(screen.width) * std::size_t(screen.height);
        std::for_each(bitmap.pixels(), bitmap.pixels() + count, [](std::uint32_t& pixel) { pixel |= 0xff000000; });
        return bitmap;
    }

    void recreateGraphicsContext() override {
        canvases_.clear(); // they belong to the old context
        canvases_.push_back(std::make_unique<Canvas>(gpu_));
        gpu_.recreateGraphicsContext();
    }

private:
    // Draws the frame on the window as a quad. Needed if the frame cannot be copied.
    void drawToWindow(const Canvas::RenderTarget& screen) {
        const auto [width, height] = gpu_.windowSize();
        constexpr GLuint windowFramebuffer = 0;
        constexpr Color black = 0, white = 0xffffff;
        // Draw the frame upside down, because the window's rows start at the bottom.
        const Matrix place{double(width) / screen.width, 0, 0, -double(height) / screen.height, 0, double(height)};
        Canvas& canvas = unusedCanvas();
        canvas.forceFullRedraw();
        canvas.drawIfChanged({windowFramebuffer, width, height}, {0, 0, width, height}, {.color = black},
                             [&] { canvas.drawQuad(*screenTexture_, place, white, 1); });
    }

    // Draws everything again once a second, because NVIDIA's driver may lose the contents of render targets, for example while
    // the device sleeps.
    void restoreRenderTargets() {
        const double currentSecond = std::floor(wallClock()); // the wall clock continues while the device sleeps
        if (currentSecond == lastTextureRestoreTime_) return;
        lastTextureRestoreTime_ = currentSecond;
        gpu_.restoreRenderTargets();
        canvases_[0]->forceFullRedraw();
    }

    void resize(int width, int height) {
        width = std::clamp(width, 1, gpu_.maxTextureSize());
        height = std::clamp(height, 1, gpu_.maxTextureSize());
        if (width == screenTexture_->width() && height == screenTexture_->height()) return;
        screenTexture_ = Texture::renderTarget(width, height);
        canvases_[0]->forceFullRedraw();
    }

    Canvas::RenderTarget screenTarget() const {
        Texture::PixelStorage& storage = *screenTexture_->pixelStorage();
        return {storage.prepareFramebuffer(), storage.width, storage.height};
    }

    Gpu& gpu_;
    std::vector<std::unique_ptr<Canvas>> canvases_; // the first canvas draws the screen, the others draw into textures
    TexturePtr screenTexture_ = Texture::renderTarget(1, 1);
    double lastTextureRestoreTime_ = 0; // wall clock time of the last restoreRenderTargets(), in whole seconds
};

std::unique_ptr<GpuRenderer>& runningRenderer() {
    static std::unique_ptr<GpuRenderer> only;
    return only;
}

// Draws an object into a part of the target.
void paintOnTarget(const Canvas::RenderTarget& target, const Canvas::PixelBox& part, const Canvas::Background& background,
                   const DisplayObject& object, const Matrix& place) {
    Canvas& canvas = runningRenderer()->unusedCanvas();
    canvas.forceFullRedraw();
    canvas.drawIfChanged(target, part, background, [&] { canvas.paintAt(object, place); });
}

// Draws an object into a texture. The object need not be on the screen.
// - background: says whether the old content of the texture is erased or kept
// - place: the object's position, scale and rotation on the texture
void paintOnTexture(const Texture& texture, const Canvas::Background& background, const DisplayObject& object,
                    const Matrix& place) {
    if (!runningRenderer()) return; // the game runs without graphics, for example in a test

    // A texture can be a part of a larger picture on the graphics card, the storage. `area` is this part, in pixels.
    const auto& storage = texture.pixelStorage();
    const Rect& area = texture.pixelArea();
    const double scale = storage->scale;

    // The object is measured in units. This matrix converts them to pixels of the storage: `scale` is the number of pixels per
    // unit, and (0, 0) becomes the upper left corner of the texture.
    const Matrix toPixels{scale, 0, 0, scale, area.x, area.y};

    // Draw only inside the texture, because the rest of the storage belongs to other textures.
    const Canvas::PixelBox box{int(std::lround(area.left())), int(std::lround(area.top())), int(std::lround(area.right())),
                               int(std::lround(area.bottom()))};
    paintOnTarget({storage->prepareFramebuffer(), storage->width, storage->height}, box, background, object, toPixels * place);
}

constexpr Canvas::Background transparentBackground{}, keepOldPixels{.keepsOldPixels = true};

} // namespace

Renderer& renderer() {
    static NoRenderer none;
    return runningRenderer() ? static_cast<Renderer&>(*runningRenderer()) : none;
}

bool startRenderer(Renderer::RenderMode mode, SDL_Window* window) {
    stopRenderer();
    if (mode == Renderer::RenderMode::None) return true;
    if (!Gpu::open(mode, window)) return false;
    runningRenderer() = std::make_unique<GpuRenderer>(*Gpu::current());
    return true;
}

void setGlAttributes() { Gpu::setGlAttributes(); }

void stopRenderer() {
    runningRenderer().reset();
    Gpu::close();
}

void paintInto(const Texture& target, const DisplayObject& object, const Matrix& place) {
    paintOnTexture(target, transparentBackground, object, place);
}

void paintOver(const Texture& target, const DisplayObject& object, const Matrix& place) {
    paintOnTexture(target, keepOldPixels, object, place);
}

// Draws an object and returns the picture, for example for a screenshot. `place` is the object's position, scale and rotation in
// the picture. `width` and `height` are in pixels.
Bitmap paintBitmap(const DisplayObject& object, const Matrix& place, int width, int height) {
    Gpu* const gpu = Gpu::current();
    if (!gpu || !runningRenderer()) return Bitmap(width, height); // without graphics, it is transparent

    // Draw the object into a new texture. OpenGL needs a framebuffer to draw into a texture.
    const GLuint texture = gpu->makeTexture(width, height, nullptr), framebuffer = gpu->makeFramebuffer(texture);
    paintOnTarget({framebuffer, width, height}, {0, 0, width, height}, transparentBackground, object, place);

    // Copy the pixels from the graphics card, and delete the texture.
    Bitmap bitmap = gpu->readPixels(framebuffer, 0, 0, width, height);
    gpu->deleteTexture(texture, framebuffer, gpu->contextNumber());
    return bitmap;
}

Bitmap paintBitmap(const DisplayObject& object, const Rect& area, double scale) {
    return paintBitmap(object, Matrix{scale, 0, 0, scale, -area.x * scale, -area.y * scale}, pixelsFor(area.width, scale),
                       pixelsFor(area.height, scale));
}

} // namespace rt
