#include "Drawing.h"

#include "Clip.h"
#include "runtime/gpu/Cairo.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <librsvg/rsvg.h>
#include <pugixml.hpp>
#include <regex>
#include <set>
#include <sstream>

namespace assetc {

namespace {

template <class Visit>
void forEachElement(pugi::xml_node node, const Visit& visit) {
    if (node.type() == pugi::node_element) visit(node);
    for (const auto child : node.children()) forEachElement(child, visit);
}

// Returns the ids of all elements to which an attribute refers, for example "skin" for the attribute fill="url(#skin)".
std::vector<std::string> referencedIds(const pugi::xml_attribute& attribute) {
    const std::string name = attribute.name(), value = attribute.value();
    if ((name == "href" || name == "xlink:href") && value.starts_with('#')) return {value.substr(1)};
    std::vector<std::string> ids;
    for (auto from = value.find("url(#"); from != std::string::npos; from = value.find("url(#", from + 1))
        ids.push_back(value.substr(from + 5, value.find(')', from) - from - 5));
    return ids;
}

template <class T>
using GObjectPtr = std::unique_ptr<T, rt::ink::Release<g_object_unref>>;

// Finds the first element that is nested too deeply. Such drawings are rejected, because recursive functions would overflow the
// stack.
struct NestingDepthChecker : pugi::xml_tree_walker {
    bool for_each(pugi::xml_node& node) override {
        constexpr int deepest = 200;
        if (depth() > deepest) tooDeepNode = node;
        return !tooDeepNode;
    }
    pugi::xml_node tooDeepNode;
};

// Converts an error message of the SVG renderer to the form "bug.svg:3: ...". The renderer writes the line number in two
// different ways.
std::string errorTextWithLine(const fs::path& file, const std::string& reason) {
    static const std::regex line(R"((?:on line (\d+) column \d+ of data|:(\d+):\d+): ([^\n]*))");
    std::smatch found;
    if (!std::regex_search(reason, found, line)) return fmt::format("{}: {}", file.string(), reason);
    return fmt::format("{}:{}: {}", file.string(), found[1].matched ? found[1].str() : found[2].str(), found[3].str());
}

// Opens an SVG drawing, so that it can be rendered. `source` is the text of the drawing, and `file` is the file from which it
// comes. Throws a Fault if the drawing is invalid.
GObjectPtr<RsvgHandle> openSvg(const fs::path& file, const std::string& source) {
    GError* error = nullptr;

    // Links in the drawing are relative to its file, so tell the SVG renderer where this file is.
    const GObjectPtr<GFile> base(g_file_new_for_path(fs::absolute(file).c_str()));

    // Open the drawing from its text.
    const GObjectPtr<GInputStream> stream(g_memory_input_stream_new_from_data(source.data(), gssize(source.size()), nullptr));
    GObjectPtr<RsvgHandle> handle(
        rsvg_handle_new_from_stream_sync(stream.get(), base.get(), RSVG_HANDLE_FLAGS_NONE, nullptr, &error));
    if (handle) return handle;

    // Report the error with the name of the file and the number of the line.
    const std::string reason = error->message;
    g_error_free(error);
    throw Fault(errorTextWithLine(file, reason));
}

} // namespace

void readDrawing(const fs::path& file, const std::string& source, pugi::xml_document& into) {
    const auto parsed = into.load_buffer(source.data(), source.size(), pugi::parse_default | pugi::parse_ws_pcdata_single);
    if (!parsed) throw Fault(fmt::format("{}: {}", fileAndLineOf(file, source, parsed.offset), parsed.description()));
    NestingDepthChecker depth;
    if (!into.traverse(depth))
        throw Fault(fmt::format("{}: nested too deeply", fileAndLineOf(file, source, depth.tooDeepNode.offset_debug())));
}

void throwIfDrawingIsInvalid(const fs::path& file, const std::string& source) {
    openSvg(file, source); // throws a Fault if the SVG renderer rejects the drawing
}

// Reads an SVG drawing from the folder art/, and checks it. Throws a Fault if the drawing contains a mistake.
Drawing::Drawing(const fs::path& file) : file_(file), source_(readFile(file)), document_(std::make_unique<pugi::xml_document>()) {
    // Parse the XML of the drawing. Then let the SVG renderer check the drawing too, because it finds more mistakes.
    readDrawing(file_, source_, *document_);
    throwIfDrawingIsInvalid(file_, source_);

    // Get the size of the drawing. The attribute `viewBox` contains four numbers: x, y, width and height. If the drawing has no
    // attribute `width` or `height`, use the size from `viewBox`.
    const pugi::xml_node root = document_->document_element();
    std::istringstream viewBox(root.attribute("viewBox").value());
    double x = 0, y = 0;
    viewBox >> x >> y >> width_ >> height_;
    width_ = root.attribute("width").as_double(width_);
    height_ = root.attribute("height").as_double(height_);

    // Reject the file if it is no SVG drawing, or if its size is missing or too large.
    if (std::string_view(root.name()) != "svg" || !(width_ > 0) || !(height_ > 0))
        throw Fault(fmt::format("{}: this is not an SVG drawing with a width and a height", fileAndLineAt(root.offset_debug())));
    constexpr double largest = 8192;
    if (width_ > largest || height_ > largest)
        throw Fault(
            fmt::format("{}: {:g} x {:g} is too large for a texture", fileAndLineAt(root.offset_debug()), width_, height_));

    // Check that all elements and files exist to which the drawing refers.
    checkForMissingParts();
}

Drawing::~Drawing() = default;

std::string Drawing::fileAndLineAt(std::ptrdiff_t offset) const { return fileAndLineOf(file_, source_, offset); }

// Throws a Fault if the drawing refers to a missing element or file. The renderer would silently leave out this part of the
// picture.
void Drawing::checkForMissingParts() const {
    // Collect the ids of all elements.
    std::set<std::string, std::less<>> ids;
    forEachElement(*document_, [&](pugi::xml_node node) { ids.insert(node.attribute("id").value()); });

    // Check all elements of the drawing.
    forEachElement(*document_, [&](pugi::xml_node node) {
        // An attribute can refer to another element. For example, fill="url(#skin)" refers to the element with the id "skin".
        for (const auto attribute : node.attributes())
            for (const std::string& id : referencedIds(attribute))
                if (!ids.contains(id))
                    throw Fault(
                        fmt::format("{}: there is no element with the id \"{}\"", fileAndLineAt(node.offset_debug()), id));

        // An element "image" shows another drawing. The link to this drawing is in the attribute `href` or `xlink:href`.
        if (std::string_view(node.name()) != "image") return;
        const std::string link = node.attribute(node.attribute("href") ? "href" : "xlink:href").value();
        if (link.find("..") != std::string::npos || !fs::is_regular_file(file_.parent_path() / link))
            throw Fault(fmt::format("{}: the linked drawing \"{}\" must exist, in this folder or below it",
                                    fileAndLineAt(node.offset_debug()), link));
    });
}

bool Drawing::hasGroup(const std::string& id) const {
    return bool(document_->find_node([&](pugi::xml_node node) { return id == node.attribute("id").value(); }));
}

rt::Bitmap Drawing::render(double scale) const { return render(scale, source_); }

// Draws one frame of an animation. A clip is an animation that moves, turns, scales and fades the groups of this drawing. `scale`
// is the number of pixels per game unit.
rt::Bitmap Drawing::render(double scale, const Clip& clip, int frame) const {
    // Change a copy of the drawing, because the original is needed for the other frames.
    pugi::xml_document posed;
    posed.reset(*document_);

    // Move and fade each group as the clip requires for this frame.
    forEachElement(posed, [&](pugi::xml_node node) {
        const Clip::Pose* pose = clip.pose(node.attribute("id").value(), frame);
        if (!pose) return; // the clip never changes this element

        // Sets an attribute of the element. Adds the attribute if it is missing.
        const auto set = [&](const char* name, const std::string& value) {
            (node.attribute(name) ? node.attribute(name) : node.append_attribute(name)).set_value(value.c_str());
        };

        // The element may already have a transformation and an opacity. Combine them with the values from the clip.
        set("transform", pose->transform + " " + node.attribute("transform").value());
        set("opacity", fmt::format("{}", node.attribute("opacity").as_double(1) * pose->opacity));
    });

    // Render the changed copy.
    std::ostringstream text;
    posed.save(text, "", pugi::format_raw);
    return render(scale, text.str());
}

// Draws `source`, which is the text of this drawing or of a changed copy. `scale` is the number of pixels per game unit.
rt::Bitmap Drawing::render(double scale, const std::string& source) const {
    const GObjectPtr<RsvgHandle> handle = openSvg(file_, source);

    // Create an empty picture. Its size is rounded up to whole pixels.
    const double width = width_ * scale, height = height_ * scale;
    constexpr double roundingError = 1e-6; // without this, 100.0000001 would become 101 pixels
    rt::Bitmap picture(int(std::ceil(width - roundingError)), int(std::ceil(height - roundingError)));

    // Draw into this picture.
    GError* error = nullptr;
    const rt::ink::Context context = rt::ink::contextOn(picture); // draws directly into `picture`
    const RsvgRectangle viewport{0, 0, width, height};
    if (!rsvg_handle_render_document(handle.get(), context.get(), &viewport, &error)) {
        const std::string reason = error->message;
        g_error_free(error);
        throw Fault(fmt::format("{}: {}", file_.string(), reason));
    }
    return picture;
}

} // namespace assetc
