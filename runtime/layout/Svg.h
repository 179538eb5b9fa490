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

// Limits how many <use> elements are followed in one drawing, because a <use> element may refer to one of its ancestors.
constexpr int maxResolvedReferences = 10'000;

// A parsed SVG file. The file stays in memory until clearCache() is called, or longer if a layout still uses it.
class File {
public:
    // Returns the parsed file, from the cache if possible. If the file is missing or damaged, returns null and logs the file's
    // name and the damaged line.
    static std::shared_ptr<const File> open(const std::string& path);
    static void clearCache();

    const std::string& path() const { return path_; }
    std::string_view source() const { return source_; }
    // Returns a prefix for the ids of the file's elements. The prefix keeps the ids unique when several files are combined into
    // one drawing.
    const std::string& idPrefix() const { return idPrefix_; }
    pugi::xml_node root() const { return document_.document_element(); }
    pugi::xml_node elementWithId(std::string_view id) const;
    pugi::xml_node referencedElement(std::string_view reference) const; // finds the element for a reference "#id" or "url(#id)"
    std::string fileAndLineOf(pugi::xml_node node) const; // returns the element's position as "file:line", for log messages
    Rect viewBox() const;

private:
    // Fills `elementsById_` with the elements inside `node`. Returns false and logs an error if they are nested too deeply.
    bool indexElements(pugi::xml_node node, int depth);
    std::string fileAndLineAt(std::ptrdiff_t offset) const;
    std::string path_, source_, idPrefix_;
    pugi::xml_document document_;
    std::unordered_map<std::string, pugi::xml_node> elementsById_;
};
using FilePtr = std::shared_ptr<const File>;

// Returns the path of the file to which an <image> element in `file` links; empty: the element has no link.
std::string linkedPath(const File& file, pugi::xml_node image);

// Returns the value of the property `name`, for example "fill". Looks for the value in the element's attribute "style" first, and
// then in the attribute that has the same name as the property.
std::string property(pugi::xml_node node, const char* name);
// Like property(), but if the element does not have the property, returns the value of the nearest ancestor that has it.
std::string inheritedProperty(pugi::xml_node node, const char* name);
double numberProperty(pugi::xml_node node, const char* name, double fallback = 0);
std::vector<double> parseNumbers(std::string_view list);
std::optional<Color> parseColor(std::string_view text); // returns no value if `text` is "none" or a gradient
bool isDefinition(pugi::xml_node node); // true for elements that are not drawn themselves, such as gradients and filters
bool isHidden(pugi::xml_node node);

Matrix parseTransform(std::string_view text);
inline Matrix transformOf(pugi::xml_node node) { return parseTransform(property(node, "transform")); }
// Returns the transform from the viewBox of a drawing to the viewport of the <image> or <svg> that shows it.
Matrix viewportTransform(const Rect& viewBox, const Rect& viewport, std::string_view preserveAspectRatio);
Matrix linkedFileTransform(pugi::xml_node image, const File& linked);

} // namespace rt::svg
