#include "runtime/layout/SvgDrawing.h"

#include "runtime/data/Digest.h"
#include "runtime/data/Log.h"
#include "runtime/data/Xml.h"
#include "runtime/gpu/Cairo.h"
#include "runtime/layout/SvgBounds.h"
#include "runtime/store/Files.h"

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
    static std::string folder = programFiles().rootFolder() + "/drawn";
    return folder;
}

Rect expandedToWholePixels(const Rect& area) { // with one more pixel on each side
    const double x = std::floor(area.x) - 1, y = std::floor(area.y) - 1;
    return {x, y, std::ceil(area.right()) + 1 - x, std::ceil(area.bottom()) + 1 - y};
}

// Returns a picture that was rendered before the game was started; null: there is no such picture. Some drawings would take too
// long to render in the game, for example because they have soft shadows. The asset compiler, a tool of this project, saves them
// as pictures. `name` is the picture's file name.
std::shared_ptr<const Bitmap> findPrerenderedPicture(const std::string& name) {
    // The pictures that are already loaded, by name.
    static std::map<std::string, std::shared_ptr<const Bitmap>> cache;
    static std::size_t cachedBytes = 0;

    if (name.empty()) return {};
    if (const auto cached = cache.find(name); cached != cache.end()) return cached->second; // already loaded

    // Load the picture from its file.
    std::ifstream stream(prerenderedFolder() + "/" + name, std::ios::binary);
    if (!stream) return {};
    auto bitmap = decodePicture(std::string(std::istreambuf_iterator<char>(stream), {}));
    if (!bitmap) return {};

    // Put the picture into the cache. If the cache already contains more than 24 MB, empty it first.
    if (cachedBytes > maxPrerenderedBytes) {
        cache.clear();
        cachedBytes = 0;
    }
    cachedBytes += std::size_t(bitmap->width()) * std::size_t(bitmap->height()) * sizeof(std::uint32_t);
    const auto picture = std::make_shared<const Bitmap>(std::move(*bitmap));
    cache[name] = picture;
    return picture;
}

// Properties that an element inherits from its parent.
struct InheritedProperty {
    const char* name;
    const char* defaultValue;
};
constexpr InheritedProperty inheritedProperties[] = {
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
    static constexpr std::string_view kinds[] = {"title", "desc", "metadata", "style"};
    const std::string_view kind = node.name();
    return std::ranges::find(kinds, kind) != std::end(kinds) || kind.find(':') != std::string_view::npos;
}

} // namespace

// Writes the SVG documents of a drawing. Usually, a drawing is one document. If the drawing contains a prerendered picture, it
// has a document for everything behind the picture, and another document for everything in front of the picture.
class SvgComposer {
public:
    SvgComposer(Drawing& drawing, Drawing::Content content) : drawing_(drawing), content_(content) {}

    // Adds a layout to the drawing. `node` is the layout's SVG element: the root of the file, or an element inside the file.
    // Ignores the transform attribute of `node`, which only says where the parent shows the layout.
    void addLayout(const File& file, pugi::xml_node node, int frame) {
        const std::string_view kind = node.name();
        const bool isWholeFile = kind == "svg";
        if (isWholeFile && canInsertPicture()) {
            if (auto picture = findPrerenderedPicture(prerenderedPictureName(file))) {
                addPicture(file, std::move(picture));
                return;
            }
        }
        openFiles_.push_back(&file);
        addDefinitions(file);
        openSvgGroup("<g" + inheritedAttributes(file, node) + ">", {});
        if (isWholeFile || kind == "g") {
            const Names placementAttributes = {"transform",           "display", "x", "y", "width", "height", "viewBox",
                                               "preserveAspectRatio", "version"};
            openSvgGroup("<g" + attributeText(file, node, placementAttributes) + ">", {});
            addContents(file, node, frame);
            closeSvgGroup();
        } else {
            addElement(file, node, {"transform", "display"});
        }
        closeSvgGroup();
        openFiles_.pop_back();
    }

    void finish() {
        if (hasContent_) drawing_.parts_.push_back({.svg = std::move(document_)});
    }

private:
    using Names = std::vector<std::string_view>;
    struct SvgGroup {
        std::string tag;
        Matrix matrix;       // converts the units of the group's content to the units of the whole drawing
        bool withoutEffects; // true: neither the group nor its parents have effects such as opacity or filters
    };

