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

// A region of pixels on the GPU. The pixels live until the last region of them is gone, whoever unloads the atlas.
// Logical size = pixels / scale. A trimmed region keeps the size of its untrimmed frame: pictures use that.
class Texture {
public:
    struct Storage; // what lies on the GPU; runtime/gpu only

    static TexturePtr fromBitmap(const Bitmap& bitmap, double scale = 1);
    static TexturePtr fromColor(double width, double height, Color color, double alpha = 1);
    // A compressed texture as the asset compiler writes it (".astc", premultiplied). None and a log line when the data is
    // damaged.
    static TexturePtr fromAstc(std::string_view data, double scale = 1);
    // `area` and `frame` in logical units; the frame's x and y are minus the offset of the area within it. A region drawn with
    // more or fewer pixels than its surroundings has another density, by which both shrink.
    static TexturePtr region(TexturePtr of, const Rect& area, const Rect& frame = {}, double density = 1);
    // Transparent pixels to draw into, with paintInto (gpu/Painter.h).
    static TexturePtr target(double width, double height, double scale = 1);

    double width() const { return frame_.width; }
    double height() const { return frame_.height; }
    double scale() const;
    const Rect& area() const { return area_; } // within the storage, logical units
    const Rect& frame() const { return frame_; }
    const Rect& pixels() const { return pixels_; } // the same area in pixels of the storage

    // After a lost graphics context: give this texture its pixels again. Without a restore action it comes back empty. What was
    // drawn into is asked for once a second where the driver may have forgotten it. The action gets the texture as its argument;
    // one that held it would keep it alive for ever.
    void onRestore(std::function<void(const Texture&)> action) const;
    void upload(const Bitmap& bitmap) const;
    void uploadAstc(std::string_view data) const;
    std::shared_ptr<Storage> storage() const { return storage_; }

private:
    Texture(std::shared_ptr<Storage> storage, double width, double height);

    std::shared_ptr<Storage> storage_;
    Rect area_, frame_, pixels_;
};

// A texture with named regions. The descriptor is the XML that the asset compiler writes beside it, in pixels:
//   <atlas><region name="box/lid" x="2" y="2" width="60" height="38" frameX="-1" frameY="-4" frameWidth="64"
//   frameHeight="48"/>...
// frameX and frameY are minus the width of what was trimmed at the left and top; a region without them is whole. `density="2"`:
// it has twice the pixels for its size that the others have.
class Atlas {
public:
    Atlas(std::string name, TexturePtr texture, std::string_view descriptorXml = {});
    Atlas(std::string name, TexturePtr texture, std::vector<std::pair<std::string, Rect>> regions);

    const std::string& name() const { return name_; }
    TexturePtr find(std::string_view region) const; // none plus a log line when it is missing
    bool has(std::string_view region) const;
    std::vector<TexturePtr> all(std::string_view prefix) const; // in name order; an empty list plus a log line when there is none
    std::vector<std::string> names(std::string_view prefix = {}) const;
    TexturePtr texture() const { return texture_; }
    void add(std::string region, const Rect& area, const Rect& frame = {}, double density = 1);

private:
    std::string name_;
    TexturePtr texture_;
    std::map<std::string, TexturePtr, std::less<>> regions_;
};
using AtlasPtr = std::shared_ptr<Atlas>;

} // namespace rt
