#include "runtime/layout/Layout.h"

#include "runtime/data/Log.h"
#include "runtime/display/TextLayout.h"
#include "runtime/layout/Svg.h"
#include "runtime/layout/SvgBounds.h"
#include "runtime/layout/SvgDrawing.h"
#include "runtime/layout/SvgEffects.h"
#include "runtime/store/Files.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <map>
#include <numbers>
#include <optional>
#include <set>

namespace rt {

namespace {

LayoutPtr layoutOf(const svg::FilePtr& file);

// The folder with the SVG files of the layouts. setLayoutFolder() can change it.
std::string& layoutFolder() {
    static std::string folder = (std::filesystem::path(programFiles().rootFolder()) / "layouts").lexically_normal().string();
    return folder;
}

// The folder with pictures of drawings that would take too long to render in the game. It is beside the folder with the layouts.
std::string prerenderedFolder() { return (std::filesystem::path(layoutFolder()).parent_path() / "drawn").string(); }

// Returns the class path of an SVG file, which is its name in the code. For example, the layout "ui.clips/TabButton.svg" has the
// class path "ui.clips::TabButton".
std::string classPathOf(const std::string& path) {
    std::string name = std::filesystem::path(path).lexically_relative(layoutFolder()).replace_extension().generic_string();

    // Layouts can also contain drawings from other folders. For example, return "parts/heart" for the drawing "../parts/heart".
    const bool isInOtherFolder = name.starts_with("..");
    if (isInOtherFolder) {
        while (name.starts_with("../")) name.erase(0, 3);
        return name;
    }

    // In the class path of a layout, the first slash becomes "::".
    if (const auto slash = name.find('/'); slash != std::string::npos) name.replace(slash, 1, "::");
    return name;
}

GraphicFilter::Kind filterKindOf(const svg::FilterEffect& effect) {
    if (effect.kind == TextEffect::Kind::Shadow) return GraphicFilter::Kind::Shadow;
    return effect.keepsColors ? GraphicFilter::Kind::Blur : GraphicFilter::Kind::Glow;
}

// Called when a layout is loaded. A layout is the drawing of a dialog or panel, stored as an SVG file. Returns the effects of an
// element in this drawing, for example a glow or a shadow.
std::vector<GraphicFilter> readGraphicFilters(const svg::File& file, pugi::xml_node node) {
    std::vector<GraphicFilter> filters;
    // The element's property "filter" contains the id of a <filter> element, which describes the effects.
    for (const svg::FilterEffect& effect : svg::readFilterEffects(file.referencedElement(svg::property(node, "filter"))))
        filters.push_back({.kind = filterKindOf(effect),
                           .blurX = effect.blurX,
                           .blurY = effect.blurY,
                           .distance = effect.distance,
                           .angle = effect.angle,
                           .strength = effect.strength,
                           .alpha = effect.alpha,
                           .color = effect.color,
                           .onlyInsideShape = effect.onlyInsideShape});
    return filters;
}

struct Placement {
    double x, y, scaleX, scaleY;
    double rotation; // degrees
};

// Called when a layout, the drawing of a dialog or panel, is loaded. The drawing stores the place of each element as a matrix,
// but the game needs a position, a scale and a rotation. Calculates them from the matrix `m`. The position is the place to which
// the matrix moves the point `origin`.
Placement placementOf(const Matrix& m, Point origin = {}) {
    const Point position = m.transformedPoint(origin);

    // (a, b) is the element's x axis, and (c, d) is its y axis. Their lengths are the scales. The angle of the x axis is the
    // rotation.
    const double scaleX = std::hypot(m.a, m.b), scaleY = std::hypot(m.c, m.d);
    const double rotation = std::atan2(m.b, m.a) * 180 / std::numbers::pi;
    const bool isMirrored = m.a * m.d - m.b * m.c < 0;
    if (!isMirrored) return {position.x, position.y, scaleX, scaleY, rotation};

    // There are two ways to describe a mirrored element: with a negative scaleY, or with a negative scaleX and the opposite
    // rotation. Choose the smaller rotation. For example, an element that is mirrored from left to right is not rotated.
    const double oppositeRotation = rotation > 0 ? rotation - 180 : rotation + 180; // stays between -180 and 180
    const bool isOppositeSmaller = std::abs(rotation) > 90;
    return isOppositeSmaller ? Placement{position.x, position.y, -scaleX, scaleY, oppositeRotation}
                             : Placement{position.x, position.y, scaleX, -scaleY, rotation};
}

// Returns a length such as the font size, multiplied by `scale`. `fallback` is the length if the property is missing.
double scaledLength(pugi::xml_node text, const char* property, double scale, double fallback) {
    const std::vector<double> numbers = svg::parseNumbers(svg::inheritedProperty(text, property));
    return (numbers.empty() ? fallback : numbers.front()) * scale;
}

int parseFontWeight(const std::string& weight) {
    constexpr int normal = 400, bold = 700;
    if (weight == "bold") return bold;
    const std::vector<double> numbers = svg::parseNumbers(weight);
    return numbers.empty() ? normal : int(numbers.front());
}

// Called when a layout, the drawing of a dialog or panel, is loaded. Reads the font, colour and horizontal alignment of a <text>
// element. `scale` is the factor by which the drawing scales the text.
TextFormat readTextFormat(pugi::xml_node text, double scale) {
    // Returns a property of the text. If the text does not have this property, its parent elements decide.
    const auto value = [&](const char* name) { return svg::inheritedProperty(text, name); };
    TextFormat format;

    // The drawing can list several fonts. Use the first one, without quotation marks.
    const std::string families = value("font-family");
    format.font = families.substr(0, families.find(','));
    std::erase_if(format.font, [](char c) { return c == '\'' || c == '"'; });

    // Size and style. The size is 16 if the drawing does not contain it.
    format.size = scaledLength(text, "font-size", scale, 16);
    format.weight = parseFontWeight(value("font-weight"));
    format.bold = format.weight >= 700;
    format.italic = value("font-style") == "italic";

    // The text is black, unless the drawing sets another colour.
    format.color = svg::parseColor(value("fill")).value_or(0);

    // The text is aligned to the left, unless the drawing sets "middle" or "end".
    const std::string anchor = value("text-anchor");
    format.align = anchor == "middle" ? Align::Center : anchor == "end" ? Align::Right : Align::Left;
    return format;
}

// A line of a text in the drawing.
struct TextLine {
    std::string text;
    double baseline; // the y coordinate on which the letters stand
};

// Called when a text of a layout is loaded. Reads the text inside the element `node`. Appends it to the last line, and begins new
// lines where the drawing does. For example, this text adds the lines "Hello," and "my friend":
//
//   <text>
//     <tspan x="0" y="20">Hello,</tspan>
//     <tspan x="0" y="40">my <tspan fill="red">friend</tspan></tspan>
//   </text>
void appendText(pugi::xml_node node, std::vector<TextLine>& lines) {
    for (const auto part : node.children()) {
        // Append the text that stands directly in this element. Only a <tspan> element can contain further text.
        if (part.type() == pugi::node_pcdata || part.type() == pugi::node_cdata) lines.back().text += part.value();
        if (std::string_view(part.name()) != "tspan") continue;

        // If the <tspan> element has its own position, it begins a new line. Otherwise, it only changes the style of a few words.
        // "y" is the line's baseline, and "dy" is its distance from the last baseline.
        const double lastBaseline = lines.back().baseline;
        const double baseline =
            part.attribute("y") ? svg::numberProperty(part, "y") : lastBaseline + svg::numberProperty(part, "dy");
        const bool hasOwnPosition = part.attribute("x") || baseline != lastBaseline;
        if (hasOwnPosition) lines.push_back({"", baseline});

        appendText(part, lines);
    }
}

// Returns the lines of a <text> element. There is always at least one line.
std::vector<TextLine> readLines(pugi::xml_node text) {
    std::vector<TextLine> lines = {{"", svg::numberProperty(text, "y")}};
    appendText(text, lines);

    // If the text begins with a <tspan> element that has its own position, the line before this element is empty. Remove it.
    while (lines.size() > 1 && lines.front().text.empty()) lines.erase(lines.begin());
    return lines;
}

class SvgLayout final : public Layout {
    using Drawing = svg::Drawing;

public:
    // `node` is the root element of the drawing, or the element of a nested layout in the drawing.
    SvgLayout(svg::FilePtr file, pugi::xml_node node, std::string classPath)
        : file_(std::move(file)), node_(node), classPath_(std::move(classPath)), baseClass_(node.attribute("data-base").value()) {
        for (const auto child : node_.children())
            if (svg::isFrame(child)) frames_.emplace_back().label = child.attribute("inkscape:label").value();
        if (frames_.empty()) frames_.emplace_back();
        for (std::size_t i = 0; i < frames_.size(); ++i) {
            if (isGroup())
                gatherChildren(frames_[i], svg::elementsOnFrame(node_, int(i)), {});
            else
                frames_[i].hasDecoration = true; // the layout is a single shape, text or picture
        }
    }

