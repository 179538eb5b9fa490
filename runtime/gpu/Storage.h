#pragma once

#include "gpu/Texture.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace rt {

// The pixels of a texture on the GPU, shared by all its regions. Only runtime/gpu knows it.
struct Texture::Storage : std::enable_shared_from_this<Texture::Storage> {
    struct Restore {
        Texture texture; // without its storage: the list below would keep it alive
        std::function<void(const Texture&)> action;
    };

    static std::shared_ptr<Storage> make(int width, int height, double scale);
    ~Storage();

    void write(int x, int y, int width, int height, const std::uint32_t* pixels); // premultiplied, 0xAARRGGBB
    void writeAstc(std::string_view data);
    void restore(); // in a new context: empty, then filled by the actions
    bool opaque(const Rect& pixels) const;
    std::size_t bytes() const { return std::size_t(width) * std::size_t(height) * 4; }

    int width = 0, height = 0;
    double scale = 1;
    unsigned name = 0;    // the texture object, 0: none in this context
    unsigned context = 0; // the graphics context it belongs to
    unsigned framebuffer = 0;
    std::vector<bool> solid; // a bit for each pixel without any transparency; empty: not known
    std::vector<Restore> restores;
};

} // namespace rt
