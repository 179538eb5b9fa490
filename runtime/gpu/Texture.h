#pragma once

#include "runtime/display/Geometry.h"
#include "runtime/gpu/Bitmap.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

class Texture;
using TexturePtr = std::shared_ptr<const Texture>;

// A picture on the GPU, or a rectangular region of such a picture. Sizes are in logical units: the number of pixels divided by
// scale().
class Texture {
public:
    struct PixelStorage; // the pixels on the GPU; used only in runtime/gpu

    static TexturePtr fromBitmap(const Bitmap& bitmap, double scale = 1);
    static TexturePtr fromColor(double width, double height, Color color, double alpha = 1);
    // Loads a compressed texture that the asset compiler has written (".astc", premultiplied alpha). Returns null and logs an
    // error if the data is damaged.
    static TexturePtr fromAstc(std::string_view data, double scale = 1);
    // Returns a rectangle of a texture as a separate region.
    // - area: the rectangle, in logical units
    // - density: with 2, the region is shown in half the size, so it looks sharper
    static TexturePtr region(TexturePtr parent, const Rect& area, double density = 1);
    // Returns a region whose transparent margins were cut off to save space.
    // - untrimmedFrame: the region with its margins. For example, with a margin of 5 units on each side, this rectangle begins at
    //   (-5, -5).
    static TexturePtr trimmedRegion(TexturePtr parent, const Rect& area, const Rect& untrimmedFrame, double density);
    // Returns a transparent texture. Draw into it with paintInto (gpu/Painter.h).
    static TexturePtr renderTarget(double width, double height, double scale = 1);

    double width() const { return bounds_.untrimmedFrame.width; } // includes trimmed margins
    double height() const { return bounds_.untrimmedFrame.height; }
    double scale() const;
    // The texture without and with its trimmed margins, in logical units. trimmedFrame() begins at (0, 0).
    const Rect& trimmedFrame() const { return bounds_.trimmedFrame; }
    const Rect& untrimmedFrame() const { return bounds_.untrimmedFrame; }
    const Rect& pixelArea() const { return bounds_.pixelArea; } // the part of the GPU picture that this texture shows, in pixels

    // Sets the action that writes this texture's pixels again after they were lost. If the action captured a TexturePtr to this
    // texture, the texture would never be freed.
    void onRestore(std::function<void(const Texture&)> action) const;
    void upload(const Bitmap& bitmap) const;
    void uploadAstc(std::string_view data) const;
    std::shared_ptr<PixelStorage> pixelStorage() const { return pixelStorage_; }

private:
    struct Bounds {
        Rect trimmedFrame, untrimmedFrame, pixelArea;
    };
    Texture(std::shared_ptr<PixelStorage> storage, const Bounds& bounds);
    Texture(std::shared_ptr<PixelStorage> storage, double width, double height); // shows the whole storage
    static TexturePtr makeRegion(const Texture& parent, const Rect& storedArea, const Rect& wholePicture, double density);

    std::shared_ptr<PixelStorage> pixelStorage_;
    Bounds bounds_;
};

// A texture with named regions. The asset compiler writes the regions into an XML file. All numbers are in pixels:
//   <atlas>
//     <region name="box/lid" x="2" y="2" width="60" height="38" frameX="-1" frameY="-4" frameWidth="64" frameHeight="48"/>
//   </atlas>
// The frame attributes and the optional attribute `density` have the same meaning as in Texture::trimmedRegion().
class Atlas {
public:
    Atlas(std::string name, TexturePtr texture, std::string_view descriptorXml = {});
    Atlas(std::string name, TexturePtr texture, std::vector<std::pair<std::string, Rect>> regions);

    const std::string& name() const { return name_; }
    TexturePtr find(std::string_view region) const; // returns null and logs a warning if there is no such region
    bool has(std::string_view region) const;
    // Returns all regions whose names begin with `prefix`, sorted by name. Logs a warning if there are none.
    std::vector<TexturePtr> findAll(std::string_view prefix) const;
    std::vector<std::string> regionNames(std::string_view prefix = {}) const;
    TexturePtr texture() const { return texture_; }
    void add(std::string region, const Rect& area, const Rect& frame = {}, double density = 1);

private:
    std::string name_;
    TexturePtr texture_;
    std::map<std::string, TexturePtr, std::less<>> regions_;
};
using AtlasPtr = std::shared_ptr<Atlas>;

} // namespace rt
