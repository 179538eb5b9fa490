#pragma once

#include "runtime/display/Geometry.h"

#include <memory>
#include <optional>
#include <pugixml.hpp>
#include <string>
#include <string_view>
#include <unordered_map>

// Functions for reading the SVG files of layouts.
namespace rt::svg {

// Limit for <use> elements, which may refer to their own ancestors.
constexpr int mostUses = 10'000;

// A parsed SVG file. Stays in memory until forgetAll(), or while a layout uses it.
class File {
public:
    // Returns the parsed file, from the cache if possible. Returns null and logs an error if the file is missing or damaged.
    static std::shared_ptr<const File> open(const std::string& path);
    static void forgetAll();

    const std::string& path() const { return path_; }
    std::string_view source() const { return source_; }
    // A prefix for the ids of the file's elements. Ids stay unique when a drawing combines several files.
    const std::string& mark() const { return mark_; }
    pugi::xml_node root() const { return document_.document_element(); }
    pugi::xml_node withId(std::string_view id) const;
    pugi::xml_node referred(std::string_view reference) const; // finds the element for a reference "#id" or "url(#id)"
    std::string where(pugi::xml_node node) const;              // returns the element's position as "file:line", for log messages
    Rect viewBox() const;

private:
    std::string lineAt(std::ptrdiff_t offset) const;
    std::string path_, source_, mark_;
    pugi::xml_document document_;
    std::unordered_map<std::string, pugi::xml_node> ids_;
};
using FilePtr = std::shared_ptr<const File>;

// Returns the path to which an <image> element links; empty: no link.
std::string linkedPath(const File& file, pugi::xml_node image);

// Returns a property such as "fill" from the `style` attribute, or else from the attribute `name`.
std::string property(pugi::xml_node node, const char* name);
std::string inherited(pugi::xml_node node, const char* name);
double number(pugi::xml_node node, const char* name, double fallback = 0);
std::vector<double> numbers(std::string_view list);
std::optional<Color> color(std::string_view text); // returns no value if `text` is "none" or a gradient
bool isDefinition(pugi::xml_node node); // true for elements that are not drawn themselves, such as gradients and filters
bool isHidden(pugi::xml_node node);

Matrix transform(std::string_view text);
inline Matrix transform(pugi::xml_node node) { return transform(property(node, "transform")); }
// Returns the transform from a drawing's viewBox to the viewport that shows the drawing.
Matrix fitted(const Rect& viewBox, const Rect& viewport, std::string_view preserveAspectRatio);
Matrix linkMatrix(pugi::xml_node image, const File& linked);

} // namespace rt::svg
