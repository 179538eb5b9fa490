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

std::shared_ptr<const File> File::open(const std::string& path) {
    if (const auto opened = openedFiles().find(path); opened != openedFiles().end()) return opened->second;
    const auto file = std::make_shared<File>();
    file->path_ = path;
    std::ifstream stream(path, std::ios::binary);
    file->source_.assign(std::istreambuf_iterator<char>(stream), {});
    if (!stream.is_open()) {
        log::warn("{}: the drawing cannot be opened", path);
        return {};
    }
    // Several files may be joined into one document. The prefix keeps their ids apart.
    file->idPrefix_ = "f" + md5(file->source_).substr(0, 8) + "-";
    const auto result = file->document_.load_buffer(file->source_.data(), file->source_.size(),
                                                    pugi::parse_default | pugi::parse_ws_pcdata_single);
    if (!result || std::string_view(file->root().name()) != "svg") {
        log::error("{}: {}", file->fileAndLineAt(result.offset), result ? "this is not an SVG drawing" : result.description());
        return {};
    }
    if (!file->indexElements(file->root(), 0)) return {};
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

std::vector<double> parseNumbers(std::string_view list) {
    std::vector<double> numbers;
    const std::string text(list);
    const char* position = text.c_str();
    while (*position) {
        char* end = nullptr;
        const double number = std::strtod(position, &end);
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

std::optional<Color> parseColor(std::string_view text) {
    if (text.starts_with("rgb")) { // "rgb(255, 0, 0)" or "rgb(100%, 0%, 0%)"
        const auto numbers = parseNumbers(text);
        if (numbers.size() < 3) return {};
        const double factor = text.find('%') == std::string_view::npos ? 1 : 2.55;
        const auto channel = [&](std::size_t i) { return Color(std::clamp(std::lround(numbers[i] * factor), 0L, 255L)); };
        return channel(0) << 16 | channel(1) << 8 | channel(2);
    }
    PangoColor parsed; // with 16 bits for each channel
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

// Returns `matrix` multiplied by one function of a transform attribute, such as "translate" with the numbers 10 and 20.
Matrix withTransformFunction(const Matrix& matrix, std::string_view name, const std::vector<double>& numbers) {
    const auto number = [&](std::size_t i, double defaultValue = 0) { return i < numbers.size() ? numbers[i] : defaultValue; };
    const double angle = number(0) * std::numbers::pi / 180;
    if (name == "matrix") return matrix * Matrix{number(0), number(1), number(2), number(3), number(4), number(5)};
    if (name == "translate") return matrix * Matrix{1, 0, 0, 1, number(0), number(1)};
    if (name == "scale") {
        const double scaleX = number(0, 1), scaleY = number(1, scaleX);
        return matrix * Matrix{scaleX, 0, 0, scaleY, 0, 0};
    }
    if (name == "rotate") {
        const Point centre{number(1), number(2)};
        const Matrix rotation{std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0};
        return matrix * Matrix{1, 0, 0, 1, centre.x, centre.y} * rotation * Matrix{1, 0, 0, 1, -centre.x, -centre.y};
    }
    if (name == "skewX") return matrix * Matrix{1, 0, std::tan(angle), 1, 0, 0};
    if (name == "skewY") return matrix * Matrix{1, std::tan(angle), 0, 1, 0, 0};
    return matrix;
}

} // namespace

Matrix parseTransform(std::string_view text) {
    Matrix matrix;
    while (true) {
        const auto open = text.find('('), close = text.find(')');
        if (open == std::string_view::npos || close == std::string_view::npos || close < open) return matrix;
        const auto nameStart = text.find_first_not_of(" \t\r\n,");
        const std::string name = trimmed(text.substr(nameStart, open - nameStart));
        matrix = withTransformFunction(matrix, name, parseNumbers(text.substr(open + 1, close - open - 1)));
        text.remove_prefix(close + 1);
    }
}

Matrix viewportTransform(const Rect& viewBox, const Rect& viewport, std::string_view preserveAspectRatio) {
    if (viewBox.empty() || viewport.empty()) return {1, 0, 0, 1, viewport.x, viewport.y};
    // An example of `preserveAspectRatio` is "xMinYMid slice": align the drawing to the left, and fill the whole viewport.
    const auto has = [&](std::string_view word) { return preserveAspectRatio.find(word) != std::string_view::npos; };
    double scaleX = viewport.width / viewBox.width, scaleY = viewport.height / viewBox.height;
    if (!has("none")) { // the drawing must not be distorted
        const bool fillsViewport = has("slice");
        scaleX = scaleY = fillsViewport ? std::max(scaleX, scaleY) : std::min(scaleX, scaleY);
    }
    const double freeWidth = viewport.width - viewBox.width * scaleX, freeHeight = viewport.height - viewBox.height * scaleY;
    const double left = has("xMin") ? 0 : has("xMax") ? freeWidth : freeWidth / 2;
    const double top = has("YMin") ? 0 : has("YMax") ? freeHeight : freeHeight / 2;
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
