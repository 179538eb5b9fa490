#pragma once

#include "runtime/layout/Svg.h"

namespace rt::svg {

std::string nameOf(pugi::xml_node node); // what code calls it; empty for decoration
bool isFrame(pugi::xml_node node);
// What stands on a frame (from 0) of a layout, which is a whole drawing or an element within one, in drawing order.
std::vector<pugi::xml_node> onFrame(pugi::xml_node layout, int frame);
// The box and the letters of a text that code talks to; both empty for anything else.
struct TextParts {
    pugi::xml_node box, text;
    explicit operator bool() const { return bool(text); }
};
TextParts textParts(pugi::xml_node node);

// What a drawing covers, strokes and softened edges included. `place` leads from the layout's own units to those of the result;
// the layout's own transform is left out.
Rect frameBounds(const File& file, pugi::xml_node layout, int frame, const Matrix& place = {});

} // namespace rt::svg
