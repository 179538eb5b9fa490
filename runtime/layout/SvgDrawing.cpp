#include "runtime/layout/SvgDrawing.h"

#include "runtime/data/Digest.h"
#include "runtime/data/Log.h"
#include "runtime/data/Xml.h"
#include "runtime/gpu/Cairo.h"
#include "runtime/layout/SvgBounds.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <iterator>
#include <librsvg/rsvg.h>
#include <map>
#include <set>

namespace rt::svg {

namespace {

// Up to this scale, the game shows the pictures that the asset compiler has rendered from the SVG drawings. At a larger scale,
// these pictures would look blurred.
constexpr double maxPrerenderedScale = 1.05;
constexpr std::size_t maxPrerenderedBytes = std::size_t(24) << 20;

std::string& prerenderedFolder() {
    static std::string folder;
    return folder;
}

Rect expandedToWholePixels(const Rect& area) {
    const double x = std::floor(area.x) - 1, y = std::floor(area.y) - 1;
    return {x, y, std::ceil(area.right()) + 1 - x, std::ceil(area.bottom()) + 1 - y};
}

std::shared_ptr<const Bitmap> findPrerenderedPicture(const std::string& name) {
    static std::map<std::string, std::shared_ptr<const Bitmap>> known;
    static std::size_t bytes = 0;
    if (name.empty() || prerenderedFolder().empty()) return {};
    if (const auto found = known.find(name); found != known.end()) return found->second;
    std::ifstream stream(prerenderedFolder() + "/" + name, std::ios::binary);
    if (!stream) return {};
    auto decoded = decodePicture(std::string(std::istreambuf_iterator<char>(stream), {}));
    if (!decoded) return {};
    if (bytes > maxPrerenderedBytes) known.clear(), bytes = 0;
    bytes += std::size_t(decoded->width()) * std::size_t(decoded->height()) * 4;
    return known[name] = std::make_shared<const Bitmap>(std::move(*decoded));
}

// Properties that an element inherits from its parent, with their default values.
constexpr std::pair<const char*, const char*> inheritedProperties[] = {
    {"fill", "#000"},       {"fill-opacity", "1"},      {"fill-rule", "nonzero"},     {"stroke", "none"},
    {"stroke-width", "1"},  {"stroke-opacity", "1"},    {"stroke-linecap", "butt"},   {"stroke-linejoin", "miter"},
    {"font-size", "16"},    {"stroke-miterlimit", "4"}, {"stroke-dasharray", "none"}, {"font-family", "serif"},
    {"font-weight", "400"}, {"font-style", "normal"},   {"text-anchor", "start"},     {"letter-spacing", "0"},
};

double scaleOf(const Matrix& m) { return std::max(std::hypot(m.a, m.b), std::hypot(m.c, m.d)); }

bool isInsideDefinition(pugi::xml_node node) {
    for (; node; node = node.parent())
        if (isDefinition(node)) return true;
    return false;
}

bool isMetadata(pugi::xml_node node) {
    static constexpr std::string_view notes[] = {"title", "desc", "metadata", "style"};
    const std::string_view kind = node.name();
    return std::ranges::find(notes, kind) != std::end(notes) || kind.find(':') != std::string_view::npos;
}

} // namespace

class Composer {
public:
    Composer(Drawing& drawing, bool withChildren, bool ready)
        : drawing_(drawing), withChildren_(withChildren), usePrerendered_(ready) {}

    // Adds a layout to the drawing. `node` is the layout's SVG element: the root of the file, or an element inside the file.
    // Ignores the transform attribute of `node`, which only says where the parent shows the layout.
    void addLayout(const File& file, pugi::xml_node node, int frame) {
        const std::string_view kind = node.name();
        if (kind == "svg" && usePrerendered_ && canSplitDocumentHere() && scaleOf(currentMatrix()) <= maxPrerenderedScale)
            if (auto picture = findPrerenderedPicture(prerenderedPictureName(file))) return addPicture(file, std::move(picture));

        files_.push_back(&file);
        addDefinitions(file);
        std::string surroundings = "<g";
        for (const auto& [name, initial] : inheritedProperties) {
            const std::string value = inheritedProperty(node.parent(), name);
            surroundings += fmt::format(" {}=\"{}\"", name, xml::escape(value.empty() ? initial : withIdPrefixes(file, value)));
        }
        openGroup(surroundings + ">", {});
        if (kind == "svg" || kind == "g") {
            openGroup("<g" +
                          attributeText(file, node,
                                        {"transform", "display", "x", "y", "width", "height", "viewBox", "preserveAspectRatio",
                                         "version"}) +
                          ">",
                      {});
            addContents(file, node, frame);
            closeGroup();
        } else {
            addElement(file, node, {"transform", "display"});
        }
        closeGroup();
        files_.pop_back();
    }

