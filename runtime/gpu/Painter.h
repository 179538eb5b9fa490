#pragma once

#include "runtime/display/Geometry.h"
#include "runtime/gpu/Texture.h"

#include <functional>

namespace rt {

class DisplayObject;

// What display objects draw with. Quads collect in a batch of up to 16 textures that is sent when something else must change.
class Painter {
public:
    struct Counts {
        int drawCalls = 0, quads = 0, filters = 0;
    };

    virtual ~Painter() = default;
    // Paints a child with its place, alpha, blend mode, filter and clip; nothing at alpha 0 or hidden is drawn.
    virtual void paint(const DisplayObject& object) = 0;
    virtual void quad(const Texture& texture, const Rect& area, Color color = 0xffffff, double alpha = 1, bool smooth = true) = 0;
    virtual void quad(const Texture& texture, const Matrix& place, Color color, double alpha) = 0;
    virtual void solid(const Rect& area, Color color, double alpha = 1) = 0;
    // Keeps what `paint` draws as a picture, with so many pixels per unit; `area` is told where it lies. None when nothing was
    // drawn. The last such picture is drawn into again if it has the same size.
    virtual TexturePtr capture(const std::function<void()>& paint, double scale, Rect& area, const TexturePtr& last) = 0;
    // One pixel of the target in the units of what is being painted: texts and frozen pictures are made to fit it.
    virtual double pixelsPerUnit() const = 0;
    virtual bool shows(const Rect& area) const = 0; // some of it lies on the target and within the clip
    virtual const Counts& counts() const = 0;
};

// Draws an object with its alpha, filter and clip into a texture or a bitmap. `place` stands for its own place, scale and
// rotation, and leads to the target's logical units; give `object.matrix()` to keep them.
void paintInto(const Texture& target, const DisplayObject& object, const Matrix& place = {}, bool clear = true);
Bitmap paintBitmap(const DisplayObject& object, const Matrix& place, int width, int height);
Bitmap paintBitmap(const DisplayObject& object, const Rect& area, double scale = 1); // `area` in the object's own units

} // namespace rt