    const std::string& classPath() const override { return classPath_; }
    const std::string& baseClass() const override { return baseClass_; }
    int frameCount() const override { return int(frames_.size()); }
    std::string frameLabel(int frame) const override { return frameAt(frame).label; }
    const std::vector<LayoutChild>& children(int frame) const override { return frameAt(frame).children; }
    bool hasDecoration(int frame) const override { return frameAt(frame).hasDecoration; }
    const std::vector<GraphicFilter>& filters() const override { return filters_; }

    Rect bounds(int frame) const override {
        const Frame& shown = frameAt(frame);
        if (!shown.bounds) shown.bounds = svg::frameBounds(*file_, node_, clamped(frame));
        return *shown.bounds;
    }

    void draw(Bitmap& into, int frame, const Matrix& place) const override {
        makeDrawing(frame, Drawing::Content::Everything, Drawing::PictureMode::Prerendered).render(into, place, file_->path());
    }
    void drawDecoration(Bitmap& into, int frame, const Matrix& place) const override {
        if (!hasDecoration(frame)) return;
        makeDrawing(frame, Drawing::Content::Decoration, Drawing::PictureMode::Prerendered).render(into, place, file_->path());
    }
    std::string svg(int frame) const override {
        return makeDrawing(frame, Drawing::Content::Everything, Drawing::PictureMode::None).svg();
    }

