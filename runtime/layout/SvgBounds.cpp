#include "runtime/layout/SvgBounds.h"

#include "runtime/display/TextLayout.h"
#include "runtime/gpu/Cairo.h"
#include "runtime/layout/SvgEffects.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace rt::svg {

std::string nameOf(pugi::xml_node node) {
    const std::string_view label = node.attribute("inkscape:label").value();
    // Ignore names like "instance1": drawing programs give them to elements that the artist has not named.
    return isFrame(node) || label.starts_with("instance") ? std::string() : std::string(label);
}

bool isFrame(pugi::xml_node node) { return std::string_view(node.attribute("inkscape:groupmode").value()) == "layer"; }

std::vector<pugi::xml_node> elementsOnFrame(pugi::xml_node layout, int frame) {
    std::vector<pugi::xml_node> nodes;
    for (const auto node : layout.children()) {
        if (isFrame(node) && frame-- != 0) continue;
        nodes.push_back(node);
    }
    return nodes;
}

TextParts textParts(pugi::xml_node node) {
    if (std::string_view(node.name()) == "text") return {{}, node};
    TextParts parts{node.child("rect"), node.child("text")};
    return std::string_view(node.name()) == "g" && parts.box && parts.text ? parts : TextParts{};
}

namespace {

// Converts an SVG path into a cairo path, so that cairo can measure it. librsvg would return too large bounds for rotated
// elements.
class PathReader {
public:
    PathReader(cairo_t* cr, const char* data) : cr_(cr), position_(data) {}

    void read() {
        char command = 0;
        while (skipSeparators()) {
            if (std::isalpha(static_cast<unsigned char>(*position_)))
                command = *position_++;
            else if (!command || std::toupper(command) == 'Z')
                return; // the path is damaged: use only the part that was read so far
            if (!readCommand(command)) return;
            // In SVG, a move command can be followed by more coordinates, which draw lines.
            if (command == 'M') command = 'L';
            if (command == 'm') command = 'l';
        }
    }

private:
    bool skipSeparators() {
        while (*position_ == ' ' || *position_ == ',' || *position_ == '\n' || *position_ == '\t' || *position_ == '\r')
            ++position_;
        return *position_ != 0;
    }
    double nextNumber() {
        skipSeparators();
        char* end = nullptr;
        const double value = std::strtod(position_, &end);
        if (end == position_) failed_ = true;
        position_ = end;
        return value;
    }
    double nextFlag() { // reads a single digit, because the next number may follow without a separator
        skipSeparators();
        if (*position_ != '0' && *position_ != '1') return failed_ = true, 0;
        return *position_++ - '0';
    }
    Point nextPoint(bool relative) {
        const double x = nextNumber(), y = nextNumber();
        return relative ? currentPoint_ + Point{x, y} : Point{x, y};
    }
    void addCurve(Point a, Point b, Point end) {
        cairo_curve_to(cr_, a.x, a.y, b.x, b.y, end.x, end.y);
        controlPoint_ = b, currentPoint_ = end;
    }
    void addLine(Point end) {
        cairo_line_to(cr_, end.x, end.y);
        controlPoint_ = currentPoint_ = end;
    }