    void finish() {
        if (hasContent_) drawing_.parts_.push_back({std::move(out_), {}, {}});
    }

private:
    using Names = std::vector<std::string_view>;
    struct Group {
        std::string tag;
        Matrix matrix;       // converts the units of the group's content to the units of the whole drawing
        bool withoutEffects; // true: neither the group nor its parents have effects such as opacity or filters
    };

    Matrix currentMatrix() const { return groups_.empty() ? Matrix() : groups_.back().matrix; }
    bool canSplitDocumentHere() const { return unsplittableDepth_ == 0 && (groups_.empty() || groups_.back().withoutEffects); }

    void openGroup(std::string tag, const Matrix& move) {
        static constexpr std::string_view changes[] = {
            " opacity=", " filter=", " clip-path=", " mask=", " display=", " visibility=", " style="};
        const bool plain =
            std::ranges::none_of(changes, [&](std::string_view change) { return tag.find(change) != std::string::npos; });
        const Group outer = groups_.empty() ? Group{{}, {}, true} : groups_.back();
        out_ += tag;
        groups_.push_back({std::move(tag), outer.matrix * move, outer.withoutEffects && plain});
    }

    void closeGroup() {
        out_ += "</g>";
        groups_.pop_back();
    }

    // Adds a rendered picture. To keep the drawing order, ends the current SVG document and starts a new SVG document after the
    // picture.
    void addPicture(const File& file, std::shared_ptr<const Bitmap> picture) {
        if (hasContent_) {
            for (std::size_t i = 0; i < groups_.size(); ++i) out_ += "</g>";
            drawing_.parts_.push_back({std::move(out_), {}, {}});
            out_.clear();
            filesWithAddedDefinitions_.clear();
            for (const File* around : files_) addDefinitions(*around);
            for (const Group& group : groups_) out_ += group.tag;
            hasContent_ = false;
        }
        const Rect area = expandedToWholePixels(frameBounds(file, file.root(), 0));
        drawing_.parts_.push_back({{}, std::move(picture), currentMatrix() * Matrix{1, 0, 0, 1, area.x, area.y}});
    }

    static std::string withIdPrefixes(const File& file, std::string value) {
        const std::string mark = "#" + file.idPrefix();
        for (auto at = value.find("url("); at != std::string::npos; at = value.find("url(", at + 4))
            if (const auto hash = value.find('#', at); hash != std::string::npos && hash <= at + 5) value.replace(hash, 1, mark);
        return value;
    }

    std::string attributeText(const File& file, pugi::xml_node node, const Names& except = {}) const {
        const auto leftOut = [&](std::string_view name) { return std::ranges::find(except, name) != except.end(); };
        std::string all;
        for (const auto attribute : node.attributes()) {
            const std::string_view name = attribute.name();
            const bool link = name == "href" || name == "xlink:href";
            if (leftOut(name) || name.starts_with("data-") || name.starts_with("xmlns")) continue;
            if (name.find(':') != std::string_view::npos && !link && name != "xml:space") continue;
            std::string value = attribute.value();
            if (name == "id")
                value = copyDepth_ > 0 ? std::string() : file.idPrefix() + value;
            else if (link && value.starts_with('#'))
                value = "#" + file.idPrefix() + value.substr(1);
            else
                value = withIdPrefixes(file, std::move(value));
            // The drawing program hides all frames except the selected frame. Make the requested frame visible.
            if (name == "style" && leftOut("display")) value += ";display:inline";
            if (!value.empty()) all += fmt::format(" {}=\"{}\"", name, xml::escape(value));
        }
        return all;
    }

    // Adds the gradients, filters and other definitions of a file to the current SVG document, unless the document already
    // contains them.
    void addDefinitions(const File& file) {
        if (!filesWithAddedDefinitions_.insert(&file).second) return;
        ++unsplittableDepth_;
        const bool drawn = hasContent_;
        out_ += "<defs>";
        const auto gather = [&](const auto& self, pugi::xml_node node) -> void {
            for (const auto child : node.children()) {
                if (child.type() != pugi::node_element) continue;
                if (!isDefinition(child))
                    self(self, child);
                else if (!isMetadata(child))
                    addElement(file, child);
            }
        };
        gather(gather, file.root());
        out_ += "</defs>";
        hasContent_ = drawn;
        --unsplittableDepth_;
    }