    // Calls `handle` for each part that is slow to render, in this layout and in its nested layouts from the same file.
    void forEachPartToPrerender(const std::function<void(const Drawing::PartToPrerender&)>& handle) const {
        for (int frame = 0; frame < frameCount(); ++frame) {
            if (hasDecoration(frame)) {
                const Drawing decoration = makeDrawing(frame, Drawing::Content::Decoration, Drawing::PictureMode::Prerendered);
                for (const Drawing::PartToPrerender& part : decoration.partsToPrerender()) handle(part);
            }
            for (const LayoutChild& child : children(frame)) {
                const auto* nestedLayout = dynamic_cast<const SvgLayout*>(child.layout.get());
                if (nestedLayout && nestedLayout->file_ == file_) nestedLayout->forEachPartToPrerender(handle);
            }
        }
    }

private:
    struct Frame {
        std::string label;
        std::vector<LayoutChild> children;
        bool hasDecoration = false;
        mutable std::optional<Rect> bounds; // none: not measured yet
    };

    Drawing makeDrawing(int frame, Drawing::Content content, Drawing::PictureMode pictures) const {
        return {*file_, node_, clamped(frame), content, pictures};
    }
    int clamped(int frame) const { return std::clamp(frame, 0, frameCount() - 1); }
    const Frame& frameAt(int frame) const { return frames_[std::size_t(clamped(frame))]; }
    bool isGroup() const { return std::string_view(node_.name()) == "svg" || std::string_view(node_.name()) == "g"; }

