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

// Returns the SVG elements that one frame of a layout shows, in drawing order. A layout is a drawing for the game's screens, for
// example of a button. Its frames are alternative drawings, and the game shows one of them at a time.
std::vector<pugi::xml_node> elementsOnFrame(pugi::xml_node layout, int frame) {
    std::vector<pugi::xml_node> elements;
    int frameIndex = 0; // number of frames before `node`

    // An element outside all frames is visible on every frame.
    for (const auto node : layout.children()) {
        const bool belongsToAllFrames = !isFrame(node);
        if (belongsToAllFrames || frameIndex == frame) elements.push_back(node);
        if (isFrame(node)) ++frameIndex;
    }
    return elements;
}

TextElements findTextElements(pugi::xml_node node) {
    if (std::string_view(node.name()) == "text") return {{}, node};
    TextElements parts{node.child("rect"), node.child("text")};
    return std::string_view(node.name()) == "g" && parts.boxElement && parts.textElement ? parts : TextElements{};
}

namespace {

// Converts an SVG path into a cairo path, so that cairo can measure it. librsvg would return too large bounds for rotated
// elements.
class PathReader {
public:
    PathReader(cairo_t* cr, const char* data) : cairoContext_(cr), position_(data) {}

    // If the path is damaged, reads only the part before the error.
    void read() {
        char command = 0;
        while (skipSeparators()) {
            const bool hasNewCommand = std::isalpha(static_cast<unsigned char>(*position_));
            const bool canRepeatCommand = command && std::toupper(command) != 'Z';
            if (hasNewCommand)
                command = *position_++;
            else if (!canRepeatCommand)
                return;
            if (!readCommand(command)) return;
            // In SVG, a move command can be followed by more coordinates, which draw lines.
            if (command == 'M') command = 'L';
            if (command == 'm') command = 'l';
        }
    }

private:
    bool skipSeparators() { // returns false at the end of the path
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
        if (*position_ != '0' && *position_ != '1') {
            failed_ = true;
            return 0;
        }
        return *position_++ - '0';
    }
    Point nextPoint(bool relative) {
        const double x = nextNumber(), y = nextNumber();
        return relative ? currentPoint_ + Point{x, y} : Point{x, y};
    }
    void addCubicCurve(Point control1, Point control2, Point end) {
        cairo_curve_to(cairoContext_, control1.x, control1.y, control2.x, control2.y, end.x, end.y);
        controlPoint_ = control2;
        currentPoint_ = end;
    }
    void addQuadraticCurve(Point control, Point end) { // cairo only has cubic curves
        addCubicCurve(currentPoint_ + (control - currentPoint_) * (2.0 / 3), end + (control - end) * (2.0 / 3), end);
        controlPoint_ = control;
    }
    void addLine(Point end) {
        cairo_line_to(cairoContext_, end.x, end.y);
        controlPoint_ = currentPoint_ = end;
    }

    // Reads the numbers of one command and adds its line or curve. Returns false if the path is damaged.
    bool readCommand(char command) {
        const bool relative = std::islower(static_cast<unsigned char>(command));
        const auto kind = char(std::toupper(static_cast<unsigned char>(command)));
        // The commands S and T continue a curve smoothly: their first control point mirrors the last control point of that curve.
        const Point mirroredControlPoint = currentPoint_ * 2 - controlPoint_;
        const bool continuesCubicCurve = lastCommand_ == 'C' || lastCommand_ == 'S';
        const bool continuesQuadraticCurve = lastCommand_ == 'Q' || lastCommand_ == 'T';
        lastCommand_ = kind;
        switch (kind) {
        case 'M':
            startPoint_ = controlPoint_ = currentPoint_ = nextPoint(relative);
            if (!failed_) cairo_move_to(cairoContext_, currentPoint_.x, currentPoint_.y);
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
            const Point control1 = nextPoint(relative), control2 = nextPoint(relative), end = nextPoint(relative);
            if (!failed_) addCubicCurve(control1, control2, end);
            break;
        }
        case 'S': {
            const Point control2 = nextPoint(relative), end = nextPoint(relative);
            if (!failed_) addCubicCurve(continuesCubicCurve ? mirroredControlPoint : currentPoint_, control2, end);
            break;
        }
        case 'Q': {
            const Point control = nextPoint(relative), end = nextPoint(relative);
            if (!failed_) addQuadraticCurve(control, end);
            break;
        }
        case 'T': {
            const Point end = nextPoint(relative);
            if (!failed_) addQuadraticCurve(continuesQuadraticCurve ? mirroredControlPoint : currentPoint_, end);
            break;
        }
        case 'A': {
            const double radiusX = nextNumber(), radiusY = nextNumber(), rotation = nextNumber();
            const bool isLongArc = nextFlag() != 0, isClockwise = nextFlag() != 0;
            const Point end = nextPoint(relative);
            if (!failed_)
                addArc(std::abs(radiusX), std::abs(radiusY), rotation * std::numbers::pi / 180, isLongArc, isClockwise, end);
            break;
        }
        case 'Z':
            cairo_close_path(cairoContext_);
            controlPoint_ = currentPoint_ = startPoint_;
            break;
        default: return false;
        }
        return !failed_;
    }

