#pragma once

#include "runtime/gpu/Texture.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace rt {

// The pixels of a texture on the GPU, shared by all its regions. Used only in runtime/gpu.
struct Texture::Storage : std::enable_shared_from_this<Texture::Storage> {
    struct Restore {
        Texture texture; // its storage_ is null; otherwise the storage would keep itself alive
        std::function<void(const Texture&)> action;
    };

    static std::shared_ptr<Storage> make(int width, int height, double scale);
    ~Storage();

    void write(int x, int y, int width, int height, const std::uint32_t* pixels); // premultiplied, 0xAARRGGBB
    void writeAstc(std::string_view data);
    void restore();     // runs the restore actions, see Texture::onRestore
    unsigned texture(); // the OpenGL texture to draw from; transparent if nothing was written since the context was created
    // True if the texture has mipmap levels. Textures that are drawn into have none, because they change too often.
    bool reduced();
    unsigned drawn(); // the framebuffer for drawing into the texture
    bool isDrawn() const { return framebuffer; }
    bool opaque(const Rect& pixels) const;
    void readSolid(); // reads the pixels back after drawing, to find out which are opaque; not needed after write()

    int width = 0, height = 0;
    double scale = 1;
    Rect cover; // the largest fully opaque rectangle that readSolid() has found, in pixels
    std::vector<Restore> restores;

private:
    void noteSolid(int x, int y, int width, int height, const std::uint32_t* pixels);
    Rect largestSolid() const;

    unsigned name = 0, framebuffer = 0;
    unsigned context = 0; // number of the graphics context in which `name` and `framebuffer` exist
    bool hasCopies = false;
    std::vector<std::uint64_t> solid; // one bit per pixel: 1 if it is opaque; each row starts a new word; empty: unknown
};

} // namespace rt