    // Adds the named elements among `nodes` and inside unnamed groups to the frame's children. All other visible elements are
    // decoration. `outer` converts the units of `nodes` to the layout's units.
    void gatherChildren(Frame& frame, const std::vector<pugi::xml_node>& nodes, const Matrix& outer) {
        for (const auto node : nodes) {
            if (node.type() != pugi::node_element || svg::isDefinition(node)) continue;
            const Matrix place = outer * svg::transformOf(node);
            const std::string name = svg::nameOf(node);
            const std::string_view kind = node.name();
            if (!name.empty()) {
                if (auto child = readChild(node, name, place)) frame.children.push_back(std::move(*child));
            } else if (kind == "g" || kind == "a" || kind == "switch") {
                // A drawing hides all frames except the first, but the game can show each frame.
                if (svg::isFrame(node) || !svg::isHidden(node)) gatherChildren(frame, {node.begin(), node.end()}, place);
            } else if (!svg::isHidden(node)) {
                frame.hasDecoration = true;
            }
        }
    }

    std::optional<LayoutChild> readChild(pugi::xml_node node, const std::string& name, const Matrix& place) {
        LayoutChild child;
        child.name = name;
        child.visible = !svg::isHidden(node);
        child.filters = readGraphicFilters(*file_, node);
        constexpr std::string_view dataPrefix = "data-";
        for (const auto attribute : node.attributes()) {
            const std::string_view key = attribute.name();
            if (key.starts_with(dataPrefix)) child.attributes.emplace_back(key.substr(dataPrefix.size()), attribute.value());
        }

        const std::string_view kind = node.name();
        if (const auto parts = svg::findTextElements(node)) {
            readText(child, node, parts, place);
        } else if (kind == "rect") {
            readPlaceholder(child, node, place);
        } else if (kind == "image") {
            if (!readLinkedLayout(child, node, place)) return {};
        } else {
            readInlineLayout(child, node, place);
        }
        if (const auto classPath = node.attribute("data-class")) child.classPath = classPath.value();
        if (const auto baseClass = node.attribute("data-base")) child.baseClass = baseClass.value();
        return child;
    }

    static void setPlacement(LayoutChild& child, const Placement& placement) {
        child.x = placement.x;
        child.y = placement.y;
        child.scaleX = placement.scaleX;
        child.scaleY = placement.scaleY;
        child.rotation = placement.rotation;
    }

    // Reads the position, scale and size of a placeholder. The child's `width` and `height` already include the scale.
    static void readPlaceholder(LayoutChild& child, pugi::xml_node rect, const Matrix& place) {
        child.kind = LayoutChild::Kind::Placeholder;
        child.classPath = "PlaceHolder";
        setPlacement(child, placementOf(place, {svg::numberProperty(rect, "x"), svg::numberProperty(rect, "y")}));
        child.width = svg::numberProperty(rect, "width") * std::abs(child.scaleX);
        child.height = svg::numberProperty(rect, "height") * std::abs(child.scaleY);
    }

    // Reads an <image> element, which shows a layout from another file. Returns false if the other layout cannot be used.
    bool readLinkedLayout(LayoutChild& child, pugi::xml_node image, const Matrix& place) {
        const std::string path = svg::linkedPath(*file_, image);
        const svg::FilePtr linked = path.empty() ? nullptr : svg::File::open(path);
        child.layout = linked ? layoutOf(linked) : nullptr;
        if (!child.layout) {
            log::error("{}: \"{}\" links \"{}\", which cannot be used", file_->fileAndLineOf(image), child.name, path);
            return false;
        }
        child.classPath = child.layout->classPath();
        setPlacement(child, placementOf(place * svg::linkedFileTransform(image, *linked)));
        copyPropertiesFromLayout(child);
        return true;
    }