    // Adds an elliptical arc from the current point to `end`. Of the two possible arcs with the same direction, `isLongArc`
    // selects the longer one. SVG gives the arc's end points, but cairo needs its centre.
    void addArc(double radiusX, double radiusY, double rotation, bool isLongArc, bool isClockwise, Point end) {
        if (radiusX == 0 || radiusY == 0 || end == currentPoint_) return addLine(end);
        // Calculate in coordinates in which the ellipse is a circle with the radius 1.
        const double cosine = std::cos(rotation), sine = std::sin(rotation);
        const Matrix toCircle = Matrix{1 / radiusX, 0, 0, 1 / radiusY, 0, 0} * Matrix{cosine, -sine, sine, cosine, 0, 0};
        const Point from = toCircle.transformedPoint(currentPoint_), to = toCircle.transformedPoint(end), chord = to - from;
        const double halfChord = chord.length() / 2;
        const double radius = std::max(1.0, halfChord); // enlarge a circle that is too small for the chord
        // The centre lies on the perpendicular through the middle of the chord.
        const double side = isLongArc == isClockwise ? -1 : 1;
        const double distanceToChord = std::sqrt(std::max(0.0, radius * radius - halfChord * halfChord)) * side;
        const Point centre = (from + to) * 0.5 + Point{-chord.y, chord.x} * (distanceToChord / (2 * halfChord));
        const double startAngle = std::atan2(from.y - centre.y, from.x - centre.x);
        const double endAngle = std::atan2(to.y - centre.y, to.x - centre.x);
        cairo_save(cairoContext_);
        const cairo_matrix_t fromCircle = ink::cairoMatrix(toCircle.inverse());
        cairo_transform(cairoContext_, &fromCircle);
        if (isClockwise)
            cairo_arc(cairoContext_, centre.x, centre.y, radius, startAngle, endAngle);
        else
            cairo_arc_negative(cairoContext_, centre.x, centre.y, radius, startAngle, endAngle);
        cairo_restore(cairoContext_);
        controlPoint_ = currentPoint_ = end;
    }

    cairo_t* cairoContext_;
    const char* position_;
    Point currentPoint_, startPoint_, controlPoint_;
    char lastCommand_ = 0;
    bool failed_ = false;
};

// Adds an ellipse to cairo's current path, so that cairo can measure it. (x, y) is the centre.
void addEllipse(cairo_t* cr, double x, double y, double rx, double ry) {
    if (rx <= 0 || ry <= 0) return;

    // Cairo can only add circles. So add a circle with the radius 1, and let cairo stretch it to the size of the ellipse.
    cairo_save(cr);
    cairo_translate(cr, x, y);
    cairo_scale(cr, rx, ry);
    cairo_new_sub_path(cr); // otherwise, a line would connect the ellipse to the path before it
    cairo_arc(cr, 0, 0, 1, 0, 2 * std::numbers::pi);
    cairo_restore(cr); // ends the stretching; the ellipse stays in the path
}

