#include "runtime/gpu/PixelStorage.h"

#include "runtime/data/Census.h"
#include "runtime/data/Guard.h"
#include "runtime/gpu/Astc.h"
#include "runtime/gpu/Gpu.h"

#include <algorithm>
#include <cmath>

namespace rt {

namespace {

// Texture::PixelStorage::opaqueBits contains one bit for each pixel.
using BitWord = std::uint64_t;
constexpr int bitsPerWord = 64;

std::size_t wordsPerRow(int width) { return (std::size_t(width) + bitsPerWord - 1) / bitsPerWord; }

// Returns a word in which `count` bits are 1, starting with the bit `first`.
BitWord bitRange(int first, int count) { return count == bitsPerWord ? ~BitWord{0} : ((BitWord{1} << count) - 1) << first; }

// Replaces `count` bits of a word, starting with the bit `first`. The new values are the lowest bits of `newBits`. For example,
// if `first` is 2 and `count` is 3, the word 11111111 and the new bits 010 become 11101011.
void replaceBits(BitWord& word, int first, int count, BitWord newBits) {
    const BitWord range = bitRange(first, count);
    word = (word & ~range) | (newBits << first & range);
}

// Returns a word with one bit for each pixel, starting with the lowest bit: 1 if the pixel is opaque. `count` is at most 64.
BitWord opaqueBitsOf(const std::uint32_t* pixels, int count) {
    BitWord bits = 0;
    for (int i = 0; i < count; ++i) {
        const bool isOpaque = pixels[i] >> 24 == 0xff;
        bits |= BitWord{isOpaque} << i;
    }
    return bits;
}

} // namespace

std::shared_ptr<Texture::PixelStorage> Texture::PixelStorage::make(int width, int height, double scale) {
    auto storage = std::make_shared<PixelStorage>();
    storage->width = width;
    storage->height = height;
    storage->scale = scale > 0 ? scale : 1;
    Gpu::allTextureStorages().insert(storage.get());
    return storage;
}

std::size_t census::textureCount() { return Gpu::allTextureStorages().size(); }

Texture::PixelStorage::~PixelStorage() {
    Gpu::allTextureStorages().erase(this);
    if (Gpu* gpu = Gpu::current(); gpu && textureId) gpu->deleteTexture(textureId, framebuffer, contextNumber);
}

unsigned Texture::PixelStorage::glTexture() {
    Gpu* gpu = Gpu::current();
    if (!gpu) return 0;
    if (!hasTextureIn(*gpu)) createTexture(*gpu, nullptr);
    return textureId;
}

bool Texture::PixelStorage::hasTextureIn(const Gpu& gpu) const { return textureId && contextNumber == gpu.contextNumber(); }

void Texture::PixelStorage::createTexture(Gpu& gpu, const std::uint32_t* pixels) {
    textureId = gpu.makeTexture(width, height, pixels);
    contextNumber = gpu.contextNumber();
    framebuffer = 0; // an old framebuffer was lost with the old texture
    areMipmapsWritten = false;
}

// Drawing into a texture does not update its mipmap levels, so they cannot be used after that.
bool Texture::PixelStorage::hasMipmaps() { return glTexture() && areMipmapsWritten && !isRenderTarget(); }

// Called each time before something is drawn into this texture. Returns the framebuffer, the OpenGL object that is needed for
// this. Returns 0 if the game runs without graphics.
unsigned Texture::PixelStorage::prepareFramebuffer() {
    // The game remembers which pixels of a texture are opaque, and does not draw what is behind them. Forget this now, because
    // the pixels are going to change.
    opaqueBits.clear();
    opaqueArea = {};

    // Create the OpenGL texture and its framebuffer, if they do not exist yet.
    Gpu* gpu = Gpu::current();
    if (!gpu) return 0;
    const unsigned texture = glTexture();
    gpu->markTextureAsChanged(texture); // gives the texture a new version number, so that everything that shows it is drawn again
    if (!framebuffer) framebuffer = gpu->makeFramebuffer(texture);
    return framebuffer;
}

// Called when a picture was loaded, or when the game changes the pixels of a texture. Writes the pixels into a rectangle of this
// texture.
void Texture::PixelStorage::writePixels(int x, int y, int w, int h, const std::uint32_t* pixels) {
    noteOpaquePixels(x, y, w, h, pixels); // nothing needs to be drawn behind opaque pixels
    Gpu* gpu = Gpu::current();
    if (!gpu) return; // nothing can be drawn yet; when the renderer starts, restorePixels() writes the pixels again

    // Copy the pixels to the graphics card. If possible, create the texture directly with these pixels.
    const bool isWholeTexture = w == width && h == height;
    if (isWholeTexture && !hasTextureIn(*gpu)) {
        createTexture(*gpu, pixels);
    } else {
        const unsigned texture = glTexture(); // creates a transparent texture if there is none yet
        gpu->writeTexture(texture, x, y, w, h, pixels);
    }

    // Mipmap levels are smaller copies of the texture, which are used to draw it at a small size. They can only be made from the
    // pixels of the whole texture. If only a part changes, the texture has no mipmap levels from now on.
    if (isWholeTexture) gpu->makeMipmaps(textureId, width, height, pixels);
    areMipmapsWritten = isWholeTexture;
}

// Decompresses the data even if the graphics card supports the ASTC format, because mipmap levels cannot be made from compressed
// pixels.
void Texture::PixelStorage::writeAstc(std::string_view data) {
    const std::optional<astc::Header> header = astc::readHeader(data);
    if (!Gpu::current() || !header) return;
    if (const auto pixels = astc::decode(*header)) writePixels(0, 0, width, height, pixels.get());
}

void Texture::PixelStorage::restorePixels() {
    for (const RestoreCallback& restore : std::vector<RestoreCallback>(onRestoreCallbacks)) {
        const Texture texture(shared_from_this(), restore.textureBounds);
        runGuarded("restoring a texture", [&] { restore.action(texture); });
    }
}

// Called after the pixels of a rectangle were written. Stores in `opaqueBits` which of them are opaque, because nothing needs to
// be drawn behind opaque pixels. `opaqueBits` has one bit for each pixel of the texture: 1 if the pixel is opaque.
void Texture::PixelStorage::noteOpaquePixels(int x, int y, int w, int h, const std::uint32_t* pixels) {
    // Make room for all bits. 64 bits are stored in one word. Each row of pixels begins with a new word.
    opaqueBits.resize(wordsPerRow(width) * std::size_t(height));

    // Go through the rectangle row by row. In each row, handle all pixels together whose bits are in the same word.
    const int right = x + w, bottom = y + h;
    for (int row = y; row < bottom; ++row) {
        BitWord* const rowWords = &opaqueBits[std::size_t(row) * wordsPerRow(width)];
        for (int column = x; column < right;) {
            // The place of these bits in the word, and their number.
            const int firstBit = column % bitsPerWord, count = std::min(bitsPerWord - firstBit, right - column);
            replaceBits(rowWords[column / bitsPerWord], firstBit, count, opaqueBitsOf(pixels, count));

            // Go on to the next pixels.
            pixels += count;
            column += count;
        }
    }
}

void Texture::PixelStorage::findOpaquePixels() {
    noteOpaquePixels(0, 0, width, height, Gpu::current()->readPixels(framebuffer, 0, 0, width, height).pixels());
    opaqueArea = largestOpaqueArea();
}

// Returns the largest opaque rectangle of the texture. Nothing needs to be drawn behind it, which saves time. To find it quickly,
// this function looks only at whole blocks of 16 x 16 pixels.
Rect Texture::PixelStorage::largestOpaqueArea() const {
    constexpr int block = 16;
    Rect largest;

    // Go through all blocks, row by row. For each column, `heights` contains the number of opaque blocks that lie directly above
    // each other, counted from the current row upwards.
    std::vector<int> heights(std::size_t(width / block));
    for (int row = 0; row < height / block; ++row) {
        for (int right = 0; right < width / block; ++right) {
            int& columnHeight = heights[std::size_t(right)];
            const bool isBlockOpaque = isOpaque({double(right * block), double(row * block), block, block});
            columnHeight = isBlockOpaque ? columnHeight + 1 : 0;

            // Try all opaque rectangles whose lower right corner is the current block. Each further column on the left makes the
            // rectangle wider. The column with the fewest opaque blocks limits its height.
            int minHeight = columnHeight;
            for (int left = right; left >= 0 && minHeight > 0; --left) {
                minHeight = std::min(minHeight, heights[std::size_t(left)]);
                const Rect area{double(left * block), double((row + 1 - minHeight) * block), double((right + 1 - left) * block),
                                double(minHeight * block)};
                if (area.width * area.height > largest.width * largest.height) largest = area;
            }
        }
    }
    return largest;
}

// Returns true if a part of this texture is opaque, so that nothing needs to be drawn behind it. `pixels` is the part, in pixels
// of the texture.
bool Texture::PixelStorage::isOpaque(const Rect& pixels) const {
    if (opaqueBits.empty()) return false; // it is not known which pixels are opaque

    // Also check the pixels next to this part, because the graphics card mixes neighbouring pixels. So make the part larger by
    // one pixel on each side, but not larger than the texture.
    const int left = std::max(0, int(std::floor(pixels.left())) - 1), right = std::min(width, int(std::ceil(pixels.right())) + 1);
    const int top = std::max(0, int(std::floor(pixels.top())) - 1),
              bottom = std::min(height, int(std::ceil(pixels.bottom())) + 1);

    // Check one bit for each pixel: 1 if the pixel is opaque. 64 bits are stored in one word. Check all bits together that are in
    // the same word.
    for (int y = top; y < bottom; ++y) {
        const BitWord* const words = &opaqueBits[std::size_t(y) * wordsPerRow(width)];
        for (int x = left; x < right;) {
            const int firstBit = x % bitsPerWord, count = std::min(bitsPerWord - firstBit, right - x);
            const BitWord range = bitRange(firstBit, count);
            if ((words[x / bitsPerWord] & range) != range) return false; // a pixel is not opaque
            x += count;
        }
    }
    return true;
}

} // namespace rt