    // Reads a named group or shape, which becomes a layout of its own.
    void readInlineLayout(LayoutChild& child, pugi::xml_node node, const Matrix& place) {
        // Different children may have the same name. They need different class paths, because their pictures are cached by class
        // path.
        const int number = ++nameCounts_[child.name];
        child.classPath = fmt::format("{}/{}{}", classPath_, child.name, number > 1 ? fmt::format("#{}", number) : "");
        if (const auto classPath = node.attribute("data-class")) child.classPath = classPath.value();
        child.layout = std::make_shared<SvgLayout>(file_, node, child.classPath);
        setPlacement(child, placementOf(place));
        copyPropertiesFromLayout(child);
    }

    static void copyPropertiesFromLayout(LayoutChild& child) {
        child.baseClass = child.layout->baseClass();
        const Rect area = child.layout->bounds(0);
        child.width = area.width * std::abs(child.scaleX);
        child.height = area.height * std::abs(child.scaleY);
    }

    // Reads a text and the rectangle that is its box. If the SVG file scales the text, multiplies the font size by this scale, so
    // that `child` itself needs no scale.
    void readText(LayoutChild& child, pugi::xml_node node, const svg::TextElements& parts, const Matrix& outer) {
        child.kind = LayoutChild::Kind::Text;
        child.classPath = "TextField";
        const Matrix boxPlace = parts.boxElement ? outer * svg::transformOf(parts.boxElement) : outer;
        const Matrix textPlace = parts.boxElement ? outer * svg::transformOf(parts.textElement) : outer;
        Rect box{svg::numberProperty(parts.boxElement, "x"), svg::numberProperty(parts.boxElement, "y"),
                 svg::numberProperty(parts.boxElement, "width"), svg::numberProperty(parts.boxElement, "height")};
        if (!parts.boxElement) {
            log::warn("{}: the text \"{}\" has no box; put it into a group with a rectangle", file_->fileAndLineOf(node),
                      child.name);
            box = svg::frameBounds(*file_, parts.textElement, 0);
        }
        const Placement boxPlacement = placementOf(boxPlace, {box.x, box.y});
        child.x = boxPlacement.x;
        child.y = boxPlacement.y;
        child.rotation = boxPlacement.rotation;
        child.width = box.width * std::abs(boxPlacement.scaleX);
        child.height = box.height * std::abs(boxPlacement.scaleY);

        const double textScale = placementOf(textPlace).scaleY;
        child.format = readTextFormat(parts.textElement, textScale);
        const std::vector<TextLine> lines = readLines(parts.textElement);
        for (const TextLine& line : lines) child.text += (child.text.empty() ? "" : "\n") + line.text;
        setLineSpacing(child.format, lines, textScale);
        if (parts.boxElement) {
            const double boxTop = boxPlace.transformedPoint({0, box.y}).y;
            const double firstBaseline = textPlace.transformedPoint({0, lines.front().baseline}).y;
            detectVerticalAlign(child, lines.size(), firstBaseline - boxTop);
        }
        readTextEffects(child, node, parts.textElement, textScale);
    }

    static void setLineSpacing(TextFormat& format, const std::vector<TextLine>& lines, double textScale) {
        if (lines.size() < 2) return;
        const double gaps = double(lines.size()) - 1;
        const double distance = (lines.back().baseline - lines.front().baseline) * textScale / gaps;
        format.extraLineSpacing = distance - format.size * LineMetrics::lineHeightFactor;
    }

    // An SVG file does not contain the vertical alignment of a text. Finds out whether the free space in the box is mostly above
    // or below the lines. `firstBaseline` is the distance from the top of the box to the baseline of the first line.
    static void detectVerticalAlign(LayoutChild& child, std::size_t lineCount, double firstBaseline) {
        TextFormat& format = child.format;
        const double freeHeight = child.height - double(lineCount) * (format.size * LineMetrics::lineHeightFactor) -
                                  double(lineCount - 1) * format.extraLineSpacing;
        const double freeHeightAbove = firstBaseline - format.size * LineMetrics::ascentFactor;
        const double shareAbove = freeHeight > 0 ? freeHeightAbove / freeHeight : 0.5;
        format.verticalAlign = shareAbove < 0.25 ? Align::Top : shareAbove > 0.75 ? Align::Bottom : Align::Center;
    }

