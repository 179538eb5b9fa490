#pragma once

#include "runtime/layout/Svg.h"

namespace rt::svg {

std::string nameOf(pugi::xml_node node); // the name by which the game's code finds the element; empty: no name
bool isFrame(pugi::xml_node node);
// Returns the elements that a frame shows, in drawing order. `layout` is the root element of a drawing or of a nested layout.
std::vector<pugi::xml_node> elementsOnFrame(pugi::xml_node layout, int frame);
// A text in a layout is either a single <text> element, or a group of a <text> and a <rect> that defines the text's box.
struct TextElements {
    pugi::xml_node boxElement, textElement; // `boxElement` is null if there is no <rect>
    explicit operator bool() const { return bool(textElement); }
};
TextElements findTextElements(pugi::xml_node node); // both parts are null if `node` is not a text

// Returns the area that a frame covers, including strokes and blurred edges. `place` is used instead of the layout's transform
// attribute.
Rect frameBounds(const File& file, pugi::xml_node layout, int frame, const Matrix& place = {});

} // namespace rt::svg
