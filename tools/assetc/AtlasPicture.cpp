#include "AtlasPicture.h"

#include "runtime/data/Xml.h"

#include <algorithm>
#include <fmt/format.h>

namespace assetc {

namespace {

// Each region is surrounded by copies of its edge pixels, which texture smoothing reads. Sizes are multiples of `blockSide`, so
// that small mipmaps do not mix two regions.
constexpr int margin = 2, blockSide = 4;

} // namespace

AtlasPicture::AtlasPicture(std::string name, rt::Bitmap pixels, double width, double height)
    : name_(std::move(name)), pixels_(std::move(pixels)), width_(width), height_(height) {}

// Removes the transparent borders of the picture, so that it needs less space on the texture of the atlas.
void AtlasPicture::trim() {
    // Pixels with this alpha or less count as transparent. Otherwise, the invisible edge of a blur would take space on the
    // texture.
    constexpr std::uint32_t invisible = 2;

    // Find the smallest rectangle that contains all visible pixels. `right` and `bottom` are the first column and row behind it.
    int left = pixels_.width(), top = pixels_.height(), right = 0, bottom = 0;
    for (int y = 0; y < pixels_.height(); ++y)
        for (int x = 0; x < pixels_.width(); ++x) {
            if (pixels_.pixels()[y * pixels_.width() + x] >> 24 <= invisible) continue; // the highest 8 bits are the alpha
            left = std::min(left, x);
            right = std::max(right, x + 1);
            top = std::min(top, y);
            bottom = y + 1;
        }

    empty_ = right == 0;
    if (empty_) {
        // No pixel is visible. Keep only the upper left pixel. The picture needs a place in the atlas even if it is empty,
        // because it may be a frame of an animation.
        left = top = 0;
        right = bottom = 1;
    } else {
        // Keep one transparent pixel on each side, so that smoothed edges do not end abruptly.
        left = std::max(left - 1, 0);
        right = std::min(right + 1, pixels_.width());
        top = std::max(top - 1, 0);
        bottom = std::min(bottom + 1, pixels_.height());
    }

    // Copy the rectangle into a smaller bitmap, row by row.
    rt::Bitmap kept(right - left, bottom - top);
    for (int y = 0; y < kept.height(); ++y)
        std::copy_n(pixels_.pixels() + (top + y) * pixels_.width() + left, kept.width(), kept.pixels() + y * kept.width());
    pixels_ = std::move(kept);

    // Remember how much was removed, so that the game can show the picture at its original place.
    trimmedLeft_ += left;
    trimmedTop_ += top;
}

bool AtlasPicture::hasSamePixels(const AtlasPicture& other) const {
    const auto end = pixels_.pixels() + std::ptrdiff_t(pixels_.width()) * pixels_.height();
    return pixels_.width() == other.pixels_.width() && pixels_.height() == other.pixels_.height() &&
           std::equal(pixels_.pixels(), end, other.pixels_.pixels());
}

AtlasCell AtlasPicture::cell() const {
    const auto roundUpToBlocks = [](int side) { return (side + blockSide - 1) / blockSide * blockSide; };
    return {roundUpToBlocks(pixels_.width() + 2 * margin), roundUpToBlocks(pixels_.height() + 2 * margin)};
}

void AtlasPicture::copyTo(rt::Bitmap& texture, const AtlasCell& cell) const {
    for (int y = 0; y < cell.height; ++y) {
        const std::uint32_t* from = pixels_.pixels() + std::clamp(y - margin, 0, pixels_.height() - 1) * pixels_.width();
        std::uint32_t* to = texture.pixels() + (cell.y + y) * texture.width() + cell.x;
        for (int x = 0; x < cell.width; ++x) to[x] = from[std::clamp(x - margin, 0, pixels_.width() - 1)];
    }
}

// The atlas's XML file tells the game where each picture is on the texture. Returns the line for this picture. `cell` is the
// picture's place on the texture.
std::string AtlasPicture::regionXml(const AtlasCell& cell) const {
    // Write the name, the position and the size. The picture lies inside its cell, with a margin on each side.
    std::string text = fmt::format("<region name=\"{}\" x=\"{}\" y=\"{}\" width=\"{}\" height=\"{}\"", rt::xml::escape(name_),
                                   cell.x + margin, cell.y + margin, pixels_.width(), pixels_.height());

    // If transparent borders were removed, also write the place of the original picture, relative to the remaining pixels.
    // Borders that were removed on the left and at the top make these coordinates negative.
    const bool isTrimmed = width_ != pixels_.width() || height_ != pixels_.height();
    if (isTrimmed)
        text += fmt::format(" frameX=\"{}\" frameY=\"{}\" frameWidth=\"{:g}\" frameHeight=\"{:g}\"", -trimmedLeft_, -trimmedTop_,
                            width_, height_);

    // Density 2 means that the picture has twice as many pixels as usual. The game still shows it in its normal size.
    if (pixelDensity_ != 1) text += fmt::format(" density=\"{:g}\"", pixelDensity_);
    return text + "/>\n";
}

} // namespace assetc