    // Reads the outline and the filters of a text. `node` is the <text> element itself, or the group that contains the text and
    // its box.
    void readTextEffects(LayoutChild& child, pugi::xml_node node, pugi::xml_node text, double textScale) const {
        if (const auto strokeColor = svg::parseColor(svg::inheritedProperty(text, "stroke"))) {
            TextEffect outline;
            outline.kind = TextEffect::Kind::Outline;
            outline.color = *strokeColor;
            outline.blurX =
                scaledLength(text, "stroke-width", textScale, 1) / 2; // the letters cover the inner half of the stroke
            outline.blurY = outline.blurX;
            child.effects.push_back(outline);
        }
        const auto readFilter = [&](pugi::xml_node element) {
            for (TextEffect effect : svg::readFilterEffects(file_->referencedElement(svg::property(element, "filter")))) {
                effect.blurX *= textScale;
                effect.blurY *= textScale;
                effect.distance *= textScale;
                child.effects.push_back(effect);
            }
        };
        const bool isInGroup = node != text;
        if (!isInGroup) return; // the filter of a single <text> element is ignored
        readFilter(text);
        readFilter(node);
    }

    svg::FilePtr file_;
    pugi::xml_node node_;
    std::string classPath_, baseClass_;
    std::vector<Frame> frames_;
    std::vector<GraphicFilter> filters_ = readGraphicFilters(*file_, node_);
    std::map<std::string, int> nameCounts_;
};

std::map<std::string, LayoutPtr, std::less<>>& loadedLayouts() {
    static std::map<std::string, LayoutPtr, std::less<>> layouts;
    return layouts;
}

// Returns the layout that an SVG file contains. A layout is the drawing of a dialog or panel. Each file is only read once.
// Returns null if the layout contains itself.
LayoutPtr layoutOf(const svg::FilePtr& file) {
    static std::vector<const svg::File*> filesBeingRead; // their layouts are not finished yet

    // If the layout was already read, return it. The class path is its name, for example "ui.clips::TabButton".
    const std::string classPath = classPathOf(file->path());
    if (const auto loaded = loadedLayouts().find(classPath); loaded != loadedLayouts().end()) return loaded->second;

    // While a layout is being read, this function is also called for the layouts inside it. If the file is already being read,
    // the layout contains itself. Reading it again would never end.
    if (std::ranges::find(filesBeingRead, file.get()) != filesBeingRead.end()) return {};

    // Read the layout.
    filesBeingRead.push_back(file.get());
    const auto layout = std::make_shared<SvgLayout>(file, file->root(), classPath); // also reads the layouts inside it
    filesBeingRead.pop_back();
    loadedLayouts()[classPath] = layout;
    return layout;
}

std::string filePathOf(std::string_view classPath) {
    std::string path(classPath);
    if (const auto colons = path.find("::"); colons != std::string::npos) path.replace(colons, 2, "/");
    if (path.empty() || path.starts_with('/') || path.find("..") != std::string::npos) return {};
    return layoutFolder() + "/" + path + ".svg";
}

std::vector<std::function<void()>>& onCacheClearedCallbacks() {
    static std::vector<std::function<void()>> actions;
    return actions;
}

// The folder with pictures of drawings that would take too long to render in the game, because they have soft shadows or other
// SVG filters.
class PrerenderedPictures {
public:
    explicit PrerenderedPictures(bool renderAllAgain) : renderAllAgain_(renderAllAgain) {}

    void addIfSlowToRender(const svg::File& drawing) {
        const std::string name = svg::prerenderedPictureName(drawing);
        const bool isSlow = !name.empty();
        if (isSlow) add(name, [&] { return svg::renderPicture(drawing); });
    }
    void add(const svg::Drawing::PartToPrerender& part) {
        add(part.pictureName, [&] { return part.render(); });
    }

    // Removes old pictures that were not added again.
    void removeUnneeded() {
        for (const std::string& picture : folder_.list(""))
            if (!neededPictures_.contains(picture)) folder_.remove(picture);
    }

