#pragma once

#include "runtime/gpu/Texture.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace rt {

class Gpu;

// The pixels of a texture on the GPU, shared by all its regions. Used only in runtime/gpu.
struct Texture::PixelStorage : std::enable_shared_from_this<Texture::PixelStorage> {
    struct RestoreCallback {
        // The bounds of the texture to restore. Not the texture itself, because it would keep its storage alive forever.
        Bounds textureBounds;
        std::function<void(const Texture&)> action;
    };

    static std::shared_ptr<PixelStorage> make(int width, int height, double scale);
    ~PixelStorage();

    // `pixels` are 0xAARRGGBB values whose colours are premultiplied by alpha.
    void writePixels(int x, int y, int width, int height, const std::uint32_t* pixels);
    void writeAstc(std::string_view data);
    // Writes the pixels again, for example after the OpenGL context was lost. To do this, calls the functions that were passed to
    // Texture::onRestore.
    void restorePixels();
    unsigned glTexture(); // returns the OpenGL texture; it is transparent if nothing was written since the context was created
    // Returns true if the texture has mipmap levels. A texture that is a render target has no mipmap levels, because its pixels
    // change too often.
    bool hasMipmaps();
    // Returns the OpenGL framebuffer for drawing into the texture. Call this function before each drawing, because it also marks
    // the texture as changed.
    unsigned prepareFramebuffer();
    bool isRenderTarget() const { return framebuffer; }
    bool isOpaque(const Rect& pixels) const;
    // Reads the pixels from the GPU to find out which of them are opaque. Call this function after drawing into the texture.
    void findOpaquePixels();

    int width = 0, height = 0;
    double scale = 1;
    Rect opaqueArea; // the largest fully opaque rectangle that findOpaquePixels() has found, in pixels
    std::vector<RestoreCallback> onRestoreCallbacks;

private:
    // Returns false if the OpenGL texture was not created yet, or if it was lost with an older graphics context.
    bool hasTextureIn(const Gpu& gpu) const;
    void createTexture(Gpu& gpu, const std::uint32_t* pixels); // transparent if `pixels` is null
    void noteOpaquePixels(int x, int y, int width, int height, const std::uint32_t* pixels);
    Rect largestOpaqueArea() const;

    unsigned textureId = 0, framebuffer = 0;
    unsigned contextNumber = 0; // number of the graphics context in which `textureId` and `framebuffer` exist
    bool areMipmapsWritten = false;
    // One bit for each pixel: 1 if the pixel is opaque. Each row of pixels begins with a new element. Empty: not yet determined.
    std::vector<std::uint64_t> opaqueBits;
};

} // namespace rt