// Adds the outline of an SVG shape, such as a rectangle, to cairo's current path. Cairo can then measure the shape. Does nothing
// if the element is not a shape.
void addShapeToPath(cairo_t* cr, pugi::xml_node node) {
    const std::string_view kind = node.name();
    const auto number = [&](const char* name) { return numberProperty(node, name); };
    if (kind == "path") {
        PathReader(cr, node.attribute("d").value()).read();
    } else if (kind == "rect") {
        cairo_rectangle(cr, number("x"), number("y"), number("width"), number("height"));
    } else if (kind == "circle") {
        addEllipse(cr, number("cx"), number("cy"), number("r"), number("r"));
    } else if (kind == "ellipse") {
        addEllipse(cr, number("cx"), number("cy"), number("rx"), number("ry"));
    } else if (kind == "line") {
        cairo_move_to(cr, number("x1"), number("y1"));
        cairo_line_to(cr, number("x2"), number("y2"));
    } else if (kind == "polygon" || kind == "polyline") {
        // The list contains the coordinates x and y of each point in turn. The first call of cairo_line_to() only sets the start
        // of the line.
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

cairo_line_join_t lineJoinNamed(std::string_view name) {
    if (name == "round") return CAIRO_LINE_JOIN_ROUND;
    return name == "bevel" ? CAIRO_LINE_JOIN_BEVEL : CAIRO_LINE_JOIN_MITER;
}

cairo_line_cap_t lineCapNamed(std::string_view name) {
    if (name == "round") return CAIRO_LINE_CAP_ROUND;
    return name == "square" ? CAIRO_LINE_CAP_SQUARE : CAIRO_LINE_CAP_BUTT;
}

class BoundsMeasurer {
public:
    BoundsMeasurer() : surface_(cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1)), cairoContext_(cairo_create(surface_.get())) {}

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
        return measureWithEffects(file, node, place, PaintStyle::of(node), IsChild::Yes);
    }

private:
    enum class IsChild { No, Yes }; // Yes: the element is a named child of the layout, see nameOf()

    Rect measureChildren(const File& file, pugi::xml_node parent, const Matrix& place, const PaintStyle& paint) {
        Rect all;
        for (const auto node : parent.children()) all = all.united(measureElement(file, node, place, paint));
        return all;
    }

    Rect measureElement(const File& file, pugi::xml_node node, const Matrix& outer, const PaintStyle& parentPaint) {
        const bool isChild = !nameOf(node).empty();
        if (isDefinition(node) || recursionDepth_ > maxDepth) return {};
        if (!isChild && isHidden(node)) return {}; // the game can show a hidden child later
        ++recursionDepth_;
        const Rect area = measureWithEffects(file, node, outer * transformOf(node), parentPaint.withPropertiesOf(node),
                                             isChild ? IsChild::Yes : IsChild::No);
        --recursionDepth_;
        return area;
    }

    // Returns the bounds of an element, including its clip path and filter. `place` converts the coordinates inside the element
    // to the coordinate system of the result.
    Rect measureWithEffects(const File& file, pugi::xml_node node, const Matrix& place, const PaintStyle& paint,
                            IsChild isChild) {
        const Rect content = measureContent(file, node, place, paint, isChild);
        return boundsWithFilter(file, node, boundsWithinClipPath(file, node, content, place), place);
    }

    Rect measureContent(const File& file, pugi::xml_node node, const Matrix& place, const PaintStyle& paint, IsChild isChild) {
        const std::string_view kind = node.name();
        if (isChild == IsChild::Yes) {
            // A text with a box is as large as its box, whatever the text says.
            if (const auto textBox = findTextElements(node).boxElement)
                return measureShape(textBox, place * transformOf(textBox), {});
            if (kind == "g") return measureFrame(file, node, 0, place, paint);
            if (kind == "rect") return measureShape(node, place, {}); // a placeholder has bounds even without a fill
        }
        if (kind == "g" || kind == "a" || kind == "switch") return measureChildren(file, node, place, paint);
        if (kind == "svg") return measureInnerSvg(file, node, place, paint);
        if (kind == "use") return measureUsedElement(file, node, place, paint);
        if (kind == "image") return measureLinkedDrawing(file, node, place);
        if (kind == "text") return measureText(node, place);
        return measureShape(node, place, paint);
    }

    Rect measureInnerSvg(const File& file, pugi::xml_node node, const Matrix& place, const PaintStyle& paint) {
        const Rect viewport{numberProperty(node, "x"), numberProperty(node, "y"), numberProperty(node, "width"),
                            numberProperty(node, "height")};
        const auto numbers = parseNumbers(node.attribute("viewBox").value());
        const Rect viewBox = numbers.size() == 4 ? Rect{numbers[0], numbers[1], numbers[2], numbers[3]} : Rect{};
        const Matrix transform = viewportTransform(viewBox, viewport, node.attribute("preserveAspectRatio").value());
        return measureChildren(file, node, place * transform, paint);
    }

    Rect measureUsedElement(const File& file, pugi::xml_node use, const Matrix& place, const PaintStyle& paint) {
        const auto href = use.attribute("href") ? use.attribute("href") : use.attribute("xlink:href");
        const auto usedElement = file.referencedElement(href.value());
        const Matrix moved = place * Matrix{1, 0, 0, 1, numberProperty(use, "x"), numberProperty(use, "y")};
        if (!usedElement) return {};
        if (std::string_view(usedElement.name()) == "symbol")
            return measureChildren(file, usedElement, moved, paint.withPropertiesOf(usedElement));
        ++resolvedReferenceCount_;
        return resolvedReferenceCount_ <= maxResolvedReferences ? measureElement(file, usedElement, moved, paint) : Rect{};
    }

    Rect measureLinkedDrawing(const File& file, pugi::xml_node image, const Matrix& place) {
        const FilePtr linked = File::open(linkedPath(file, image));
        if (!linked) return {};
        const Matrix linkedPlace = place * linkedFileTransform(image, *linked);
        return measureFrame(*linked, linked->root(), 0, linkedPlace, PaintStyle::of(linked->root()));
    }

    Rect measureShape(pugi::xml_node node, const Matrix& place, const PaintStyle& paint) {
        if ((!paint.hasFill && !paint.hasStroke) || place.isSingular()) return {};
        cairo_new_path(cairoContext_.get());
        const cairo_matrix_t matrix = ink::cairoMatrix(place);
        cairo_set_matrix(cairoContext_.get(), &matrix);
        addShapeToPath(cairoContext_.get(), node);
        // Reset the matrix. Otherwise, cairo would convert the measured bounds back to the coordinates inside the element.
        cairo_identity_matrix(cairoContext_.get());
        double left = 0, top = 0, right = 0, bottom = 0;
        if (paint.hasStroke && paint.strokeWidth > 0) {
            const double scale = std::sqrt(std::abs(place.a * place.d - place.b * place.c));
            cairo_set_line_width(cairoContext_.get(), paint.strokeWidth * scale);
            cairo_set_line_join(cairoContext_.get(), lineJoinNamed(paint.lineJoin));
            cairo_set_miter_limit(cairoContext_.get(), numberProperty(node, "stroke-miterlimit", 4));
            cairo_set_line_cap(cairoContext_.get(), lineCapNamed(paint.lineCap));
            cairo_stroke_extents(cairoContext_.get(), &left, &top, &right, &bottom);
        } else {
            cairo_path_extents(cairoContext_.get(), &left, &top, &right, &bottom);
        }
        return {left, top, right - left, bottom - top};
    }

    static Rect measureText(pugi::xml_node node, const Matrix& place) {
        TextFormat format;
        const auto fontSize = parseNumbers(inheritedProperty(node, "font-size"));
        format.size = fontSize.empty() ? 12 : fontSize.front();
        const Rect area = TextLayout(node.text().get(), format, TextFit::GrowWidthAndHeight, 0, 0).bounds();
        const std::string anchor = inheritedProperty(node, "text-anchor");
        const double widthBeforeX = anchor == "middle" ? area.width / 2 : anchor == "end" ? area.width : 0;
        const double left = numberProperty(node, "x") - widthBeforeX;
        const double top = numberProperty(node, "y") - LineMetrics::ascentFactor * format.size; // y is the baseline
        return place.transformedBounds({left, top, area.width, area.height});
    }

    Rect boundsWithinClipPath(const File& file, pugi::xml_node node, const Rect& area, const Matrix& place) {
        const auto clipPath = file.referencedElement(property(node, "clip-path"));
        return clipPath ? area.intersected(measureChildren(file, clipPath, place * transformOf(clipPath), {})) : area;
    }

    static Rect boundsWithFilter(const File& file, pugi::xml_node node, const Rect& area, const Matrix& place) {
        const auto filter = file.referencedElement(property(node, "filter"));
        return filter && !area.empty() ? filterBounds(filter, area, place) : area;
    }

    static constexpr int maxDepth = 40;

    ink::CairoSurface surface_;
    ink::Context cairoContext_;
    int recursionDepth_ = 0, resolvedReferenceCount_ = 0; // these counters stop the recursion if a drawing contains itself
};

} // namespace

Rect frameBounds(const File& file, pugi::xml_node layout, int frame, const Matrix& place) {
    BoundsMeasurer measurer;
    const std::string_view kind = layout.name();
    if (kind != "svg" && kind != "g") return measurer.measureSingleElement(file, layout, place);
    const Rect area = measurer.measureFrame(file, layout, frame, place, PaintStyle::of(layout));
    const auto filter = file.referencedElement(property(layout, "filter"));
    return filter && !area.empty() ? filterBounds(filter, area, place) : area;
}

} // namespace rt::svg