    int renderedPictureCount() const { return renderedPictureCount_; }

private:
    // Renders a picture, unless the folder already contains it.
    void add(const std::string& name, const std::function<Bitmap()>& render) {
        const bool isHandled = !neededPictures_.insert(name).second;
        if (isHandled || (!renderAllAgain_ && folder_.exists(name))) return;
        if (!folder_.write(name, render().png())) throw std::runtime_error("A picture for layouts cannot be written");
        ++renderedPictureCount_;
    }

    Files folder_{prerenderedFolder()};
    bool renderAllAgain_;
    std::set<std::string> neededPictures_;
    int renderedPictureCount_ = 0;
};

// Called by the asset compiler, which prepares the game's files. Opens all SVG files in the folder with the layouts and in its
// subfolders. Leaves out damaged files.
std::vector<svg::FilePtr> openLayoutFiles() {
    std::vector<svg::FilePtr> files;
    std::error_code error; // prevents an exception if the folder does not exist
    for (const auto& entry : std::filesystem::recursive_directory_iterator(layoutFolder(), error)) {
        if (entry.path().extension() != ".svg") continue;
        if (const svg::FilePtr file = svg::File::open(entry.path().string())) files.push_back(file);
    }
    return files;
}

// Calls `visit` for each SVG file to which an <image> element inside `node` links.
void forEachLinkedFile(const svg::File& file, pugi::xml_node node, const std::function<void(const svg::File&)>& visit) {
    if (std::string_view(node.name()) == "image")
        if (const svg::FilePtr linked = svg::File::open(svg::linkedPath(file, node))) visit(*linked);
    for (const auto child : node.children()) forEachLinkedFile(file, child, visit);
}

} // namespace

LayoutPtr loadLayout(std::string_view classPath) {
    if (const auto loaded = loadedLayouts().find(classPath); loaded != loadedLayouts().end()) return loaded->second;
    const std::string path = filePathOf(classPath);
    const svg::FilePtr file = path.empty() ? nullptr : svg::File::open(path);
    return file ? layoutOf(file) : nullptr;
}

bool layoutExists(std::string_view classPath) {
    std::error_code error;
    return loadedLayouts().contains(classPath) || std::filesystem::is_regular_file(filePathOf(classPath), error);
}

void setLayoutFolder(std::string path) {
    layoutFolder() = std::filesystem::path(path).lexically_normal().string();
    while (layoutFolder().ends_with('/')) layoutFolder().pop_back();
    svg::setPrerenderedFolder(prerenderedFolder());
    clearLayoutCache();
}

void clearLayoutCache() {
    loadedLayouts().clear();
    svg::File::clearCache();
    for (const auto& action : onCacheClearedCallbacks()) action();
}

void onLayoutCacheCleared(std::function<void()> action) { onCacheClearedCallbacks().push_back(std::move(action)); }

// Called by the asset compiler, which prepares the game's files. Some parts of the layouts have soft shadows or similar effects.
// It would take too long to draw them in the game. So this function draws them in advance and saves them as pictures. Returns the
// number of new pictures.
// - renderAllAgain: true: also draws the pictures that already exist
int prerenderSlowParts(bool renderAllAgain) {
    PrerenderedPictures pictures(renderAllAgain); // the folder with these pictures
    const std::vector<svg::FilePtr> files = openLayoutFiles();

    // A layout can show other drawings. Start with these drawings, because the layouts then use their finished pictures.
    for (const svg::FilePtr& file : files)
        forEachLinkedFile(*file, file->root(), [&](const svg::File& drawing) { pictures.addIfSlowToRender(drawing); });

    // Then draw the slow parts of the layouts themselves.
    for (const svg::FilePtr& file : files)
        if (const auto layout = std::dynamic_pointer_cast<const SvgLayout>(layoutOf(file)))
            layout->forEachPartToPrerender([&](const svg::Drawing::PartToPrerender& part) { pictures.add(part); });

    // Delete old pictures that no layout uses any more.
    pictures.removeUnneeded();
    return pictures.renderedPictureCount();
}

} // namespace rt