    bool readCommand(char command) {
        const bool relative = std::islower(static_cast<unsigned char>(command));
        const auto kind = char(std::toupper(static_cast<unsigned char>(command)));
        const Point mirrored = currentPoint_ * 2 - controlPoint_;
        const bool afterCubic = lastCommand_ == 'C' || lastCommand_ == 'S',
                   afterQuadratic = lastCommand_ == 'Q' || lastCommand_ == 'T';
        lastCommand_ = kind;
        switch (kind) {
        case 'M':
            startPoint_ = controlPoint_ = currentPoint_ = nextPoint(relative);
            if (!failed_) cairo_move_to(cr_, currentPoint_.x, currentPoint_.y);
            break;
        case 'L':
            if (const Point end = nextPoint(relative); !failed_) addLine(end);
            break;
        case 'H':
            if (const double x = nextNumber(); !failed_) addLine({relative ? currentPoint_.x + x : x, currentPoint_.y});
            break;
        case 'V':
            if (const double y = nextNumber(); !failed_) addLine({currentPoint_.x, relative ? currentPoint_.y + y : y});
            break;
        case 'C': {
            const Point a = nextPoint(relative), b = nextPoint(relative), end = nextPoint(relative);
            if (!failed_) addCurve(a, b, end);
            break;
        }
        case 'S': {
            const Point b = nextPoint(relative), end = nextPoint(relative);
            if (!failed_) addCurve(afterCubic ? mirrored : currentPoint_, b, end);
            break;
        }
        case 'Q':
        case 'T': {
            const Point bend = kind == 'Q'      ? nextPoint(relative)
                               : afterQuadratic ? mirrored
                                                : currentPoint_,
                        end = nextPoint(relative);
            if (failed_) break;
            addCurve(currentPoint_ + (bend - currentPoint_) * (2.0 / 3), end + (bend - end) * (2.0 / 3), end);
            controlPoint_ = bend;
            break;
        }
        case 'A': {
            const double rx = nextNumber(), ry = nextNumber(), turn = nextNumber(), large = nextFlag(), sweep = nextFlag();
            const Point end = nextPoint(relative);
            if (!failed_) addArc(std::abs(rx), std::abs(ry), turn * std::numbers::pi / 180, large != 0, sweep != 0, end);
            break;
        }
        case 'Z':
            cairo_close_path(cr_);
            controlPoint_ = currentPoint_ = startPoint_;
            break;
        default: return false;
        }
        return !failed_;
    }

    // Adds an elliptical arc. SVG gives the arc's end points, but cairo needs its centre.
    void addArc(double rx, double ry, double turn, bool large, bool sweep, Point end) {
        if (rx == 0 || ry == 0 || end == currentPoint_) return addLine(end);
        // This matrix turns the ellipse into a circle.
        const Matrix round =
            Matrix{1 / rx, 0, 0, 1 / ry, 0, 0} * Matrix{std::cos(turn), -std::sin(turn), std::sin(turn), std::cos(turn), 0, 0};
        const Point from = round.apply(currentPoint_), to = round.apply(end), chord = to - from;
        const double half = chord.length() / 2, size = std::max(1.0, half); // enlarge a circle that is too small for the chord
        const double height = std::sqrt(std::max(0.0, size * size - half * half)) * (large == sweep ? -1 : 1);
        // The centre lies on the perpendicular through the middle of the chord.
        const Point centre = (from + to) * 0.5 + Point{-chord.y, chord.x} * (height / (2 * half));
        const double first = std::atan2(from.y - centre.y, from.x - centre.x),
                     last = std::atan2(to.y - centre.y, to.x - centre.x);
        const Matrix back = round.inverse();
        cairo_save(cr_);
        const cairo_matrix_t matrix = ink::cairoMatrix(back);
        cairo_transform(cr_, &matrix);
        (sweep ? cairo_arc : cairo_arc_negative)(cr_, centre.x, centre.y, size, first, last);
        cairo_restore(cr_);
        controlPoint_ = currentPoint_ = end;
    }

    cairo_t* cr_;
    const char* position_;
    Point currentPoint_, startPoint_, controlPoint_;
    char lastCommand_ = 0;
    bool failed_ = false;
};

void addEllipse(cairo_t* cr, double x, double y, double rx, double ry) {
    if (rx <= 0 || ry <= 0) return;
    cairo_save(cr);
    cairo_translate(cr, x, y);
    cairo_scale(cr, rx, ry);
    cairo_new_sub_path(cr);
    cairo_arc(cr, 0, 0, 1, 0, 2 * std::numbers::pi);
    cairo_restore(cr);
}

void addOutline(cairo_t* cr, pugi::xml_node node) {
    const std::string_view kind = node.name();
    const auto n = [&](const char* name, double fallback = 0) { return numberProperty(node, name, fallback); };
    if (kind == "path") {
        PathReader(cr, node.attribute("d").value()).read();
    } else if (kind == "rect") {
        cairo_rectangle(cr, n("x"), n("y"), n("width"), n("height"));
    } else if (kind == "circle") {
        addEllipse(cr, n("cx"), n("cy"), n("r"), n("r"));
    } else if (kind == "ellipse") {
        addEllipse(cr, n("cx"), n("cy"), n("rx"), n("ry"));
    } else if (kind == "line") {
        cairo_move_to(cr, n("x1"), n("y1"));
        cairo_line_to(cr, n("x2"), n("y2"));
    } else if (kind == "polygon" || kind == "polyline") {
        const auto points = parseNumbers(node.attribute("points").value());
        for (std::size_t i = 0; i + 1 < points.size(); i += 2) cairo_line_to(cr, points[i], points[i + 1]);
        if (kind == "polygon") cairo_close_path(cr);
    }
}

// Properties that an element's children inherit.
struct PaintStyle {
    bool hasFill = true, hasStroke = false;
    double strokeWidth = 1;
    std::string lineJoin, lineCap;