    Matrix currentMatrix() const { return groups_.empty() ? Matrix() : groups_.back().matrix; }
    // Returns true if a prerendered picture can replace a linked file at the current position. The SVG document is split at this
    // position, so the picture must not be inside an element that has to stay in one piece.
    bool canInsertPicture() const {
        const bool canSplitDocument = openUnsplittableElementCount_ == 0 && (groups_.empty() || groups_.back().withoutEffects);
        return drawing_.pictureMode_ == Drawing::PictureMode::Prerendered && canSplitDocument &&
               scaleOf(currentMatrix()) <= maxPrerenderedScale;
    }

    // Opens a group. `tag` is the whole tag, such as "<g fill="red">". `matrix` must correspond to the tag's transform attribute.
    void openSvgGroup(std::string tag, const Matrix& matrix) {
        static constexpr std::string_view effectAttributes[] = {
            " opacity=", " filter=", " clip-path=", " mask=", " display=", " visibility=", " style="};
        const bool hasEffects = std::ranges::any_of(
            effectAttributes, [&](std::string_view attribute) { return tag.find(attribute) != std::string::npos; });
        const bool parentsHaveEffects = !groups_.empty() && !groups_.back().withoutEffects;
        document_ += tag;
        groups_.push_back({std::move(tag), currentMatrix() * matrix, !parentsHaveEffects && !hasEffects});
    }

    void closeSvgGroup() {
        document_ += "</g>";
        groups_.pop_back();
    }

    // Adds a rendered picture. To keep the drawing order, ends the current SVG document and starts a new SVG document after the
    // picture.
    void addPicture(const File& file, std::shared_ptr<const Bitmap> picture) {
        if (hasContent_) {
            for (std::size_t i = 0; i < groups_.size(); ++i) document_ += "</g>";
            drawing_.parts_.push_back({.svg = std::move(document_)});
            document_.clear();
            addedDefinitionFiles_.clear();
            for (const File* openFile : openFiles_) addDefinitions(*openFile);
            for (const SvgGroup& group : groups_) document_ += group.tag;
            hasContent_ = false;
        }
        const Rect area = expandedToWholePixels(frameBounds(file, file.root(), 0));
        const Matrix pictureMatrix = currentMatrix() * Matrix{1, 0, 0, 1, area.x, area.y};
        drawing_.parts_.push_back({.svg = {}, .picture = std::move(picture), .pictureMatrix = pictureMatrix});
    }

    // Returns the properties that `node` inherits from its parents, because the document does not contain these parents.
    static std::string inheritedAttributes(const File& file, pugi::xml_node node) {
        std::string attributes;
        for (const auto& [name, defaultValue] : inheritedProperties) {
            const std::string value = inheritedProperty(node.parent(), name);
            attributes +=
                fmt::format(" {}=\"{}\"", name, xml::escape(value.empty() ? defaultValue : withIdPrefixes(file, value)));
        }
        return attributes;
    }

    // Adds the file's id prefix to each reference in `value`, such as "url(#glow)". See File::idPrefix().
    static std::string withIdPrefixes(const File& file, std::string value) {
        constexpr std::string_view start = "url(";
        for (auto reference = value.find(start); reference != value.npos;
             reference = value.find(start, reference + start.size())) {
            const auto hash = value.find('#', reference);
            const std::size_t maxHash = reference + start.size() + 1; // there may be a quotation mark before the "#"
            if (hash <= maxHash) value.insert(hash + 1, file.idPrefix());
        }
        return value;
    }

    // Returns the element's attributes as text, without the attributes in `except` and the attributes that only the game or the
    // drawing program needs.
    std::string attributeText(const File& file, pugi::xml_node node, const Names& except = {}) const {
        const auto isExcepted = [&](std::string_view name) { return std::ranges::find(except, name) != except.end(); };
        std::string text;
        for (const auto attribute : node.attributes()) {
            const std::string_view name = attribute.name();
            const bool isLink = name == "href" || name == "xlink:href";
            const bool isForDrawingProgram = name.find(':') != std::string_view::npos && !isLink && name != "xml:space";
            if (isExcepted(name) || name.starts_with("data-") || name.starts_with("xmlns") || isForDrawingProgram) continue;
            std::string value = attribute.value();
            const bool isCopy = copyDepth_ > 0; // a copy gets no id, because ids must be unique
            if (name == "id")
                value = isCopy ? std::string() : file.idPrefix() + value;
            else if (isLink && value.starts_with('#'))
                value = "#" + file.idPrefix() + value.substr(1);
            else
                value = withIdPrefixes(file, std::move(value));
            // The drawing program hides all frames except the selected frame. Make the requested frame visible.
            if (name == "style" && isExcepted("display")) value += ";display:inline";
            if (!value.empty()) text += fmt::format(" {}=\"{}\"", name, xml::escape(value));
        }
        return text;
    }

