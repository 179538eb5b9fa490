#pragma once

#include "runtime/display/Geometry.h"

#include <memory>
#include <optional>
#include <pugixml.hpp>
#include <string>
#include <string_view>
#include <unordered_map>

// What the layout reader needs to know about SVG.
namespace rt::svg {

// A drawing that uses others, which use others, or itself, could grow without end: so often is enough for any honest one.
constexpr int mostUses = 10'000;

// A drawing as a tree of elements, kept for as long as the layouts that came from it.
class File {
public:
    // None, with a log line that names the file and the line, when it is missing or broken.
    static std::shared_ptr<const File> open(const std::string& path);
    static void forgetAll();

    const std::string& path() const { return path_; }
    std::string_view source() const { return source_; }
    const std::string& mark() const { return mark_; } // follows the content: makes ids unique where drawings are put together
    pugi::xml_node root() const { return document_.document_element(); }
    pugi::xml_node withId(std::string_view id) const;
    pugi::xml_node referred(std::string_view reference) const; // "#id" or "url(#id)"
    std::string where(pugi::xml_node node) const;              // "file:line"
    Rect viewBox() const;

private:
    std::string lineAt(std::ptrdiff_t offset) const;
    std::string path_, source_, mark_;
    pugi::xml_document document_;
    std::unordered_map<std::string, pugi::xml_node> ids_;
};
using FilePtr = std::shared_ptr<const File>;

// The file that an <image> links, relative to the file in which it stands; empty without a link.
std::string linkedPath(const File& file, pugi::xml_node image);

std::string property(pugi::xml_node node, const char* name);  // from the style attribute or the attribute of that name
std::string inherited(pugi::xml_node node, const char* name); // its own or the nearest ancestor's
double number(pugi::xml_node node, const char* name, double fallback = 0);
std::vector<double> numbers(std::string_view list);
std::optional<Color> color(std::string_view text); // none for "none" and for gradients
bool isDefinition(pugi::xml_node node);            // never drawn where it stands: defs, gradients, filters ...
bool isHidden(pugi::xml_node node);

Matrix transform(std::string_view text);
inline Matrix transform(pugi::xml_node node) { return transform(property(node, "transform")); }
// Where the viewport of an <image> or <svg> puts the drawing's own units.
Matrix fitted(const Rect& viewBox, const Rect& viewport, std::string_view preserveAspectRatio);
Matrix linkMatrix(pugi::xml_node image, const File& linked);

} // namespace rt::svg
