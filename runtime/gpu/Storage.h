#pragma once

#include "runtime/gpu/Texture.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace rt {

// The pixels of a texture on the GPU, shared by all its regions. Only runtime/gpu knows it.
struct Texture::Storage : std::enable_shared_from_this<Texture::Storage> {
    struct Restore {
        Texture texture; // without its storage: that would keep itself alive
        std::function<void(const Texture&)> action;
    };

    static std::shared_ptr<Storage> make(int width, int height, double scale);
    ~Storage();

    void write(int x, int y, int width, int height, const std::uint32_t* pixels); // premultiplied, 0xAARRGGBB
    void writeAstc(std::string_view data);
    void restore();     // after a loss, see Texture::onRestore
    unsigned texture(); // to draw from; transparent when nothing was written in this context
    bool reduced();     // there are copies for showing it small: not of what is drawn into, which changes too often
    unsigned drawn();   // the framebuffer to draw into it
    bool isDrawn() const { return framebuffer; }
    bool opaque(const Rect& pixels) const;
    void readSolid(); // what was drawn into it: else nobody knows

    int width = 0, height = 0;
    double scale = 1;
    Rect cover; // of what was read: the largest part without any transparency, in pixels
    std::vector<Restore> restores;

private:
    void noteSolid(int x, int y, int width, int height, const std::uint32_t* pixels);
    Rect largestSolid() const;

    unsigned name = 0, framebuffer = 0;
    unsigned context = 0; // the graphics context they belong to
    bool hasCopies = false;
    std::vector<std::uint64_t> solid; // a bit for each pixel without any transparency, rows of whole words; empty: not known
};

} // namespace rt
