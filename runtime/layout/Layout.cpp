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

std::string prerenderedFolder(const std::string& layouts) {
    return (std::filesystem::path(layouts).parent_path() / "drawn").string();
}

std::string& layoutFolder() {
    static std::string path = [] {
        const std::string beside = (std::filesystem::path(programFiles().root()) / "layouts").lexically_normal().string();
        svg::setPrerenderedFolder(prerenderedFolder(beside));
        return beside;
    }();
    return path;
}

// Returns the class path of a file. For example, the file "ui.clips/TabButton.svg" has the class path "ui.clips::TabButton".
std::string classPathOf(const std::string& path) {
    auto relative = std::filesystem::path(path).lexically_relative(layoutFolder());
    std::string name = relative.replace_extension().generic_string();
    while (name.starts_with("../")) name.erase(0, 3);
    const auto slash = name.find('/');
    if (!relative.string().starts_with("..") && slash != std::string::npos) name.replace(slash, 1, "::");
    return name;
}

std::vector<LayoutFilter> layoutFilters(const svg::File& file, pugi::xml_node node) {
    std::vector<LayoutFilter> filters;
    for (const svg::FilterEffect& e : svg::readFilterEffects(file.referencedElement(svg::property(node, "filter")))) {
        const bool shadow = e.kind == TextEffect::Kind::Shadow;
        const auto kind = shadow          ? LayoutFilter::Kind::Shadow
                          : e.keepsColors ? LayoutFilter::Kind::Blur
                                          : LayoutFilter::Kind::Glow;
        filters.push_back({kind, e.blurX, e.blurY, e.distance, e.angle, e.strength, e.alpha, e.color, e.inner});
    }
    return filters;
}

struct Placement {
    double x, y, scaleX, scaleY, rotation;
};

Placement placementOf(const Matrix& m, Point origin = {}) {
    const Point at = m.apply(origin);
    Placement p{at.x, at.y, std::hypot(m.a, m.b), std::hypot(m.c, m.d), std::atan2(m.b, m.a) * 180 / std::numbers::pi};
    if (m.a * m.d - m.b * m.c < 0) {
        // The drawing is mirrored. Make either the x scale or the y scale negative, whichever results in the smaller rotation.
        if (std::abs(p.rotation) > 90)
            p.scaleX = -p.scaleX, p.rotation += p.rotation > 0 ? -180 : 180;
        else
            p.scaleY = -p.scaleY;
    }
    return p;
}

class SvgLayout final : public Layout {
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
                frames_[i].hasDecoration = true;
        }
    }

    const std::string& classPath() const override { return classPath_; }
    const std::string& baseClass() const override { return baseClass_; }
    int frameCount() const override { return int(frames_.size()); }
    std::string frameLabel(int frame) const override { return frameAt(frame).label; }
    const std::vector<LayoutChild>& children(int frame) const override { return frameAt(frame).children; }
    bool hasDecoration(int frame) const override { return frameAt(frame).hasDecoration; }
    const std::vector<LayoutFilter>& filters() const override { return filters_; }

    Rect bounds(int frame) const override {
        const Frame& shown = frameAt(frame);
        if (!shown.bounds) shown.bounds = svg::frameBounds(*file_, node_, clamped(frame));
        return *shown.bounds;
    }

    void draw(Bitmap& into, int frame, const Matrix& place, bool withChildren) const override {
        if (!withChildren && !hasDecoration(frame)) return;
        svg::Drawing(*file_, node_, clamped(frame), withChildren, true).render(into, place, file_->path());
    }
    std::string svg(int frame) const override { return svg::Drawing(*file_, node_, clamped(frame), true, false).svg(); }

    // Calls `keep` for each part that is slow to render, in this layout and in its nested layouts from the same file.
    void forEachSlowPart(const svg::Drawing::SavePicture& keep) const {
        for (int frame = 0; frame < frameCount(); ++frame) {
            if (hasDecoration(frame)) svg::Drawing(*file_, node_, frame, false, true).forEachSlowPart(keep);
            for (const LayoutChild& child : children(frame))
                if (const auto* inner = dynamic_cast<const SvgLayout*>(child.layout.get()); inner && inner->file_ == file_)
                    inner->forEachSlowPart(keep);
        }
    }