    // Adds the gradients, filters and other definitions of a file to the current SVG document, unless the document already
    // contains them.
    void addDefinitions(const File& file) {
        const bool isNew = addedDefinitionFiles_.insert(&file).second;
        if (!isNew) return;
        const bool hadContent = hasContent_;
        ++openUnsplittableElementCount_;
        document_ += "<defs>";
        addDefinitionsInside(file, file.root());
        document_ += "</defs>";
        --openUnsplittableElementCount_;
        hasContent_ = hadContent; // definitions are not visible
    }

    void addDefinitionsInside(const File& file, pugi::xml_node node) {
        for (const auto child : node.children()) {
            if (child.type() != pugi::node_element) continue;
            if (!isDefinition(child))
                addDefinitionsInside(file, child);
            else if (!isMetadata(child))
                addElement(file, child);
        }
    }

    void addContents(const File& file, pugi::xml_node layout, int frame) {
        for (const auto node : elementsOnFrame(layout, frame)) {
            if (isFrame(node))
                addElement(file, node, {"display"}); // without this attribute, because it hides all frames except one
            else
                addVisibleElement(file, node);
        }
    }

    // Adds an element of the visible drawing. Ignores definitions, for example filters and masks. Use addElement() for the parts
    // of a definition.
    void addVisibleElement(const File& file, pugi::xml_node node) {
        if (node.type() == pugi::node_element && isDefinition(node)) return;
        const bool hasName = !nameOf(node).empty();
        const std::string_view kind = node.name();
        const bool isPlaceholder = hasName && kind == "rect"; // a placeholder is never drawn
        if (isPlaceholder || (hasName && content_ == Drawing::Content::Decoration)) return;
        const bool isNestedLayout = hasName && kind == "g" && !findTextElements(node);
        if (isNestedLayout) {
            openSvgGroup("<g" + attributeText(file, node) + ">", transformOf(node));
            addContents(file, node, 0);
            closeSvgGroup();
        } else {
            addElement(file, node);
        }
    }

    void addElement(const File& file, pugi::xml_node node, const Names& except = {}) {
        if (node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata) document_ += xml::escape(node.value());
        if (node.type() != pugi::node_element || recursionDepth_ > maxDepth) return;
        ++recursionDepth_;
        const std::string_view kind = node.name();
        if (kind == "image")
            addLinkedDrawing(file, node, except);
        else if (kind == "g")
            addGroup(file, node, except);
        else if (const auto usedElement = elementToCopy(file, node))
            addCopy(file, node, usedElement, except);
        else
            addShape(file, node, except);
        --recursionDepth_;
    }

    void addGroup(const File& file, pugi::xml_node node, const Names& except) {
        openSvgGroup("<g" + attributeText(file, node, except) + ">", transformOf(node));
        addChildren(file, node);
        closeSvgGroup();
    }

    void addShape(const File& file, pugi::xml_node node, const Names& except) {
        document_ += fmt::format("<{}{}>", node.name(), attributeText(file, node, except));
        hasContent_ = true;
        ++openUnsplittableElementCount_;
        addChildren(file, node);
        --openUnsplittableElementCount_;
        document_ += fmt::format("</{}>", node.name());
    }

    void addChildren(const File& file, pugi::xml_node node) {
        const bool isDefinitionPart = isInsideDefinition(node);
        for (const auto child : node.children()) {
            if (!isDefinitionPart)
                addVisibleElement(file, child);
            else if (!isMetadata(child))
                addElement(file, child);
        }
    }

    // If `node` is a <use> element, returns the element to which it refers. Returns null if the <use> element must stay, because
    // it refers to a definition, which the SVG document contains anyway.
    static pugi::xml_node elementToCopy(const File& file, pugi::xml_node node) {
        if (std::string_view(node.name()) != "use") return {};
        const auto href = node.attribute("href") ? node.attribute("href") : node.attribute("xlink:href");
        const auto element = file.referencedElement(href.value());
        return isInsideDefinition(element) ? pugi::xml_node() : element;
    }

