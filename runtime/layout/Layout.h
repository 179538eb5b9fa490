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

struct LayoutFilter {
    enum class Kind { Blur, Glow, Shadow } kind = Kind::Glow;
    double blurX = 0, blurY = 0, distance = 0, angle = 0, strength = 1, alpha = 1;
    Color color = 0;
    bool inner = false;
};

// A named child of a layout, with its place in the layout's drawing.
struct LayoutChild {
    enum class Kind { Text, Placeholder, Nested };
    Kind kind = Kind::Nested;
    std::string name;
    std::string classPath; // "ui.clips::TabButton"; "PlaceHolder" for a rectangle without a text; "TextField" for a text
    std::string baseClass; // direct base class of a nested layout
    double x = 0, y = 0, scaleX = 1, scaleY = 1;
    double rotation = 0;          // degrees
    double width = 0, height = 0; // in the parent's units, before the rotation
    bool visible = true;
    std::vector<LayoutFilter> filters;
    std::string text; // for texts: the sample text, its format and its effects
    TextFormat format;
    std::vector<TextEffect> effects;
    LayoutPtr layout;                                            // for nested layouts; null: not nested
    std::vector<std::pair<std::string, std::string>> attributes; // data-* attributes of the element, without "data-"
};

// One layout class, read from its SVG file and all files linked there. Frames are numbered from 0.
class Layout {
public:
    virtual ~Layout() = default;
    virtual const std::string& classPath() const = 0;
    virtual const std::string& baseClass() const = 0; // empty: none
    virtual int frameCount() const = 0;
    virtual std::string frameLabel(int frame) const = 0; // empty: no label
    // The area of everything that is drawn, including named children, strokes and blurred edges.
    virtual Rect bounds(int frame) const = 0;
    virtual const std::vector<LayoutChild>& children(int frame) const = 0; // back to front
    // true if the frame draws anything besides its named children
    virtual bool hasDecoration(int frame) const = 0;
    virtual const std::vector<LayoutFilter>& filters() const = 0;
    // Draws a frame, with or without its named children. `place` converts the layout's units to pixels.
    virtual void draw(Bitmap& into, int frame, const Matrix& place, bool withChildren) const = 0;
    // Returns the frame with the content of all linked files, as one SVG document that a browser can show.
    virtual std::string svg(int frame) const = 0;
};

// Returns the layout with this class path. "ui.clips::TabButton" is the file ui.clips/TabButton.svg in the layout folder. Null
// and a log message if the file is missing or damaged.
LayoutPtr loadLayout(std::string_view classPath);
bool layoutExists(std::string_view classPath);
void setLayoutFolder(std::string folder);              // by default "layouts" beside the program
void forgetLayouts();                                  // the next load reads the files again
void onLayoutsForgotten(std::function<void()> action); // called by forgetLayouts(), to clear caches made from layouts

// For the asset compiler: renders all linked pictures and decorations that have soft shadows, and saves them in the folder
// "drawn" beside the layout folder. This makes dialogs open many times faster. Pictures that already exist are only rendered
// again if `anew` is true. Unused pictures are deleted. Returns the number of rendered pictures.
int drawLinkedPictures(bool anew = false);

} // namespace rt