private:
    struct Frame {
        std::string label;
        std::vector<LayoutChild> children;
        bool hasDecoration = false;
        mutable std::optional<Rect> bounds;
    };

    int clamped(int frame) const { return std::clamp(frame, 0, frameCount() - 1); }
    const Frame& frameAt(int frame) const { return frames_[std::size_t(clamped(frame))]; }
    bool isGroup() const { return std::string_view(node_.name()) == "svg" || std::string_view(node_.name()) == "g"; }

    void gatherChildren(Frame& frame, const std::vector<pugi::xml_node>& nodes, const Matrix& outer) {
        for (const auto node : nodes) {
            if (node.type() != pugi::node_element || svg::isDefinition(node)) continue;
            const Matrix place = outer * svg::transformOf(node);
            const std::string_view kind = node.name();
            if (const std::string name = svg::nameOf(node); !name.empty()) {
                if (auto child = readChild(node, name, place)) frame.children.push_back(std::move(*child));
            } else if (kind == "g" || kind == "a" || kind == "switch") {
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
        child.filters = layoutFilters(*file_, node);
        for (const auto attribute : node.attributes())
            if (const std::string_view key = attribute.name(); key.starts_with("data-"))
                child.attributes.emplace_back(key.substr(5), attribute.value());

        const std::string_view kind = node.name();
        if (const auto parts = svg::textParts(node))
            readText(child, node, parts, place);
        else if (kind == "rect")
            readPlaceholder(child, node, place);
        else if (!readNestedLayout(child, node, place))
            return {};
        if (const auto own = node.attribute("data-class")) child.classPath = own.value();
        if (const auto own = node.attribute("data-base")) child.baseClass = own.value();
        return child;
    }

    static void setPlacement(LayoutChild& child, const Placement& p) {
        child.x = p.x, child.y = p.y, child.scaleX = p.scaleX, child.scaleY = p.scaleY, child.rotation = p.rotation;
    }

    // Reads the position, scale and size of a placeholder. The child's `width` and `height` already include the scale.
    static void readPlaceholder(LayoutChild& child, pugi::xml_node rect, const Matrix& place) {
        child.kind = LayoutChild::Kind::Placeholder;
        child.classPath = "PlaceHolder";
        const Placement p = placementOf(place, {svg::numberProperty(rect, "x"), svg::numberProperty(rect, "y")});
        setPlacement(child, p);
        child.width = svg::numberProperty(rect, "width") * std::abs(p.scaleX);
        child.height = svg::numberProperty(rect, "height") * std::abs(p.scaleY);
    }

    bool readNestedLayout(LayoutChild& child, pugi::xml_node node, const Matrix& place) {
        child.kind = LayoutChild::Kind::Nested;
        if (std::string_view(node.name()) == "image") {
            const std::string path = svg::linkedPath(*file_, node);
            const svg::FilePtr linked = path.empty() ? nullptr : svg::File::open(path);
            child.layout = linked ? layoutOf(linked) : nullptr;
            if (!child.layout) {
                log::error("{}: \"{}\" links \"{}\", which cannot be used", file_->fileAndLineOf(node), child.name, path);
                return false;
            }
            setPlacement(child, placementOf(place * svg::linkedFileTransform(node, *linked)));
            child.classPath = child.layout->classPath();
        } else {
            // Different children may have the same name. They need different class paths, because their pictures are cached by
            // class path.
            const int before = ++nameCounts_[child.name];
            child.classPath = fmt::format("{}/{}{}", classPath_, child.name, before > 1 ? fmt::format("#{}", before) : "");
            if (const auto own = node.attribute("data-class")) child.classPath = own.value();
            child.layout = std::make_shared<SvgLayout>(file_, node, child.classPath);
            setPlacement(child, placementOf(place));
        }
        child.baseClass = child.layout->baseClass();
        const Rect area = child.layout->bounds(0);
        child.width = area.width * std::abs(child.scaleX), child.height = area.height * std::abs(child.scaleY);
        return true;
    }

    // Reads a text and the rectangle that is its box. If the SVG file scales the text, multiplies the font size by this scale, so
    // that `child` itself needs no scale.
    void readText(LayoutChild& child, pugi::xml_node node, const svg::TextParts& parts, const Matrix& outer) {
        child.kind = LayoutChild::Kind::Text;
        child.classPath = "TextField";
        const Matrix boxPlace = parts.box ? outer * svg::transformOf(parts.box) : outer;
        const Matrix textPlace = parts.box ? outer * svg::transformOf(parts.text) : outer;
        Rect box{svg::numberProperty(parts.box, "x"), svg::numberProperty(parts.box, "y"),
                 svg::numberProperty(parts.box, "width"), svg::numberProperty(parts.box, "height")};
        if (!parts.box) {
            log::warn("{}: the text \"{}\" has no box; put it into a group with a rectangle", file_->fileAndLineOf(node),
                      child.name);
            box = svg::frameBounds(*file_, parts.text, 0);
        }
        const Placement p = placementOf(boxPlace, {box.x, box.y});
        child.x = p.x, child.y = p.y, child.rotation = p.rotation;
        child.width = box.width * std::abs(p.scaleX), child.height = box.height * std::abs(p.scaleY);

        const double scale = placementOf(textPlace).scaleY;
        const auto value = [&](const char* name) { return svg::inheritedProperty(parts.text, name); };
        const auto length = [&](const char* name, double fallback) {
            const auto found = svg::parseNumbers(value(name));
            return found.empty() ? fallback : found.front() * scale;
        };
        TextFormat& format = child.format;
        std::string family = value("font-family").substr(0, value("font-family").find(','));
        std::erase_if(family, [](char c) { return c == '\'' || c == '"'; });
        format.font = family;
        format.size = length("font-size", 16 * scale);
        const std::string weight = value("font-weight");
        format.weight = weight == "bold" ? 700
                        : weight.empty() || weight == "normal"
                            ? 400
                            : int(svg::parseNumbers(weight).empty() ? 400 : svg::parseNumbers(weight)[0]);
        format.bold = format.weight >= 700;
        format.italic = value("font-style") == "italic";
        format.color = svg::parseColor(value("fill")).value_or(0);
        const std::string anchor = value("text-anchor");
        format.align = anchor == "middle" ? Align::Center : anchor == "end" ? Align::Right : Align::Left;
        readLines(child, parts, scale, box, boxPlace, textPlace);

        if (const auto stroke = svg::parseColor(value("stroke"))) {
            TextEffect outline;
            outline.kind = TextEffect::Kind::Outline;
            outline.color = *stroke;
            outline.blurX = outline.blurY = length("stroke-width", scale) / 2; // the letters cover the inner half of the stroke
            child.effects.push_back(outline);
        }
        for (const auto owner : {parts.text, node}) {
            if (owner == node && node == parts.text) continue;
            for (const svg::FilterEffect& effect :
                 svg::readFilterEffects(file_->referencedElement(svg::property(owner, "filter")))) {
                TextEffect scaled = effect;
                scaled.blurX *= scale, scaled.blurY *= scale, scaled.distance *= scale;
                child.effects.push_back(scaled);
            }
        }
    }

    // Reads the lines of the text in the drawing. Their positions define the line spacing and the vertical alignment of the text.
    static void readLines(LayoutChild& child, const svg::TextParts& parts, double scale, const Rect& box, const Matrix& boxPlace,
                          const Matrix& textPlace) {
        std::vector<double> baselines{svg::numberProperty(parts.text, "y")};
        std::string text;
        const auto read = [&](const auto& self, pugi::xml_node node) -> void {
            for (const auto part : node.children()) {
                if (part.type() == pugi::node_pcdata || part.type() == pugi::node_cdata) text += part.value();
                if (std::string_view(part.name()) != "tspan") continue;
                const double lower =
                    part.attribute("y") ? svg::numberProperty(part, "y") : baselines.back() + svg::numberProperty(part, "dy");
                if (lower != baselines.back() || (part.attribute("x") && !text.empty())) {
                    if (text.empty())
                        baselines.back() = lower;
                    else
                        text += '\n', baselines.push_back(lower);
                }
                self(self, part);
            }
        };
        read(read, parts.text);
        child.text = text;

        TextFormat& format = child.format;
        const double lines = double(baselines.size()), pitch = format.size * LineMetrics::lineHeight;
        if (baselines.size() > 1) format.extraLineSpacing = (baselines.back() - baselines.front()) * scale / (lines - 1) - pitch;
        if (!parts.box) return;
        const double first = textPlace.apply({0, baselines.front()}).y - boxPlace.apply({0, box.y}).y;
        const double room = child.height - lines * pitch - (lines - 1) * format.extraLineSpacing;
        const double share = room > 0 ? (first - format.size * LineMetrics::ascent) / room : 0.5;
        format.verticalAlign = share < 0.25 ? Align::Top : share > 0.75 ? Align::Bottom : Align::Center;
    }

    svg::FilePtr file_;
    pugi::xml_node node_;
    std::string classPath_, baseClass_;
    std::vector<Frame> frames_;
    std::vector<LayoutFilter> filters_ = layoutFilters(*file_, node_);
    std::map<std::string, int> nameCounts_;
};

std::map<std::string, LayoutPtr, std::less<>>& loadedLayouts() {
    static std::map<std::string, LayoutPtr, std::less<>> layouts;
    return layouts;
}

LayoutPtr layoutOf(const svg::FilePtr& file) {
    static std::vector<const svg::File*> open; // files that are being read now, to detect a layout that contains itself
    const std::string classPath = classPathOf(file->path());
    if (const auto known = loadedLayouts().find(classPath); known != loadedLayouts().end()) return known->second;
    if (std::ranges::find(open, file.get()) != open.end()) return {};
    open.push_back(file.get());
    const auto layout = std::make_shared<SvgLayout>(file, file->root(), classPath);
    open.pop_back();
    return loadedLayouts()[classPath] = layout;
}

std::string filePathOf(std::string_view classPath) {
    std::string path(classPath);
    if (const auto colons = path.find("::"); colons != std::string::npos) path.replace(colons, 2, "/");
    if (path.empty() || path.starts_with('/') || path.find("..") != std::string::npos) return {};
    return layoutFolder() + "/" + path + ".svg";
}

std::vector<std::function<void()>>& cacheClearedActions() {
    static std::vector<std::function<void()>> actions;
    return actions;
}

} // namespace

