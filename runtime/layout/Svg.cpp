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
    if (const auto known = openedFiles().find(path); known != openedFiles().end()) return known->second;
    const auto file = std::make_shared<File>();
    file->path_ = path;
    std::ifstream stream(path, std::ios::binary);
    file->source_.assign(std::istreambuf_iterator<char>(stream), {});
    if (!stream.is_open()) {
        log::warn("{}: the drawing cannot be opened", path);
        return {};
    }
    file->idPrefix_ = "f" + md5(file->source_).substr(0, 8) + "-";
    const auto result = file->document_.load_buffer(file->source_.data(), file->source_.size(),
                                                    pugi::parse_default | pugi::parse_ws_pcdata_single);
    if (!result || std::string_view(file->root().name()) != "svg") {
        log::error("{}: {}", file->fileAndLineAt(result.offset), result ? "this is not an SVG drawing" : result.description());
        return {};
    }
    constexpr int deepest = 200; // limits the recursion of all functions that read the drawing
    const auto index = [&](const auto& self, pugi::xml_node node, int depth) -> bool {
        if (depth > deepest) return log::error("{}: nested too deeply", file->fileAndLineOf(node)), false;
        if (const auto id = node.attribute("id")) file->elementsById_.emplace(id.value(), node);
        return std::ranges::all_of(node.children(), [&](pugi::xml_node child) { return self(self, child, depth + 1); });
    };
    if (!index(index, file->root(), 0)) return {};
    return openedFiles()[path] = file;
}

void File::clearCache() { openedFiles().clear(); }

std::string File::fileAndLineAt(std::ptrdiff_t offset) const {
    const auto end = source_.begin() + std::clamp<std::ptrdiff_t>(offset, 0, std::ssize(source_));
    return fmt::format("{}:{}", path_, 1 + std::count(source_.begin(), end, '\n'));
}

std::string File::fileAndLineOf(pugi::xml_node node) const { return fileAndLineAt(node.offset_debug()); }

pugi::xml_node File::elementWithId(std::string_view id) const {
    const auto known = elementsById_.find(std::string(id));
    return known == elementsById_.end() ? pugi::xml_node() : known->second;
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

std::string property(pugi::xml_node node, const char* name) {
    // Some drawing programs write a property such as "fill" into the attribute "style" instead of the attribute "fill".
    for (std::string_view style = node.attribute("style").value(); !style.empty();) {
        const std::string_view rule = style.substr(0, style.find(';'));
        style.remove_prefix(std::min(style.size(), rule.size() + 1));
        const auto colon = rule.find(':');
        if (colon != std::string_view::npos && trimmed(rule.substr(0, colon)) == name) return trimmed(rule.substr(colon + 1));
    }
    return trimmed(node.attribute(name).value());
}

std::string inheritedProperty(pugi::xml_node node, const char* name) {
    for (; node; node = node.parent())
        if (std::string value = property(node, name); !value.empty() && value != "inherit") return value;
    return {};
}

std::vector<double> parseNumbers(std::string_view list) {
    std::vector<double> found;
    const std::string text(list);
    for (const char* at = text.c_str(); *at;) {
        char* end = nullptr;
        const double value = std::strtod(at, &end);
        if (end == at)
            ++at;
        else
            found.push_back(value), at = end;
    }
    return found;
}

double numberProperty(pugi::xml_node node, const char* name, double fallback) {
    const auto found = parseNumbers(property(node, name));
    return found.empty() ? fallback : found.front();
}

std::optional<Color> parseColor(std::string_view text) {
    if (text.starts_with("rgb")) {
        const auto parts = parseNumbers(text);
        if (parts.size() < 3) return {};
        const double full = text.find('%') == std::string_view::npos ? 1 : 2.55;
        const auto part = [&](std::size_t i) { return Color(std::clamp(std::lround(parts[i] * full), 0L, 255L)); };
        return part(0) << 16 | part(1) << 8 | part(2);
    }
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

Matrix parseTransform(std::string_view text) {
    Matrix whole;
    while (true) {
        const auto open = text.find('('), close = text.find(')');
        if (open == std::string_view::npos || close == std::string_view::npos || close < open) return whole;
        const auto nameStart = text.find_first_not_of(" \t\r\n,");
        const std::string kind = trimmed(text.substr(nameStart, open - nameStart));
        std::vector<double> n = parseNumbers(text.substr(open + 1, close - open - 1));
        text.remove_prefix(close + 1);
        const auto at = [&](std::size_t i, double fallback = 0) { return i < n.size() ? n[i] : fallback; };
        const double angle = at(0) * std::numbers::pi / 180;
        if (kind == "matrix") {
            whole = whole * Matrix{at(0), at(1), at(2), at(3), at(4), at(5)};
        } else if (kind == "translate") {
            whole = whole * Matrix{1, 0, 0, 1, at(0), at(1)};
        } else if (kind == "scale") {
            whole = whole * Matrix{at(0, 1), 0, 0, at(1, at(0, 1)), 0, 0};
        } else if (kind == "rotate") {
            const Matrix turn{std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0};
            whole = whole * Matrix{1, 0, 0, 1, at(1), at(2)} * turn * Matrix{1, 0, 0, 1, -at(1), -at(2)};
        } else if (kind == "skewX") {
            whole = whole * Matrix{1, 0, std::tan(angle), 1, 0, 0};
        } else if (kind == "skewY") {
            whole = whole * Matrix{1, std::tan(angle), 0, 1, 0, 0};
        }
    }
}

Matrix viewportTransform(const Rect& viewBox, const Rect& viewport, std::string_view preserveAspectRatio) {
    if (viewBox.empty() || viewport.empty()) return {1, 0, 0, 1, viewport.x, viewport.y};
    double scaleX = viewport.width / viewBox.width, scaleY = viewport.height / viewBox.height;
    const auto has = [&](std::string_view word) { return preserveAspectRatio.find(word) != std::string_view::npos; };
    if (!has("none")) scaleX = scaleY = has("slice") ? std::max(scaleX, scaleY) : std::min(scaleX, scaleY);
    const double roomX = viewport.width - viewBox.width * scaleX, roomY = viewport.height - viewBox.height * scaleY;
    const double x = has("xMin") ? 0 : has("xMax") ? roomX : roomX / 2, y = has("YMin") ? 0 : has("YMax") ? roomY : roomY / 2;
    return {scaleX, 0, 0, scaleY, viewport.x + x - viewBox.x * scaleX, viewport.y + y - viewBox.y * scaleY};
}

Matrix linkedFileTransform(pugi::xml_node image, const File& linked) {
    const Rect box = linked.viewBox();
    const Rect viewport{numberProperty(image, "x"), numberProperty(image, "y"),
                        numberProperty(image, "width", numberProperty(linked.root(), "width", box.width)),
                        numberProperty(image, "height", numberProperty(linked.root(), "height", box.height))};
    return viewportTransform(box, viewport, image.attribute("preserveAspectRatio").value());
}

} // namespace rt::svg