    PaintStyle withPropertiesOf(pugi::xml_node node) const {
        PaintStyle own = *this;
        if (const auto value = property(node, "fill"); !value.empty()) own.hasFill = value != "none";
        if (const auto value = property(node, "stroke"); !value.empty()) own.hasStroke = value != "none";
        if (const auto value = property(node, "stroke-linejoin"); !value.empty()) own.lineJoin = value;
        if (const auto value = property(node, "stroke-linecap"); !value.empty()) own.lineCap = value;
        own.strokeWidth = numberProperty(node, "stroke-width", strokeWidth);
        return own;
    }
    static PaintStyle of(pugi::xml_node node) { return node ? of(node.parent()).withPropertiesOf(node) : PaintStyle(); }
};

class BoundsMeasurer {
public:
    BoundsMeasurer() : surface_(cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1)), cr_(cairo_create(surface_.get())) {}

    Rect measureFrame(const File& file, pugi::xml_node layout, int frame, const Matrix& place, const PaintStyle& paint) {
        Rect all;
        for (const auto node : elementsOnFrame(layout, frame))
            if (isFrame(node))
                all = all.united(measureChildren(file, node, place * transformOf(node), paint.withPropertiesOf(node)));
            else
                all = all.united(measureElement(file, node, place, paint));
        return all;
    }

    // Measures a layout that consists of a single shape, text or linked drawing.
    Rect measureSingleElement(const File& file, pugi::xml_node node, const Matrix& place) {
        return boundsWithFilter(
            file, node, boundsWithinClipPath(file, node, measureContent(file, node, place, PaintStyle::of(node), true), place),
            place);
    }

private:
    Rect measureChildren(const File& file, pugi::xml_node parent, const Matrix& place, const PaintStyle& paint) {
        Rect all;
        for (const auto node : parent.children()) all = all.united(measureElement(file, node, place, paint));
        return all;
    }

    Rect measureElement(const File& file, pugi::xml_node node, const Matrix& outer, const PaintStyle& handedDown) {
        const bool named = !nameOf(node).empty();
        if (isDefinition(node) || (!named && isHidden(node)) || depth_ > 40) return {};
        ++depth_;
        const Matrix place = outer * transformOf(node);
        const Rect area = boundsWithFilter(
            file, node,
            boundsWithinClipPath(file, node, measureContent(file, node, place, handedDown.withPropertiesOf(node), named), place),
            place);
        --depth_;
        return area;
    }

    // Returns the bounds of an element's content. `place` converts the coordinates inside the element to the coordinate system of
    // the result.
    Rect measureContent(const File& file, pugi::xml_node node, const Matrix& place, const PaintStyle& paint, bool named) {
        const std::string_view kind = node.name();
        if (const TextParts text = named ? textParts(node) : TextParts{}; text.box)
            return measureShape(text.box, place * transformOf(text.box), {});
        if (kind == "g" && named) return measureFrame(file, node, 0, place, paint);
        if (kind == "g" || kind == "a" || kind == "switch") return measureChildren(file, node, place, paint);
        if (kind == "svg") {
            const Rect viewport{numberProperty(node, "x"), numberProperty(node, "y"), numberProperty(node, "width"),
                                numberProperty(node, "height")};
            const auto box = parseNumbers(node.attribute("viewBox").value());
            const Rect viewBox = box.size() == 4 ? Rect{box[0], box[1], box[2], box[3]} : Rect{};
            return measureChildren(
                file, node, place * viewportTransform(viewBox, viewport, node.attribute("preserveAspectRatio").value()), paint);
        }
        if (kind == "use") {
            const auto href = node.attribute("href") ? node.attribute("href") : node.attribute("xlink:href");
            const auto target = file.referencedElement(href.value());
            const Matrix shifted = place * Matrix{1, 0, 0, 1, numberProperty(node, "x"), numberProperty(node, "y")};
            if (std::string_view(target.name()) == "symbol")
                return measureChildren(file, target, shifted, paint.withPropertiesOf(target));
            return target && ++useElementCount_ <= maxUseElements ? measureElement(file, target, shifted, paint) : Rect{};
        }
        if (kind == "image") {
            const FilePtr linked = File::open(linkedPath(file, node));
            return linked ? measureFrame(*linked, linked->root(), 0, place * linkedFileTransform(node, *linked),
                                         PaintStyle::of(linked->root()))
                          : Rect{};
        }
        if (kind == "text") return measureText(node, place);
        // A named rectangle has bounds even without a fill.
        return measureShape(node, place, named && kind == "rect" ? PaintStyle{} : paint);
    }

