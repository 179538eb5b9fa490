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

// Data that all elements of one layout class share: one texture with the drawings of all frames, and the templates of the named
// children.
struct ParseRecord {
    std::string cls;                                        // class path of the layout
    rt::TexturePtr texture;                                 // the first frame
    const std::vector<rt::LayoutChild>* children = nullptr; // owned by the layout
    std::vector<std::string> labels; // names of the frames; a frame without a label is named by its number, starting from 1
    rt::AtlasPtr atlas_;             // contains one region for each label
    int count = 1;                   // number of elements that use this record
    double density = 1;              // pixel density for which the texture was drawn
    std::size_t bytes = 0;           // size of the texture's pixels
    rt::Point position;              // upper left corner of the picture, relative to the layout's origin
    rt::LayoutPtr layout;
};
using ParseRecordPtr = std::shared_ptr<ParseRecord>;
using NamedChildren = std::map<std::string, rt::DisplayPtr, std::less<>>;

// Builds display objects from layouts. Each layout class is drawn only once, no matter how many elements show it. Recently used
// drawings stay in a cache, so that a window opens faster the next time.
class UIParser {
public:
    static constexpr bool HELLOWEEN_DECORATION = false; // seasonal decorations
    static constexpr bool NY_DECORATION = false;

    // Each call of `parse` adds one to the record's use count, and `del` subtracts one. A Container calls `del` for its own
    // record. If the class has no layout, `parse` returns an empty record and writes a log line.
    static ParseRecordPtr parse(std::string_view classPath);
    static ParseRecordPtr parse(rt::LayoutPtr layout);
    static void del(std::string_view classPath);
    static const std::map<std::string, ParseRecordPtr, std::less<>>& objects();

    // Builds the named children and adds them to the holder. If two children have the same name, the returned map contains the
    // later one.
    static NamedChildren constructChildren(rt::Sprite& holder, const std::vector<rt::LayoutChild>& children);
    static rt::DisplayPtr convertToGpuText(const rt::LayoutChild& text);

    // Scales the object to cover the holder and centres it there.
    static void fitIn(rt::DisplayPtr object, rt::Sprite& holder, bool add = true);
    // Draws attention to a text with a short pulse. Does nothing while the text is already animated.
    static void scaleTextField(rt::DisplayObject& text);

    // Returns the scale at which a picture fits into the next smaller power-of-two texture, if the picture is only a little
    // larger than this texture. Otherwise returns 1.
    static double fitToPow2(int width, int height, std::string_view classPath);
};

} // namespace hollyfen
