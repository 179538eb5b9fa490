#include "runtime/gpu/Storage.h"

#include "runtime/data/Census.h"
#include "runtime/data/Guard.h"
#include "runtime/gpu/Astc.h"
#include "runtime/gpu/Gpu.h"

#include <algorithm>
#include <cmath>

namespace rt {

std::shared_ptr<Texture::Storage> Texture::Storage::make(int width, int height, double scale) {
    auto storage = std::make_shared<Storage>();
    storage->width = width;
    storage->height = height;
    storage->scale = scale > 0 ? scale : 1;
    Gpu::allTextureStorages().insert(storage.get());
    return storage;
}

std::size_t census::textureCount() { return Gpu::allTextureStorages().size(); }

Texture::Storage::~Storage() {
    Gpu::allTextureStorages().erase(this);
    if (Gpu* gpu = Gpu::current(); gpu && textureId) gpu->deleteTexture(textureId, framebuffer, contextNumber);
}

unsigned Texture::Storage::glTexture() {
    Gpu* gpu = Gpu::current();
    if (!gpu) return 0;
    if (textureId && contextNumber == gpu->contextNumber()) return textureId;
    textureId = gpu->makeTexture(width, height, nullptr);
    contextNumber = gpu->contextNumber();
    framebuffer = 0;
    mipmapsWritten = false;
    return textureId;
}

bool Texture::Storage::hasMipmaps() { return glTexture() && mipmapsWritten && !framebuffer; }

unsigned Texture::Storage::prepareFramebuffer() {
    Gpu* gpu = Gpu::current();
    const unsigned target = glTexture();
    opaqueBits.clear();
    opaqueArea = {};
    if (!gpu) return 0;
    gpu->noteTextureChange(target);
    if (!framebuffer) framebuffer = gpu->makeFramebuffer(target);
    return framebuffer;
}

void Texture::Storage::writePixels(int x, int y, int w, int h, const std::uint32_t* pixels) {
    noteOpaquePixels(x, y, w, h, pixels);
    Gpu* gpu = Gpu::current();
    if (!gpu) return;
    const bool whole = w == width && h == height;
    if (whole && (!textureId || contextNumber != gpu->contextNumber())) {
        textureId = gpu->makeTexture(width, height, pixels);
        contextNumber = gpu->contextNumber();
        framebuffer = 0;
    } else {
        gpu->writeTexture(glTexture(), x, y, w, h, pixels);
    }
    if (whole) gpu->makeMipmaps(textureId, width, height, pixels);
    mipmapsWritten = whole;
}

// Decompresses the data even if the graphics card supports the ASTC format, because mipmap levels cannot be made from compressed
// pixels.
void Texture::Storage::writeAstc(std::string_view data) {
    const std::optional<astc::Header> header = astc::readHeader(data);
    if (!Gpu::current() || !header) return;
    if (const auto pixels = astc::decode(*header)) writePixels(0, 0, width, height, pixels.get());
}

void Texture::Storage::restore() {
    for (const RestoreAction& restore : std::vector<RestoreAction>(restoreActions)) {
        Texture texture(restore.texture);
        texture.storage_ = shared_from_this();
        runGuarded("restoring a texture", [&] { restore.action(texture); });
    }
}

void Texture::Storage::noteOpaquePixels(int x, int y, int w, int h, const std::uint32_t* pixels) {
    const std::size_t stride = (std::size_t(width) + 63) / 64;
    opaqueBits.resize(stride * std::size_t(height));
    for (int row = 0; row < h; ++row) {
        std::uint64_t* const words = &opaqueBits[std::size_t(y + row) * stride];
        const std::uint32_t* const line = pixels + std::size_t(row) * std::size_t(w);
        for (int i = 0; i < w;) {
            const int bit = (x + i) % 64, count = std::min(64 - bit, w - i);
            std::uint64_t found = 0;
            for (int k = 0; k < count; ++k) found |= std::uint64_t(line[i + k] >> 24 == 0xff) << k;
            const std::uint64_t range = count == 64 ? ~std::uint64_t{0} : ((std::uint64_t{1} << count) - 1) << bit;
            std::uint64_t& word = words[(x + i) / 64];
            word = (word & ~range) | found << bit;
            i += count;
        }
    }
}

void Texture::Storage::findOpaquePixels() {
    noteOpaquePixels(0, 0, width, height, Gpu::current()->readPixels(framebuffer, 0, 0, width, height).pixels());
    opaqueArea = largestOpaqueArea();
}

// Returns the largest opaque rectangle that consists of whole blocks of 16 x 16 pixels.
Rect Texture::Storage::largestOpaqueArea() const {
    constexpr int block = 16;
    Rect largest;
    // For each column of blocks: the number of consecutive opaque blocks, counted from the current row upwards.
    std::vector<int> heights(std::size_t(width / block));
    for (int row = 0; row < height / block; ++row) {
        for (int right = 0; right < width / block; ++right) {
            int& own = heights[std::size_t(right)];
            own = isOpaque({double(right * block), double(row * block), block, block}) ? own + 1 : 0;
            int lowest = own;
            for (int left = right; left >= 0 && lowest > 0; --left) {
                lowest = std::min(lowest, heights[std::size_t(left)]);
                const Rect found{double(left * block), double((row + 1 - lowest) * block), double((right + 1 - left) * block),
                                 double(lowest * block)};
                if (found.width * found.height > largest.width * largest.height) largest = found;
            }
        }
    }
    return largest;
}

// Returns true if all pixels in the area and all pixels next to the area are opaque. The neighbouring pixels matter, because
// smooth sampling also reads them.
bool Texture::Storage::isOpaque(const Rect& pixels) const {
    if (opaqueBits.empty()) return false;
    const int x0 = std::max(0, int(std::floor(pixels.left())) - 1), x1 = std::min(width, int(std::ceil(pixels.right())) + 1);
    const int y0 = std::max(0, int(std::floor(pixels.top())) - 1), y1 = std::min(height, int(std::ceil(pixels.bottom())) + 1);
    const std::size_t stride = (std::size_t(width) + 63) / 64;
    for (int y = y0; y < y1; ++y) {
        for (int x = x0; x < x1;) {
            const int bit = x % 64, count = std::min(64 - bit, x1 - x);
            const std::uint64_t range = count == 64 ? ~std::uint64_t{0} : ((std::uint64_t{1} << count) - 1) << bit;
            if ((opaqueBits[std::size_t(y) * stride + std::size_t(x / 64)] & range) != range) return false;
            x += count;
        }
    }
    return true;
}

} // namespace rt
