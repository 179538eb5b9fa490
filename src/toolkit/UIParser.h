#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/gpu/Texture.h"
#include "runtime/layout/Layout.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// The data of one layout, shared by all elements that use it. A layout has one or more pictures, called frames, and named
// children.
struct LayoutRecord {
    std::string classPath;                                  // such as "ui.clips::btnSettings"
    rt::TexturePtr texture;                                 // picture of the first frame
    const std::vector<rt::LayoutChild>* children = nullptr; // descriptions of the named children; owned by `layout`
    std::vector<std::string> frameNames;                    // names of the frames; by default "1", "2" ...
    rt::AtlasPtr frameAtlas;                                // contains the picture of each frame under the frame's name
    int useCount = 1;                                       // number of elements that use this record
    double pixelDensity = 1;                                // pixel density for which the pictures were drawn
    std::size_t textureBytes = 0;                           // memory that the pictures need
    rt::Point position;                                     // upper left corner of the pictures, relative to the layout's origin
    rt::LayoutPtr layout;
};
using LayoutRecordPtr = std::shared_ptr<LayoutRecord>;
using NamedChildren = std::map<std::string, rt::DisplayObjectPtr, std::less<>>;

// Builds display objects from layouts. The pictures of a layout are drawn only once and stay in memory for a while.
class UIParser {
public:
    // True if the game shows its decorations for Halloween and for New Year.
    static constexpr bool HELLOWEEN_DECORATION = false;
    static constexpr bool NY_DECORATION = false;

    // Returns the layout's record and increases its use count. If there is no such layout, returns an empty record.
    static LayoutRecordPtr loadLayoutRecord(std::string_view classPath);
    static LayoutRecordPtr loadLayoutRecord(rt::LayoutPtr layout);
    static void releaseLayout(std::string_view classPath); // decreases the use count of the layout's record; called by Container
    static const std::map<std::string, LayoutRecordPtr, std::less<>>& activeRecords();

    // Builds the named children of a layout and adds them to `holder`. If two children have the same name, the returned map
    // contains only the second child.
    static NamedChildren constructChildren(rt::Sprite& holder, const std::vector<rt::LayoutChild>& children);
    static rt::DisplayObjectPtr convertToGpuText(const rt::LayoutChild& text);

    // Scales and centres `object`, so that it covers the area of `holder`.
    static void scaleToCover(rt::DisplayObject& object, const rt::Sprite& holder);
    // Calls scaleToCover() and adds `object` to `holder`.
    static void fitIn(rt::DisplayObjectPtr object, rt::Sprite& holder);
    // Draws attention to a text with a short pulse. Does nothing while the text is already animated.
    static void scaleTextField(rt::DisplayObject& text);

    // Returns the scale at which a picture is drawn, at most 1. A picture whose width or height in pixels is a little above a
    // power of two is shrunk below this power of two, because it then needs much less memory.
    static double fitToPow2(int width, int height, std::string_view classPath);
};

} // namespace hollyfen
