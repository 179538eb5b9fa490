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

// A named child as it stands in its parent's drawing.
struct LayoutChild {
    enum class Kind { Text, Placeholder, Nested };
    Kind kind = Kind::Nested;
    std::string name;
    std::string classPath; // "ui.clips::TabButton"; "PlaceHolder" for a lone rectangle; "TextField" for a text
    std::string baseClass; // direct base class of a nested layout
    double x = 0, y = 0, scaleX = 1, scaleY = 1;
    double rotation = 0;          // degrees
    double width = 0, height = 0; // in the parent's units, along its own axes
    bool visible = true;
    std::vector<LayoutFilter> filters;
    std::string text; // texts: the sample, its format and effects
    TextFormat format;
    std::vector<TextEffect> effects;
    LayoutPtr layout;                                            // nested layouts
    std::vector<std::pair<std::string, std::string>> attributes; // data-* attributes of the element, without "data-"
};

// One layout class, read from its SVG file with everything it links. Frames count from 0.
class Layout {
public:
    virtual ~Layout() = default;
    virtual const std::string& classPath() const = 0;
    virtual const std::string& baseClass() const = 0; // empty: none
    virtual int frameCount() const = 0;
    virtual std::string frameLabel(int frame) const = 0; // empty: the frame carries none
    virtual Rect bounds(int frame) const = 0; // of all that is painted, named children, strokes and soft edges included
    virtual const std::vector<LayoutChild>& children(int frame) const = 0; // back to front
    virtual bool hasDecoration(int frame) const = 0;
    virtual const std::vector<LayoutFilter>& filters() const = 0;
    // Draws a frame, without its named children or whole. `place`: from the layout's units to pixels.
    virtual void draw(Bitmap& into, int frame, const Matrix& place, bool withChildren) const = 0;
    // The whole frame with everything that it links, as one SVG drawing that a browser can show.
    virtual std::string svg(int frame) const = 0;
};

// Layout classes by class path; the file's path is its class path. None and a log line for one that does not exist or is broken.
LayoutPtr loadLayout(std::string_view classPath);
bool layoutExists(std::string_view classPath);
void setLayoutFolder(std::string folder);              // by default "layouts" beside the program
void forgetLayouts();                                  // the next load reads the files again
void onLayoutsForgotten(std::function<void()> action); // for whoever keeps what he has made of them

// For the asset compiler: draws every linked picture and every decoration with soft shadows once into the folder "drawn" beside
// the layouts, which makes dialogs open many times faster. Only what is new is drawn, unless all is to be drawn `anew`; what
// nobody needs any more is deleted. Gives the number of pictures drawn.
int drawLinkedPictures(bool anew = false);

} // namespace rt
