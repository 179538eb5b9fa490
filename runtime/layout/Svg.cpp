#include "runtime/layout/Svg.h"

#include "runtime/data/Digest.h"
#include "runtime/data/Log.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <numbers>
#include <pango/pango.h>

namespace rt::svg {

namespace {

std::unordered_map<std::string, FilePtr>& openedFiles() {
    static std::unordered_map<std::string, FilePtr> files;
    return files;
}

std::string trimmed(std::string_view text) {
    const auto first = text.find_first_not_of(" \t\r\n"), last = text.find_last_not_of(" \t\r\n");
    return first == std::string_view::npos ? std::string() : std::string(text.substr(first, last - first + 1));
}

} // namespace

// Reads an SVG file, for example the drawing of a dialog. Each file is only read once. If the file is missing or damaged, logs
// this and returns null.
std::shared_ptr<const File> File::open(const std::string& path) {
    // If the file was already read, return it.
    if (const auto opened = openedFiles().find(path); opened != openedFiles().end()) return opened->second;

    // Read the text of the file.
    const auto file = std::make_shared<File>();
    file->path_ = path;
    std::ifstream stream(path, std::ios::binary);
    file->source_.assign(std::istreambuf_iterator<char>(stream), {});
    if (!stream.is_open()) {
        log::warn("{}: the drawing cannot be opened", path);
        return {};
    }

    // Several files may be joined into one document. The prefix keeps the ids of their elements apart.
    file->idPrefix_ = "f" + md5(file->source_).substr(0, 8) + "-";

    // Parse the text. The outermost element must be <svg>. The second option keeps a text that consists only of spaces.
    const auto result = file->document_.load_buffer(file->source_.data(), file->source_.size(),
                                                    pugi::parse_default | pugi::parse_ws_pcdata_single);
    if (!result || std::string_view(file->root().name()) != "svg") {
        log::error("{}: {}", file->fileAndLineAt(result.offset), result ? "this is not an SVG drawing" : result.description());
        return {};
    }

    // Store all elements by their ids. This fails if the elements are nested too deeply. 0 is the depth of the outermost element.
    if (!file->indexElements(file->root(), 0)) return {};

    // Keep the file for the next call.
    openedFiles()[path] = file;
    return file;
}

// Called when a drawing has been loaded. Stores `node` and all elements inside it in `elementsById_`, so that they can be found
// by their id. `depth`: how many elements contain `node`. Returns false if the elements are nested too deeply.
bool File::indexElements(pugi::xml_node node, int depth) {
    // Reject a drawing that is nested too deeply. All functions that read the drawing call themselves for each level, and could
    // otherwise use up the stack.
    constexpr int maxDepth = 200;
    if (depth > maxDepth) {
        log::error("{}: nested too deeply", fileAndLineOf(node));
        return false;
    }

    // Store this element, and then the elements inside it.
    if (const auto id = node.attribute("id")) elementsById_.emplace(id.value(), node);
    for (const auto child : node.children())
        if (!indexElements(child, depth + 1)) return false;
    return true;
}

void File::clearCache() { openedFiles().clear(); }

std::string File::fileAndLineAt(std::ptrdiff_t offset) const {
    const auto end = source_.begin() + std::clamp<std::ptrdiff_t>(offset, 0, std::ssize(source_));
    return fmt::format("{}:{}", path_, 1 + std::count(source_.begin(), end, '\n'));
}

std::string File::fileAndLineOf(pugi::xml_node node) const { return fileAndLineAt(node.offset_debug()); }

pugi::xml_node File::elementWithId(std::string_view id) const {
    const auto found = elementsById_.find(std::string(id));
    return found == elementsById_.end() ? pugi::xml_node() : found->second;
}

pugi::xml_node File::referencedElement(std::string_view reference) const {
    const auto hash = reference.find('#');
    if (hash == std::string_view::npos) return {};
    reference.remove_prefix(hash + 1);
    return elementWithId(reference.substr(0, reference.find_first_of(")'\"")));
}

Rect File::viewBox() const {
    const auto box = parseNumbers(root().attribute("viewBox").value());
    if (box.size() == 4) return {box[0], box[1], box[2], box[3]};
    return {0, 0, svg::numberProperty(root(), "width"), svg::numberProperty(root(), "height")};
}

std::string linkedPath(const File& file, pugi::xml_node image) {
    const auto href = image.attribute("href") ? image.attribute("href") : image.attribute("xlink:href");
    if (!*href.value()) return {};
    return (std::filesystem::path(file.path()).parent_path() / href.value()).lexically_normal().string();
}

// Returns the value of an element's property, for example "#ff0000" for the property "fill". Returns an empty text if the element
// does not have the property.
std::string property(pugi::xml_node node, const char* name) {
    // Some drawing programs write all properties into the attribute "style". Example: style="fill:#ff0000;stroke:none"
    std::string_view style = node.attribute("style").value();
    while (!style.empty()) {
        // Take the first rule out of the text, for example "fill:#ff0000".
        const std::string_view rule = style.substr(0, style.find(';'));
        style.remove_prefix(std::min(style.size(), rule.size() + 1));

        // If the rule begins with the property's name, return the text after the colon.
        const auto colon = rule.find(':');
        if (colon != std::string_view::npos && trimmed(rule.substr(0, colon)) == name) return trimmed(rule.substr(colon + 1));
    }

    // Other drawing programs write each property into its own attribute. Example: fill="#ff0000"
    return trimmed(node.attribute(name).value());
}

std::string inheritedProperty(pugi::xml_node node, const char* name) {
    for (; node; node = node.parent())
        if (std::string value = property(node, name); !value.empty() && value != "inherit") return value;
    return {};
}

// Returns all numbers in a text. For example, "10, 20.5px" contains the numbers 10 and 20.5.
std::vector<double> parseNumbers(std::string_view list) {
    std::vector<double> numbers;
    const std::string text(list); // strtod() needs a text that ends with a null byte
    const char* position = text.c_str();

    // Try to read a number at each position.
    while (*position) {
        char* end = nullptr;
        const double number = std::strtod(position, &end); // sets `end` to the first character after the number
        const bool hasNumber = end != position;
        if (hasNumber) numbers.push_back(number);
        position = hasNumber ? end : position + 1; // skip a separator or a letter
    }
    return numbers;
}

double numberProperty(pugi::xml_node node, const char* name, double fallback) {
    const auto found = parseNumbers(property(node, name));
    return found.empty() ? fallback : found.front();
}

// Reads a colour from a drawing, for example "#ff0000", "red" or "rgb(255, 0, 0)". Returns it as 0xRRGGBB. Returns no value if
// the text is not a colour, for example "none".
std::optional<Color> parseColor(std::string_view text) {
    // A colour such as "rgb(255, 0, 0)" or "rgb(100%, 0%, 0%)".
    if (text.starts_with("rgb")) {
        const auto numbers = parseNumbers(text);
        if (numbers.size() < 3) return {};
        const double factor = text.find('%') == std::string_view::npos ? 1 : 2.55; // 100 % is 255
        const auto channel = [&](std::size_t i) { return Color(std::clamp(std::lround(numbers[i] * factor), 0L, 255L)); };
        return channel(0) << 16 | channel(1) << 8 | channel(2);
    }

    // A name or a hexadecimal number. Pango returns 16 bits for each channel. Use only the upper 8 bits.
    PangoColor parsed;
    if (text == "none" || !pango_color_parse(&parsed, std::string(text).c_str())) return {};
    return Color(parsed.red >> 8) << 16 | Color(parsed.green >> 8) << 8 | Color(parsed.blue >> 8);
}

bool isDefinition(pugi::xml_node node) {
    static constexpr std::string_view kinds[] = {"defs",  "linearGradient", "radialGradient", "filter", "clipPath",
                                                 "mask",  "symbol",         "pattern",        "marker", "style",
                                                 "title", "desc",           "metadata"};
    const std::string_view name = node.name();
    // If the element's name has a namespace prefix, the element only contains data of the drawing program.
    return std::ranges::find(kinds, name) != std::end(kinds) || name.find(':') != std::string_view::npos;
}

bool isHidden(pugi::xml_node node) { return property(node, "display") == "none" || property(node, "visibility") == "hidden"; }

namespace {

// In a drawing, an element's attribute "transform" says how the element is moved, scaled and rotated. It contains functions, for
// example "translate(10, 20) rotate(45)". Called for each of these functions. Returns `matrix` with this function added.
// - name, numbers: for example "translate" and {10, 20}
Matrix withTransformFunction(const Matrix& matrix, std::string_view name, const std::vector<double>& numbers) {
    // Returns one of the numbers. The drawing may leave out the last numbers.
    const auto number = [&](std::size_t i, double defaultValue = 0) { return i < numbers.size() ? numbers[i] : defaultValue; };
    const double angle = number(0) * std::numbers::pi / 180; // in radians; only used by some functions

    // The numbers of a Matrix are {a, b, c, d, tx, ty}. The last two move the element.
    if (name == "matrix") return matrix * Matrix{number(0), number(1), number(2), number(3), number(4), number(5)};
    if (name == "translate") return matrix * Matrix{1, 0, 0, 1, number(0), number(1)};
    if (name == "scale") {
        const double scaleX = number(0, 1), scaleY = number(1, scaleX); // a single number scales both directions
        return matrix * Matrix{scaleX, 0, 0, scaleY, 0, 0};
    }
    if (name == "rotate") {
        const Point centre{number(1), number(2)};
        const Matrix rotation{std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0};
        // Move the centre to (0, 0), rotate, and move the centre back. The last matrix is applied first.
        return matrix * Matrix{1, 0, 0, 1, centre.x, centre.y} * rotation * Matrix{1, 0, 0, 1, -centre.x, -centre.y};
    }
    if (name == "skewX") return matrix * Matrix{1, 0, std::tan(angle), 1, 0, 0};
    if (name == "skewY") return matrix * Matrix{1, std::tan(angle), 0, 1, 0, 0};
    return matrix; // an unknown function
}

} // namespace

// In a drawing, an element's attribute "transform" says how the element is moved, scaled and rotated. Returns a matrix that does
// the same. An example of the attribute is "translate(10, 20) rotate(45)".
Matrix parseTransform(std::string_view text) {
    Matrix matrix;
    while (true) {
        // Find the next function. Its numbers are between the parentheses. Stop if there is no further function.
        const auto open = text.find('('), close = text.find(')');
        if (open == std::string_view::npos || close == std::string_view::npos || close < open) return matrix;

        // Add this function to the matrix. Its name is before the parentheses.
        const auto nameStart = text.find_first_not_of(" \t\r\n,");
        const std::string name = trimmed(text.substr(nameStart, open - nameStart));
        matrix = withTransformFunction(matrix, name, parseNumbers(text.substr(open + 1, close - open - 1)));

        // Go on with the text after this function.
        text.remove_prefix(close + 1);
    }
}

// Called when a drawing is shown inside another drawing. Returns the matrix that moves and scales it to its place.
// - viewBox: the part of the drawing that is shown
// - viewport: the area that it should fill
// - preserveAspectRatio: how to fit the drawing into an area with other proportions. For example, "xMinYMid slice" aligns it to
//   the left, and fills the whole area.
Matrix viewportTransform(const Rect& viewBox, const Rect& viewport, std::string_view preserveAspectRatio) {
    if (viewBox.empty() || viewport.empty()) return {1, 0, 0, 1, viewport.x, viewport.y}; // only move the drawing
    const auto has = [&](std::string_view word) { return preserveAspectRatio.find(word) != std::string_view::npos; };

    // Scale the drawing so that it fills the area. Unless the drawing may be distorted, use the same scale for both directions.
    // With "slice", the drawing fills the whole area, and its edges may be cut off. Otherwise, the whole drawing is visible.
    double scaleX = viewport.width / viewBox.width, scaleY = viewport.height / viewBox.height;
    if (!has("none")) { // the drawing must not be distorted
        const bool fillsViewport = has("slice");
        scaleX = scaleY = fillsViewport ? std::max(scaleX, scaleY) : std::min(scaleX, scaleY);
    }

    // Align the drawing in the area. By default, it is centred.
    const double freeWidth = viewport.width - viewBox.width * scaleX, freeHeight = viewport.height - viewBox.height * scaleY;
    const double left = has("xMin") ? 0 : has("xMax") ? freeWidth : freeWidth / 2;
    const double top = has("YMin") ? 0 : has("YMax") ? freeHeight : freeHeight / 2;
    // Scale the drawing, and move the upper left corner of `viewBox` to this place.
    return {scaleX, 0, 0, scaleY, viewport.x + left - viewBox.x * scaleX, viewport.y + top - viewBox.y * scaleY};
}

// A drawing can show another drawing with an <image> element (`image`). Returns the transform that moves and scales the other
// drawing (`linked`) to the place of this element.
Matrix linkedFileTransform(pugi::xml_node image, const File& linked) {
    // The part of the linked drawing that is shown.
    const Rect viewBox = linked.viewBox();

    // The area in which it is shown. If the element has no width or height, use the size of the linked drawing.
    const double defaultWidth = numberProperty(linked.root(), "width", viewBox.width);
    const double defaultHeight = numberProperty(linked.root(), "height", viewBox.height);
    const Rect viewport{numberProperty(image, "x"), numberProperty(image, "y"), numberProperty(image, "width", defaultWidth),
                        numberProperty(image, "height", defaultHeight)};

    // "preserveAspectRatio" says how to fit the drawing into an area with other proportions.
    return viewportTransform(viewBox, viewport, image.attribute("preserveAspectRatio").value());
}

} // namespace rt::svg