LayoutPtr loadLayout(std::string_view classPath) {
    if (const auto known = loadedLayouts().find(classPath); known != loadedLayouts().end()) return known->second;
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
    svg::setPrerenderedFolder(prerenderedFolder(layoutFolder()));
    clearLayoutCache();
}

void clearLayoutCache() {
    loadedLayouts().clear();
    svg::File::clearCache();
    for (const auto& action : cacheClearedActions()) action();
}

void onLayoutCacheCleared(std::function<void()> action) { cacheClearedActions().push_back(std::move(action)); }

int prerenderSlowParts(bool anew) {
    Files ready(prerenderedFolder(layoutFolder()));
    int drawn = 0;
    std::set<std::string> names;
    const auto keep = [&](const std::string& name, const std::function<Bitmap()>& draw) {
        if (name.empty() || !names.insert(name).second || (!anew && ready.exists(name))) return;
        if (!ready.write(name, draw().png())) throw std::runtime_error("A picture for layouts cannot be written");
        ++drawn;
    };

    std::vector<svg::FilePtr> layouts;
    std::error_code error;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(layoutFolder(), error))
        if (const auto file = entry.path().extension() == ".svg" ? svg::File::open(entry.path().string()) : nullptr)
            layouts.push_back(file);
    // Render the linked drawings first, so that the layouts that contain a linked drawing can reuse its finished picture.
    const auto keepLinked = [&](const auto& self, const svg::File& file, pugi::xml_node node) -> void {
        if (std::string_view(node.name()) == "image")
            if (const svg::FilePtr linked = svg::File::open(svg::linkedPath(file, node)))
                keep(svg::prerenderedPictureName(*linked), [&] { return svg::renderPicture(*linked); });
        for (const auto child : node.children()) self(self, file, child);
    };
    for (const auto& file : layouts) keepLinked(keepLinked, *file, file->root());
    for (const auto& file : layouts)
        if (const auto layout = std::dynamic_pointer_cast<const SvgLayout>(layoutOf(file))) layout->forEachSlowPart(keep);

    for (const std::string& old : ready.list(""))
        if (!names.contains(old)) ready.remove(old);
    return drawn;
}

} // namespace rt