    void addContents(const File& file, pugi::xml_node layout, int frame) {
        for (const auto node : elementsOnFrame(layout, frame)) {
            if (isFrame(node))
                addElement(file, node, {"display"});
            else
                addChild(file, node);
        }
    }

    // Adds an element of the visible drawing. Ignores definitions, for example filters and masks. Use addElement() for the parts
    // of a definition.
    void addChild(const File& file, pugi::xml_node node) {
        if (node.type() == pugi::node_element && isDefinition(node)) return;
        const bool named = !nameOf(node).empty();
        // Placeholders (rectangles) are never drawn. Other named children are drawn only if `withChildren_` is true.
        if (named && (!withChildren_ || std::string_view(node.name()) == "rect")) return;
        if (named && std::string_view(node.name()) == "g" && !textParts(node)) {
            openGroup("<g" + attributeText(file, node) + ">", transformOf(node));
            addContents(file, node, 0);
            closeGroup();
        } else {
            addElement(file, node);
        }
    }

    void addElement(const File& file, pugi::xml_node node, const Names& except = {}) {
        if (node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata) out_ += xml::escape(node.value());
        if (node.type() != pugi::node_element || depth_ > 40) return;
        ++depth_;
        const std::string_view kind = node.name();
        if (kind == "image")
            addLinkedDrawing(file, node, except);
        else if (kind == "g")
            addGroup(file, node, except);
        else if (kind != "use" || !copyUsedElement(file, node, except))
            addShape(file, node, except);
        --depth_;
    }

    void addGroup(const File& file, pugi::xml_node node, const Names& except) {
        openGroup("<g" + attributeText(file, node, except) + ">", transformOf(node));
        addChildren(file, node);
        closeGroup();
    }

    void addShape(const File& file, pugi::xml_node node, const Names& except) {
        out_ += fmt::format("<{}{}>", node.name(), attributeText(file, node, except));
        hasContent_ = true;
        ++unsplittableDepth_;
        addChildren(file, node);
        --unsplittableDepth_;
        out_ += fmt::format("</{}>", node.name());
    }

    void addChildren(const File& file, pugi::xml_node node) {
        const bool definition = isInsideDefinition(node);
        for (const auto inner : node.children()) {
            if (!definition)
                addChild(file, inner);
            else if (!isMetadata(inner))
                addElement(file, inner);
        }
    }

    // Replaces a <use> element with a copy of the element to which it refers. A reference would not always work: the drawing may
    // show only a part of the file, and the other element may be in another part.
    bool copyUsedElement(const File& file, pugi::xml_node use, const Names& except) {
        const auto href = use.attribute("href") ? use.attribute("href") : use.attribute("xlink:href");
        const auto target = file.referencedElement(href.value());
        if (!target || isInsideDefinition(target)) return false;
        if (++useElementCount_ > maxUseElements) {
            if (useElementCount_ == maxUseElements + 1)
                log::error("{}: too many <use> elements; does a drawing use itself?", file.fileAndLineOf(use));
            return true;
        }
        openTwoGroups(file, use, except, {1, 0, 0, 1, numberProperty(use, "x"), numberProperty(use, "y")});
        ++copyDepth_;
        addElement(file, target, {"display"});
        --copyDepth_;
        closeGroup();
        closeGroup();
        return true;
    }

    void addLinkedDrawing(const File& file, pugi::xml_node image, const Names& except) {
        const std::string path = linkedPath(file, image);
        const FilePtr linked = path.empty() ? nullptr : File::open(path);
        if (!linked) return log::error("{}: the linked drawing \"{}\" cannot be shown", file.fileAndLineOf(image), path);
        openTwoGroups(file, image, except, linkedFileTransform(image, *linked));
        addLayout(*linked, linked->root(), 0);
        closeGroup();
        closeGroup();
    }

    void openTwoGroups(const File& file, pugi::xml_node node, Names except, const Matrix& m) {
        const Matrix own = std::ranges::find(except, "transform") == except.end() ? transformOf(node) : Matrix();
        except.insert(except.end(), {"x", "y", "width", "height", "href", "xlink:href", "preserveAspectRatio"});
        openGroup("<g" + attributeText(file, node, except) + ">", own);
        openGroup(fmt::format("<g transform=\"matrix({} {} {} {} {} {})\">", m.a, m.b, m.c, m.d, m.tx, m.ty), m);
    }

