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

// Limit for the number of <use> elements that are followed in one drawing. Without it, recursive <use> elements would never end.
constexpr int mostUses = 10'000;

// A parsed SVG file. Layouts that are made from it keep it in memory.
class File {
public:
    // Returns the parsed file. Null if it is missing or damaged; the log then names the file and the line.
    static std::shared_ptr<const File> open(const std::string& path);
    static void forgetAll();

    const std::string& path() const { return path_; }
    std::string_view source() const { return source_; }
    // A prefix made from the hash of the content. It keeps ids unique when several drawings are combined.
    const std::string& mark() const { return mark_; }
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

// Returns the path of the file that an <image> links; empty: no link. `file` is the file that contains the <image>.
std::string linkedPath(const File& file, pugi::xml_node image);

std::string property(pugi::xml_node node, const char* name);  // from the style attribute or from the attribute `name`
std::string inherited(pugi::xml_node node, const char* name); // also looks in the node's ancestors, nearest first
double number(pugi::xml_node node, const char* name, double fallback = 0);
std::vector<double> numbers(std::string_view list);
std::optional<Color> color(std::string_view text); // no value for the text "none" and for gradients
bool isDefinition(pugi::xml_node node); // true for elements that are not drawn themselves: defs, gradients, filters ...
bool isHidden(pugi::xml_node node);

Matrix transform(std::string_view text);
inline Matrix transform(pugi::xml_node node) { return transform(property(node, "transform")); }
// Returns the transform from the viewBox of a drawing to the viewport of the <image> or <svg> that shows it.
Matrix fitted(const Rect& viewBox, const Rect& viewport, std::string_view preserveAspectRatio);
Matrix linkMatrix(pugi::xml_node image, const File& linked);

} // namespace rt::svg
