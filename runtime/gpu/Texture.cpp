#include "runtime/gpu/Texture.h"

#include "runtime/data/Log.h"
#include "runtime/gpu/Astc.h"
#include "runtime/gpu/PixelStorage.h"
#include "runtime/gpu/Pixels.h"

#include <cmath>

namespace rt {

namespace {

// Converts a part of a texture to pixels of the whole picture on the GPU. The part is relative to the texture's upper left
// corner.
Rect toPixels(const Rect& part, const Texture& texture) {
    const Rect &units = texture.trimmedFrame(), &pixels = texture.pixelArea();
    const double pixelsPerUnitX = pixels.width / units.width, pixelsPerUnitY = pixels.height / units.height;
    return {pixels.x + part.x * pixelsPerUnitX, pixels.y + part.y * pixelsPerUnitY, part.width * pixelsPerUnitX,
            part.height * pixelsPerUnitY};
}

} // namespace

Texture::Texture(std::shared_ptr<PixelStorage> storage, const Bounds& bounds)
    : pixelStorage_(std::move(storage)), bounds_(bounds) {}

// Makes a texture that shows the whole storage. No margins were trimmed, so all three rectangles stand for the same area: two in
// logical units, and the last in pixels.
Texture::Texture(std::shared_ptr<PixelStorage> storage, double width, double height)
    : pixelStorage_(std::move(storage)), bounds_{
                                             .trimmedFrame = {0, 0, width, height},
                                             .untrimmedFrame = {0, 0, width, height},
                                             .pixelArea = {0, 0, double(pixelStorage_->width), double(pixelStorage_->height)}} {}

// Makes a texture from a picture in memory. `scale` is the number of pixels per unit. For example, with a scale of 2, a picture
// that is 100 pixels wide becomes a texture that is 50 units wide.
TexturePtr Texture::fromBitmap(const Bitmap& bitmap, double scale) {
    const auto storage = PixelStorage::make(bitmap.width(), bitmap.height(), scale); // for the pixels on the graphics card
    const TexturePtr texture(new Texture(storage, bitmap.width() / scale, bitmap.height() / scale));
    texture->upload(bitmap);
    return texture;
}

// Returns a texture that has only one colour. `width` and `height` are in units.
TexturePtr Texture::fromColor(double width, double height, Color color, double alpha) {
    // A single pixel is enough. It is stretched to the size of the texture.
    const TexturePtr texture(new Texture(PixelStorage::make(1, 1, 1), width, height));

    // Fill the pixel now. Fill it again whenever the graphics card has lost its textures.
    const auto fill = [color, alpha](const Texture& restored) {
        Bitmap pixel(1, 1);
        pixel.fill(color, alpha);
        restored.upload(pixel);
    };
    fill(*texture);
    texture->onRestore(fill);
    return texture;
}

// Makes a texture from the content of a compressed picture file. Returns null if the data is damaged. `scale` is the number of
// pixels per unit.
TexturePtr Texture::fromAstc(std::string_view data, double scale) {
    // The beginning of the data contains the size of the picture.
    const std::optional<astc::Header> header = astc::readHeader(data);
    if (!header) {
        log::error("Texture: these {} bytes are not a compressed texture", data.size());
        return {};
    }

    // Decompress the pixels and copy them to the graphics card.
    const auto storage = PixelStorage::make(header->width, header->height, scale);
    storage->writeAstc(data);
    return TexturePtr(new Texture(storage, header->width / scale, header->height / scale));
}

// Returns a part of the texture `parent` as a texture of its own. With the density 2, it is shown in half the size, so it looks
// sharper.
TexturePtr Texture::region(TexturePtr parent, const Rect& area, double density) {
    if (!parent) return {};

    // `area` can include transparent margins of `parent`, which are not stored. The new texture then has such margins, too.
    const Rect storedArea = area.intersected(parent->trimmedFrame());
    const Rect areaFromStoredCorner{area.x - storedArea.x, area.y - storedArea.y, area.width, area.height};
    return makeRegion(*parent, storedArea, areaFromStoredCorner, density);
}

// Returns a picture from an atlas, a texture that contains many pictures. The transparent margins of the picture were cut off to
// save space. `untrimmedFrame` is the place of the picture with these margins.
TexturePtr Texture::trimmedRegion(TexturePtr parent, const Rect& area, const Rect& untrimmedFrame, double density) {
    if (!parent) return {};
    const Rect storedArea = area.intersected(parent->trimmedFrame()); // there are no pixels outside `parent`
    return makeRegion(*parent, storedArea, untrimmedFrame, density);
}

// Makes a texture that shows a part of the texture `parent`.
// - storedArea: this part
// - wholePicture: the new texture with its transparent margins, measured from the upper left corner of `storedArea`. For example,
//   with a margin of 5 units on each side, it begins at (-5, -5).
// - density: with 2, the new texture is shown in half the size, so it looks sharper
TexturePtr Texture::makeRegion(const Texture& parent, const Rect& storedArea, const Rect& wholePicture, double density) {
    const auto resized = [density](const Rect& r) {
        return Rect{r.x / density, r.y / density, r.width / density, r.height / density};
    };
    const Bounds bounds{.trimmedFrame = resized({0, 0, storedArea.width, storedArea.height}),
                        .untrimmedFrame = resized(wholePicture),
                        .pixelArea = toPixels(storedArea, parent)};
    return TexturePtr(new Texture(parent.pixelStorage_, bounds));
}

TexturePtr Texture::renderTarget(double width, double height, double scale) {
    return TexturePtr(new Texture(PixelStorage::make(pixelsFor(width, scale), pixelsFor(height, scale), scale), width, height));
}

double Texture::scale() const { return pixelStorage_->scale; }

void Texture::onRestore(std::function<void(const Texture&)> action) const {
    // Each region of the texture has its own callback. Replace the old callback of this region.
    auto& actions = pixelStorage_->onRestoreCallbacks;
    std::erase_if(actions,
                  [this](const PixelStorage::RestoreCallback& other) { return other.textureBounds.pixelArea == pixelArea(); });
    if (action) actions.push_back({bounds_, std::move(action)});
}

// Writes a picture into this texture. Called when the texture is created, when its picture changes, and when the graphics card
// has lost its textures. If the picture has another size, it is stretched.
void Texture::upload(const Bitmap& bitmap) const {
    // This texture can be a part of a larger picture on the graphics card. Find the place of this part.
    const Rect& pixels = pixelArea();
    const int x = int(std::lround(pixels.x)), y = int(std::lround(pixels.y));
    const int width = int(std::lround(pixels.width)), height = int(std::lround(pixels.height));

    // If the size is right, write the pixels as they are.
    if (bitmap.width() == width && bitmap.height() == height) {
        pixelStorage_->writePixels(x, y, width, height, bitmap.pixels());
        return;
    }

    // Otherwise, stretch the picture first.
    Bitmap stretched(width, height);
    stretched.draw(bitmap, {double(width) / bitmap.width(), 0, 0, double(height) / bitmap.height(), 0, 0});
    pixelStorage_->writePixels(x, y, width, height, stretched.pixels());
}

void Texture::uploadAstc(std::string_view data) const {
    const std::optional<astc::Header> header = astc::readHeader(data);
    if (header && header->width == pixelStorage_->width && header->height == pixelStorage_->height)
        pixelStorage_->writeAstc(data);
    else
        log::error("Texture: the compressed data does not fit a texture of {} x {}", pixelStorage_->width, pixelStorage_->height);
}

} // namespace rt
