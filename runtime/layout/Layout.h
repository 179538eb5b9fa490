#pragma once

#include "runtime/display/Text.h"
#include "runtime/gpu/Bitmap.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

class Layout;
using LayoutPtr = std::shared_ptr<const Layout>;

struct GraphicFilter {
    enum class Kind { Blur, Glow, Shadow } kind = Kind::Glow;
    double blurX = 0, blurY = 0, distance = 0, angle = 0, strength = 1, alpha = 1;
    Color color = 0;
    bool onlyInsideShape = false;
};

// A child of a layout, made from a named element in the layout's SVG file.
struct LayoutChild {
    enum class Kind { Text, Placeholder, NestedLayout };
    Kind kind = Kind::NestedLayout;
    std::string name;
    // For example "ui.clips::TabButton". Placeholders usually have the class path "PlaceHolder", and texts have "TextField".
    std::string classPath;
    std::string baseClass; // class path of the direct base class; empty: no base class
    double x = 0, y = 0, scaleX = 1, scaleY = 1;
    double rotation = 0;          // degrees
    double width = 0, height = 0; // in the parent's units, before the rotation
    bool visible = true;
    std::vector<GraphicFilter> filters;
    // `text`, `format` and `effects` are only used if `kind` is Text. `text` is the example text in the drawing.
    std::string text;
    TextFormat format;
    std::vector<TextEffect> effects;
    LayoutPtr layout; // the nested layout; null if `kind` is not NestedLayout
    // Names and values of the element's data-* attributes. The names do not include "data-".
    std::vector<std::pair<std::string, std::string>> attributes;
};

// A layout that was read from an SVG file and its linked files. The game shows one of its frames (alternative drawings) at a
// time.
class Layout {
public:
    virtual ~Layout() = default;
    virtual const std::string& classPath() const = 0;
    virtual const std::string& baseClass() const = 0; // empty: no base class
    virtual int frameCount() const = 0;
    virtual std::string frameLabel(int frame) const = 0; // empty: no label
    // Returns the area that the whole frame covers, including named children, strokes and blurred edges.
    virtual Rect bounds(int frame) const = 0;
    virtual const std::vector<LayoutChild>& children(int frame) const = 0; // back to front
    // Returns true if the frame draws anything besides its named children.
    virtual bool hasDecoration(int frame) const = 0;
    virtual const std::vector<GraphicFilter>& filters() const = 0;
    // Draws a frame with its named children. `place` converts the layout's units to pixels.
    virtual void draw(Bitmap& into, int frame, const Matrix& place = {}) const = 0;
    virtual void drawDecoration(Bitmap& into, int frame, const Matrix& place = {}) const = 0; // without the named children
    // Returns the frame with the content of all linked files, as one SVG document that a browser can show.
    virtual std::string svg(int frame) const = 0;
};

// Returns the layout with this class path, for example "ui.clips::TabButton" for the file ui.clips/TabButton.svg. Returns null if
// the file is missing or damaged.
LayoutPtr loadLayout(std::string_view classPath);
bool layoutExists(std::string_view classPath);
void setLayoutFolder(std::string folder); // the default is the folder "layouts" beside the program
void clearLayoutCache();                  // clears the cache, so that loadLayout() reads the files again
// Registers an action that clearLayoutCache() will call, for example to clear a cache of data that was made from layouts.
void onLayoutCacheCleared(std::function<void()> action);

// For the asset compiler: renders the parts of layouts that have soft shadows, because this would take too long in the game.
// Keeps existing pictures, unless `renderAllAgain` is true. Returns the number of rendered pictures.
int prerenderSlowParts(bool renderAllAgain = false);

} // namespace rt
