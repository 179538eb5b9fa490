#pragma once

#include "runtime/display/Geometry.h"
#include "runtime/gpu/Texture.h"

#include <functional>

namespace rt {

class DisplayObject;

// The interface through which display objects draw. Consecutive quads share a draw call if they have the same blend mode, clip
// rectangle and filter.
class Painter {
public:
    struct FrameStatistics {
        int drawCalls = 0, quads = 0, filters = 0;
    };

    virtual ~Painter() = default;
    // Paints an object with its own matrix, alpha, blend mode, filter and clip rectangle. Does nothing if the object is hidden or
    // its alpha is 0.
    virtual void paint(const DisplayObject& object) = 0;
    // If `smooth` is false, the texture's pixels keep sharp edges when the texture is enlarged.
    virtual void drawQuad(const Texture& texture, const Rect& area, Color color = 0xffffff, double alpha = 1,
                          bool smooth = true) = 0;
    virtual void drawQuad(const Texture& texture, const Matrix& place, Color color, double alpha) = 0;
    virtual void drawRect(const Rect& area, Color color, double alpha = 1) = 0;
    // Draws the output of `paint` into a texture, if possible into `oldTexture`. Sets `area` to the rectangle that the texture
    // covers. Returns null if `paint` draws nothing.
    virtual TexturePtr paintToTexture(const std::function<void()>& paint, double scale, Rect& area,
                                      const TexturePtr& oldTexture) = 0;
    // Returns the size of one unit of the current object's coordinates, in pixels of the render target. Texts and sprites with
    // cacheAsTexture() are rendered at this resolution.
    virtual double pixelsPerUnit() const = 0;
    virtual bool isAreaVisible(const Rect& area) const = 0; // true if any part of the area is inside the clip rectangle
    virtual const FrameStatistics& frameStatistics() const = 0;
};

// These functions draw an object into a texture or a bitmap. `place` is used instead of the object's own position, scale and
// rotation. paintInto() erases what the texture contained before, and paintOver() keeps it.
void paintInto(const Texture& target, const DisplayObject& object, const Matrix& place = {});
void paintOver(const Texture& target, const DisplayObject& object, const Matrix& place);
Bitmap paintBitmap(const DisplayObject& object, const Matrix& place, int width, int height);
// `area` is the part of the object to draw, in the object's own units. `scale` is the number of pixels per unit.
Bitmap paintBitmap(const DisplayObject& object, const Rect& area, double scale = 1);

} // namespace rt
