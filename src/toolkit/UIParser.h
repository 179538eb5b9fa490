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

// What all elements of one layout class share: one texture with the drawing of every frame, and the templates of the named
// children.
struct ParseRecord {
    std::string cls;                                        // the class path
    rt::TexturePtr texture;                                 // of the first frame
    const std::vector<rt::LayoutChild>* children = nullptr; // belongs to the layout
    std::vector<std::string> labels; // names of the frames; a frame without a label is called by its number, from 1
    rt::AtlasPtr atlas_;             // a region for each label
    int count = 1;                   // elements that use it
    double density = 1;              // of the screen for which it was drawn
    std::size_t bytes = 0;           // of the drawing
    rt::Point position;              // where the picture begins, from the layout's origin
    rt::LayoutPtr layout;
};
using ParseRecordPtr = std::shared_ptr<ParseRecord>;
using NamedChildren = std::map<std::string, rt::DisplayPtr, std::less<>>;

// Turns layouts into what the display tree can show. Every class is drawn once, however many elements show it, and the drawings
// that were used last are kept for a while: a window that is opened again comes at once.
class UIParser {
public:
    static constexpr bool HELLOWEEN_DECORATION = false; // seasons
    static constexpr bool NY_DECORATION = false;

    // Each call counts one use, which `del` gives back; Container does both. A class without a layout gives an empty record and a
    // log line.
    static ParseRecordPtr parse(std::string_view classPath);
    static ParseRecordPtr parse(rt::LayoutPtr layout);
    static void del(std::string_view classPath);
    static const std::map<std::string, ParseRecordPtr, std::less<>>& objects();

    // Builds the named children into the holder. Of two with one name the later is found by it.
    static NamedChildren constructChildren(rt::Sprite& holder, const std::vector<rt::LayoutChild>& children);
    static rt::DisplayPtr convertToGpuText(const rt::LayoutChild& text);

    // Scales the object to cover the holder and centres it there.
    static void fitIn(rt::DisplayPtr object, rt::Sprite& holder, bool add = true);
    // A short pulse that draws the eye to a text. Nothing while one runs.
    static void scaleTextField(rt::DisplayObject& text);

    // By how much a picture shrinks so that it takes the next smaller texture, when it is only a little too large for it.
    static double fitToPow2(int width, int height, std::string_view classPath);
};

} // namespace hollyfen