    Drawing& drawing_;
    std::string out_;
    std::vector<Group> groups_;
    std::vector<const File*> files_;
    std::set<const File*> filesWithAddedDefinitions_;
    bool withChildren_;
    bool usePrerendered_;
    bool hasContent_ = false;   // true if the current SVG document has visible content
    int unsplittableDepth_ = 0; // above 0 while writing an element that must stay in one SVG document, such as <defs>
    int copyDepth_ = 0;         // above 0 while an element is copied for <use>; the copy gets no ids, because ids must be unique
    int depth_ = 0, useElementCount_ = 0; // these counters stop the recursion if a drawing contains itself
};

Drawing::Drawing(const File& file, pugi::xml_node layout, int frame, bool withChildren, bool ready)
    : area_(expandedToWholePixels(frameBounds(file, layout, frame))), usePrerendered_(ready) {
    Composer composer(*this, withChildren, ready);
    composer.addLayout(file, layout, frame);
    composer.finish();
}

std::string Drawing::svgDocument(const Part& part) const {
    return fmt::format(
        "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" width=\"{}\" height=\"{}\" "
        "viewBox=\"{} {} {} {}\">{}</svg>",
        area_.width, area_.height, area_.x, area_.y, area_.width, area_.height, part.svg);
}

std::string Drawing::svg() const { return svgDocument(parts_.empty() ? Part() : parts_.front()); }

namespace {

bool isSlowToRender(std::string_view svg) {
    return svg.find(" filter=\"") != std::string_view::npos || svg.find("filter:url") != std::string_view::npos;
}

void renderSvg(Bitmap& into, const std::string& svg, const Rect& area, const Matrix& place, const std::string& name) {
    GError* error = nullptr;
    const std::unique_ptr<RsvgHandle, ink::Release<g_object_unref>> handle(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(svg.data()), svg.size(), &error));
    if (handle) {
        const ink::Context cr = ink::contextOn(into);
        const cairo_matrix_t matrix = ink::cairoMatrix(place);
        cairo_transform(cr.get(), &matrix);
        const RsvgRectangle viewport{area.x, area.y, area.width, area.height};
        rsvg_handle_render_document(handle.get(), cr.get(), &viewport, &error);
    }
    if (error) log::error("{} cannot be drawn: {}", name, error->message);
    g_clear_error(&error);
}

} // namespace

void Drawing::render(Bitmap& into, const Matrix& place, const std::string& name) const {
    if (place.isSingular()) return;
    for (const Part& part : parts_) {
        if (part.picture) {
            into.draw(*part.picture, place * part.matrix);
            continue;
        }
        const std::string svg = svgDocument(part);
        const bool ready = usePrerendered_ && isSlowToRender(svg) && scaleOf(place) <= maxPrerenderedScale;
        if (const auto picture = ready ? findPrerenderedPicture(md5(svg) + ".png") : nullptr)
            into.draw(*picture, place * Matrix{1, 0, 0, 1, area_.x, area_.y});
        else
            renderSvg(into, svg, area_, place, name);
    }
}

void Drawing::forEachSlowPart(const SavePicture& keep) const {
    for (const Part& part : parts_) {
        const std::string svg = part.picture ? std::string() : svgDocument(part);
        if (!isSlowToRender(svg)) continue;
        const std::string name = md5(svg) + ".png";
        keep(name, [&] {
            Bitmap picture(int(area_.width), int(area_.height));
            renderSvg(picture, svg, area_, {1, 0, 0, 1, -area_.x, -area_.y}, name);
            return picture;
        });
    }
}

void setPrerenderedFolder(std::string folder) { prerenderedFolder() = std::move(folder); }

std::string prerenderedPictureName(const File& file) {
    const std::string_view text = file.source();
    const auto has = [&](std::string_view part) { return text.find(part) != std::string_view::npos; };
    return has("<filter") && !has("<image") && !has("inkscape:") ? md5(text) + ".png" : std::string();
}

Bitmap renderPicture(const File& file) {
    const Rect area = expandedToWholePixels(frameBounds(file, file.root(), 0));
    Bitmap picture(int(area.width), int(area.height));
    Drawing(file, file.root(), 0, true, false).render(picture, {1, 0, 0, 1, -area.x, -area.y}, file.path());
    return picture;
}

} // namespace rt::svg