    Rect measureShape(pugi::xml_node node, const Matrix& place, const PaintStyle& paint) {
        if (!paint.hasFill && !paint.hasStroke) return {};
        cairo_new_path(cr_.get());
        const cairo_matrix_t matrix = ink::cairoMatrix(place);
        if (place.a * place.d - place.b * place.c == 0) return {};
        cairo_set_matrix(cr_.get(), &matrix);
        addOutline(cr_.get(), node);
        // Reset the matrix. Otherwise, cairo would convert the measured bounds back to the coordinates inside the element.
        cairo_identity_matrix(cr_.get());
        double left = 0, top = 0, right = 0, bottom = 0;
        if (paint.hasStroke && paint.strokeWidth > 0) {
            const double scale = std::sqrt(std::abs(place.a * place.d - place.b * place.c));
            cairo_set_line_width(cr_.get(), paint.strokeWidth * scale);
            cairo_set_line_join(cr_.get(), paint.lineJoin == "round"   ? CAIRO_LINE_JOIN_ROUND
                                           : paint.lineJoin == "bevel" ? CAIRO_LINE_JOIN_BEVEL
                                                                       : CAIRO_LINE_JOIN_MITER);
            cairo_set_miter_limit(cr_.get(), numberProperty(node, "stroke-miterlimit", 4));
            cairo_set_line_cap(cr_.get(), paint.lineCap == "round"    ? CAIRO_LINE_CAP_ROUND
                                          : paint.lineCap == "square" ? CAIRO_LINE_CAP_SQUARE
                                                                      : CAIRO_LINE_CAP_BUTT);
            cairo_stroke_extents(cr_.get(), &left, &top, &right, &bottom);
        } else {
            cairo_path_extents(cr_.get(), &left, &top, &right, &bottom);
        }
        return {left, top, right - left, bottom - top};
    }

    static Rect measureText(pugi::xml_node node, const Matrix& place) {
        TextFormat format;
        format.size = numberProperty(node, "font-size", 12);
        if (const auto size = parseNumbers(inheritedProperty(node, "font-size")); !size.empty()) format.size = size.front();
        const Rect area = TextLayout(node.text().get(), format, TextFit::GrowBoth, 0, 0).bounds();
        const std::string anchor = inheritedProperty(node, "text-anchor");
        const double shift = anchor == "middle" ? area.width / 2 : anchor == "end" ? area.width : 0;
        return place.transformedBounds({numberProperty(node, "x") - shift,
                                        numberProperty(node, "y") - LineMetrics::ascent * format.size, area.width, area.height});
    }

    Rect boundsWithinClipPath(const File& file, pugi::xml_node node, const Rect& area, const Matrix& place) {
        const auto clip = file.referencedElement(property(node, "clip-path"));
        return clip ? area.intersected(measureChildren(file, clip, place * transformOf(clip), {})) : area;
    }

    static Rect boundsWithFilter(const File& file, pugi::xml_node node, const Rect& area, const Matrix& place) {
        const auto filter = file.referencedElement(property(node, "filter"));
        return filter && !area.empty() ? filterBounds(filter, area, place) : area;
    }

    ink::Surface surface_;
    ink::Context cr_;
    int depth_ = 0, useElementCount_ = 0; // these counters stop the recursion if a drawing contains itself
};

} // namespace

Rect frameBounds(const File& file, pugi::xml_node layout, int frame, const Matrix& place) {
    BoundsMeasurer measure;
    const std::string_view kind = layout.name();
    if (kind != "svg" && kind != "g") return measure.measureSingleElement(file, layout, place);
    const Rect area = measure.measureFrame(file, layout, frame, place, PaintStyle::of(layout));
    const auto filter = file.referencedElement(property(layout, "filter"));
    return filter && !area.empty() ? filterBounds(filter, area, place) : area;
}

} // namespace rt::svg