    // Replaces a <use> element with a copy of the element to which it refers. A reference would not always work: the drawing may
    // show only a part of the file, and the other element may be in another part.
    void addCopy(const File& file, pugi::xml_node use, pugi::xml_node usedElement, const Names& except) {
        ++resolvedReferenceCount_;
        if (resolvedReferenceCount_ == maxResolvedReferences + 1)
            log::error("{}: too many <use> elements; does a drawing use itself?", file.fileAndLineOf(use));
        if (resolvedReferenceCount_ > maxResolvedReferences) return;
        openNestedSvgGroups(file, use, except, {1, 0, 0, 1, numberProperty(use, "x"), numberProperty(use, "y")});
        ++copyDepth_;
        addElement(file, usedElement, {"display"});
        --copyDepth_;
        closeSvgGroup();
        closeSvgGroup();
    }

    void addLinkedDrawing(const File& file, pugi::xml_node image, const Names& except) {
        const std::string path = linkedPath(file, image);
        const FilePtr linked = path.empty() ? nullptr : File::open(path);
        if (!linked) {
            log::error("{}: the linked drawing \"{}\" cannot be shown", file.fileAndLineOf(image), path);
            return;
        }
        openNestedSvgGroups(file, image, except, linkedFileTransform(image, *linked));
        addLayout(*linked, linked->root(), 0);
        closeSvgGroup();
        closeSvgGroup();
    }

    // Opens the groups for an element that shows another drawing. The outer group has the attributes of `node`. The inner group
    // moves the other drawing to its place.
    void openNestedSvgGroups(const File& file, pugi::xml_node node, Names except, const Matrix& place) {
        const bool ignoresTransform = std::ranges::find(except, "transform") != except.end();
        except.insert(except.end(), {"x", "y", "width", "height", "href", "xlink:href", "preserveAspectRatio"});
        openSvgGroup("<g" + attributeText(file, node, except) + ">", ignoresTransform ? Matrix() : transformOf(node));
        openSvgGroup(
            fmt::format("<g transform=\"matrix({} {} {} {} {} {})\">", place.a, place.b, place.c, place.d, place.tx, place.ty),
            place);
    }

    static constexpr int maxDepth = 40;

    Drawing& drawing_;
    Drawing::Content content_;
    std::string document_;               // the current SVG document
    std::vector<SvgGroup> groups_;       // all groups that are open at the end of `document_`
    std::vector<const File*> openFiles_; // the files to which these groups belong
    std::set<const File*> addedDefinitionFiles_;
    bool hasContent_ = false;              // true if the current SVG document has visible content
    int openUnsplittableElementCount_ = 0; // above 0 while writing an element that must stay in one SVG document, such as <defs>
    int copyDepth_ = 0; // above 0 while an element is copied for <use>; the copy gets no ids, because ids must be unique
    int recursionDepth_ = 0, resolvedReferenceCount_ = 0; // these counters stop the recursion if a drawing contains itself
};

Drawing::Drawing(const File& file, pugi::xml_node layout, int frame, Content content, PictureMode pictures)
    : area_(expandedToWholePixels(frameBounds(file, layout, frame))), pictureMode_(pictures) {
    SvgComposer composer(*this, content);
    composer.addLayout(file, layout, frame);
    composer.finish();
}

std::string Drawing::svgDocument(const DrawingPart& part) const {
    return fmt::format(
        "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" width=\"{}\" height=\"{}\" "
        "viewBox=\"{} {} {} {}\">{}</svg>",
        area_.width, area_.height, area_.x, area_.y, area_.width, area_.height, part.svg);
}

std::string Drawing::svg() const { return svgDocument(parts_.empty() ? DrawingPart() : parts_.front()); }

namespace {

bool isSlowToRender(std::string_view svg) {
    return svg.find(" filter=\"") != std::string_view::npos || svg.find("filter:url") != std::string_view::npos;
}

// Draws an SVG document into a picture. Logs an error if this fails.
// - area: the position and size of the document, in the drawing's coordinates
// - place: converts the drawing's coordinates to pixels of the picture
// - name: the drawing's name for the error message
void renderSvg(Bitmap& into, const std::string& svg, const Rect& area, const Matrix& place, const std::string& name) {
    // Parse the document. If it is damaged, `handle` is null, and `error` contains the reason.
    GError* error = nullptr;
    const std::unique_ptr<RsvgHandle, ink::Release<g_object_unref>> handle(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(svg.data()), svg.size(), &error));

    if (handle) {
        // From here on, use the drawing's coordinates.
        const ink::Context cr = ink::contextOn(into);
        const cairo_matrix_t matrix = ink::cairoMatrix(place);
        cairo_transform(cr.get(), &matrix);

        // Draw the document into the rectangle `area`.
        const RsvgRectangle rectangle{area.x, area.y, area.width, area.height};
        rsvg_handle_render_document(handle.get(), cr.get(), &rectangle, &error);
    }

    if (error) log::error("{} cannot be drawn: {}", name, error->message);
    g_clear_error(&error); // frees the error, if there is one
}

} // namespace

// Draws this drawing into a picture.
// - place: converts the drawing's coordinates to pixels of the picture
// - name: the drawing's name for error messages
//
// The drawing consists of parts. Each part is one of these:
// - a picture that was loaded together with the drawing
// - SVG source that is quick to render
// - SVG source that is slow to render. The asset compiler, a tool of this project, has usually saved a PNG file of it.
void Drawing::render(Bitmap& into, const Matrix& place, const std::string& name) const {
    if (place.isSingular()) return; // the drawing has no width or no height

    // Draw the parts from back to front.
    for (const DrawingPart& part : parts_) {
        // If the part is a picture, only draw it. `pictureMatrix` is its place in the drawing.
        if (part.picture) {
            into.draw(*part.picture, place * part.pictureMatrix);
            continue;
        }

        // The part is SVG source. If it is slow to render, look for its PNG file. The name of this file is a checksum of the
        // source. At a large scale, the PNG file would look blurred, so do not use it then.
        const std::string svg = svgDocument(part);
        const bool canUsePicture =
            pictureMode_ == PictureMode::Prerendered && isSlowToRender(svg) && scaleOf(place) <= maxPrerenderedScale;
        const auto picture = canUsePicture ? findPrerenderedPicture(md5(svg) + ".png") : nullptr;

        // Draw the PNG file if there is one. It shows the rectangle `area_` of the drawing, so move it to the corner of this
        // rectangle. Without a PNG file, render the SVG source now.
        if (picture)
            into.draw(*picture, place * Matrix{1, 0, 0, 1, area_.x, area_.y});
        else
            renderSvg(into, svg, area_, place, name);
    }
}

// Returns the parts of this drawing that would take too long to render in the game, because they have effects such as soft
// shadows. The asset compiler renders these parts in advance, so that the game only has to load the finished pictures.
std::vector<Drawing::PartToPrerender> Drawing::partsToPrerender() const {
    std::vector<PartToPrerender> found;
    for (const DrawingPart& part : parts_) {
        const bool isRenderedAlready = part.picture != nullptr;
        if (isRenderedAlready) continue;
        const std::string svg = svgDocument(part);
        // The picture's name is a hash of the SVG source. The game later finds the picture by this name.
        if (isSlowToRender(svg)) found.push_back({.pictureName = md5(svg) + ".png", .svg = svg, .area = area_});
    }
    return found;
}

Bitmap Drawing::PartToPrerender::render() const {
    Bitmap picture(int(area.width), int(area.height));
    renderSvg(picture, svg, area, {1, 0, 0, 1, -area.x, -area.y}, pictureName);
    return picture;
}

void setPrerenderedFolder(std::string folder) { prerenderedFolder() = std::move(folder); }

// Returns the file name of the picture that the asset compiler renders from an SVG file; empty: it does not render this file. The
// asset compiler renders files that would take too long to render in the game.
std::string prerenderedPictureName(const File& file) {
    const std::string_view text = file.source();
    const auto has = [&](std::string_view part) { return text.find(part) != std::string_view::npos; };

    // Filters, such as soft shadows, take long to render.
    const bool isSlow = has("<filter");

    // The picture's name is a checksum of this file only. If a linked file changed, the name would stay the same, and the game
    // would show an old picture. So do not render files with links.
    const bool linksOtherFiles = has("<image");

    // The picture always shows the whole drawing. But the game may show a single frame, or may leave out the children that have a
    // name. So do not render files with frames or named children.
    const bool hasNamedChildrenOrFrames = has("inkscape:"); // the attributes that mark them begin with this prefix

    return isSlow && !linksOtherFiles && !hasNamedChildrenOrFrames ? md5(text) + ".png" : std::string();
}

Bitmap renderPicture(const File& file) {
    const Rect area = expandedToWholePixels(frameBounds(file, file.root(), 0));
    Bitmap picture(int(area.width), int(area.height));
    const Drawing drawing(file, file.root(), 0, Drawing::Content::Everything, Drawing::PictureMode::None);
    drawing.render(picture, {1, 0, 0, 1, -area.x, -area.y}, file.path());
    return picture;
}

} // namespace rt::svg
