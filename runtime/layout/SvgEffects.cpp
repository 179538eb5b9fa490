#include "runtime/layout/SvgEffects.h"

#include "runtime/gpu/Cairo.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace rt::svg {

namespace {

// An intermediate image in a filter, described by the changes that were applied to the source drawing.
struct FilteredImage {
    bool isOriginalDrawing = false; // true if the image is the unchanged source drawing
    bool hasShape = false;          // false if the whole image has one colour (feFlood)
    bool hasOwnColor = false;       // false if the image has the colours of the source drawing
    double blurX = 0, blurY = 0;    // standard deviations
    double offsetX = 0, offsetY = 0;
    double spread = 0; // distance by which the shape was enlarged on each side
    Color color = 0;
    double alpha = 1, strength = 1;          // `strength` multiplies the alpha of a blurred edge and is at least 1
    bool onlyInsideShape = false;            // true if the image only shows the inside of the shape, as for an inner glow
    std::vector<FilteredImage> mergedImages; // if not empty, the image consists of these images, from back to front

    // True for a copy of the drawing that was changed, for example a shadow.
    bool isEffect() const { return hasShape && !isOriginalDrawing; }
    bool isRectangleOfOneColor() const { return !hasShape; }
    void multiplyAlpha(double factor) { (factor > 1 ? strength : alpha) *= factor; }
    void copyColorFrom(const FilteredImage& flood) {
        hasOwnColor = true;
        color = flood.color;
        alpha *= flood.alpha;
    }
};

class FilterReader {
public:
    FilteredImage read(pugi::xml_node filter) {
        FilteredImage last;
        last.isOriginalDrawing = true;
        last.hasShape = true;
        for (const auto node : filter.children()) {
            if (node.type() != pugi::node_element) continue;
            last = applyFilterElement(node, last);
            if (const auto name = node.attribute("result")) namedImages_[name.value()] = last;
        }
        return last;
    }

private:
    // Returns the image that the attribute `name` selects; by default the result of the previous element.
    FilteredImage inputImage(pugi::xml_node node, const char* name, const FilteredImage& previous) const {
        const std::string in = node.attribute(name).value();
        if (in.empty()) return previous;
        if (in == "SourceGraphic" || in == "SourceAlpha") {
            FilteredImage source;
            source.hasShape = true;
            source.isOriginalDrawing = in == "SourceGraphic";
            source.hasOwnColor = in == "SourceAlpha";
            return source;
        }
        const auto named = namedImages_.find(in);
        return named == namedImages_.end() ? previous : named->second;
    }

    // Applies one element of the filter, such as <feGaussianBlur>.
    FilteredImage applyFilterElement(pugi::xml_node node, const FilteredImage& previous) const {
        const std::string_view kind = node.name();
        if (kind == "feMerge") {
            FilteredImage merge;
            for (const auto part : node.children("feMergeNode")) merge.mergedImages.push_back(inputImage(part, "in", previous));
            return merge;
        }
        if (kind == "feFlood") {
            FilteredImage flood;
            flood.hasOwnColor = true;
            flood.color = parseColor(property(node, "flood-color")).value_or(0);
            flood.alpha = numberProperty(node, "flood-opacity", 1);
            return flood;
        }
        const FilteredImage input = inputImage(node, "in", previous);
        if (kind == "feComposite" || kind == "feBlend")
            return combine(node.attribute("operator").value(), input, inputImage(node, "in2", previous));
        return applyEffect(node, input);
    }

    // Combines two images as <feComposite> does. The cases below cover the ways in which glows and shadows are usually built.
    static FilteredImage combine(std::string_view mode, const FilteredImage& in, const FilteredImage& in2) {
        if (mode == "in" && in.hasShape != in2.hasShape) {
            // An area of one colour (feFlood) is clipped to a shape. The result is the shape in this colour.
            FilteredImage shape = in.hasShape ? in : in2;
            shape.copyColorFrom(in.hasShape ? in2 : in);
            shape.isOriginalDrawing = false;
            return shape;
        }
        if (mode == "out") {
            // One image is cut out of the other. This is the first step of an inner glow, which begins at the edge of the shape.
            const bool isBlurredOrMoved = in.blurX > 0 || in.offsetX != 0 || in.offsetY != 0;
            FilteredImage glow = in.hasShape && !in.isOriginalDrawing && isBlurredOrMoved ? in : in2;
            if (!in.hasShape) glow.copyColorFrom(in);
            glow.onlyInsideShape = true;
            glow.isOriginalDrawing = false;
            return glow;
        }
        // The last step of an inner glow: the glow is clipped to the shape.
        if (mode == "in" || mode == "atop" || mode == "arithmetic") return in2.onlyInsideShape && !in.onlyInsideShape ? in2 : in;
        FilteredImage merge;
        merge.mergedImages = {in2, in};
        return merge;
    }

    // Applies an element that has only one input image.
    static FilteredImage applyEffect(pugi::xml_node node, FilteredImage result) {
        const std::string_view kind = node.name();
        result.isOriginalDrawing = false;
        if (kind == "feGaussianBlur") {
            const auto deviation = parseNumbers(node.attribute("stdDeviation").value());
            if (deviation.empty()) return result;
            result.blurX = std::hypot(result.blurX, deviation.front());
            result.blurY = std::hypot(result.blurY, deviation.back());
        } else if (kind == "feOffset") {
            result.offsetX += numberProperty(node, "dx");
            result.offsetY += numberProperty(node, "dy");
        } else if (kind == "feMorphology") {
            if (std::string_view(node.attribute("operator").value()) == "dilate") result.spread += numberProperty(node, "radius");
        } else if (kind == "feComponentTransfer") {
            if (const auto alpha = node.child("feFuncA")) result.multiplyAlpha(numberProperty(alpha, "slope", 1));
        } else if (kind == "feColorMatrix") {
            // Four rows of five factors, see rt::Filter. Glows use the matrix to replace all colours with one colour, which is in
            // the last column.
            const auto matrix = parseNumbers(node.attribute("values").value());
            if (matrix.size() != 20) return result;
            const auto channel = [&](std::size_t i) { return Color(std::lround(std::clamp(matrix[i], 0.0, 1.0) * 255)); };
            constexpr std::size_t red = 4, green = 9, blue = 14, alphaFactor = 18;
            result.hasOwnColor = true;
            result.color = channel(red) << 16 | channel(green) << 8 | channel(blue);
            result.multiplyAlpha(matrix[alphaFactor]);
        }
        return result;
    }

    std::map<std::string, FilteredImage> namedImages_;
};

// Appends all images of which a filter's result consists, from back to front.
void collectImages(const FilteredImage& result, std::vector<FilteredImage>& images) {
    if (result.mergedImages.empty()) images.push_back(result);
    for (const FilteredImage& image : result.mergedImages) collectImages(image, images);
}

std::vector<FilteredImage> imagesOf(pugi::xml_node filter) {
    std::vector<FilteredImage> images;
    collectImages(FilterReader().read(filter), images);
    return images;
}

// Reads a number of the filter region. The number is a fraction of the drawing's size; "0.1" and "10%" mean the same.
double readFraction(pugi::xml_node filter, const char* name, double defaultValue) {
    const std::string value = property(filter, name);
    const std::vector<double> numbers = parseNumbers(value);
    if (numbers.empty()) return defaultValue;
    return value.ends_with('%') ? numbers.front() / 100 : numbers.front();
}

// Returns the area outside which the filter draws nothing.
Rect filterRegion(pugi::xml_node filter, const Rect& area, const Matrix& place) {
    if (property(filter, "filterUnits") == "userSpaceOnUse")
        return place.transformedBounds({numberProperty(filter, "x"), numberProperty(filter, "y"), numberProperty(filter, "width"),
                                        numberProperty(filter, "height")});
    // By default, SVG adds 10 % of the drawing's size on each side.
    return {area.x + readFraction(filter, "x", -0.1) * area.width, area.y + readFraction(filter, "y", -0.1) * area.height,
            readFraction(filter, "width", 1.2) * area.width, readFraction(filter, "height", 1.2) * area.height};
}

// A filter shows one or more copies of a drawing, for example the drawing itself and its shadow. Returns the area of one copy.
// `area` is the area of the drawing. `filterToArea` converts the filter's coordinates to the coordinates of `area`.
Rect areaOfCopy(const FilteredImage& copy, const Rect& area, const Matrix& filterToArea) {
    // The factor by which `filterToArea` enlarges lengths. It is the square root of the factor for areas.
    const double scale = std::sqrt(std::abs(filterToArea.a * filterToArea.d - filterToArea.b * filterToArea.c));

    // The copy is larger than the drawing if the filter has blurred it or made its shape thicker (`spread`).
    constexpr double blurReach = 2.83; // a blurred edge is visible up to 2.83 standard deviations away
    const double growthX = (copy.blurX * blurReach + copy.spread) * scale;
    const double growthY = (copy.blurY * blurReach + copy.spread) * scale;

    // The filter may also have moved the copy, for example a shadow.
    const Point offset = filterToArea.transformedPoint({copy.offsetX, copy.offsetY}) - filterToArea.transformedPoint({0, 0});
    return {area.x - growthX + offset.x, area.y - growthY + offset.y, area.width + 2 * growthX, area.height + 2 * growthY};
}

} // namespace

// Converts an SVG filter to the effects that the game can draw: outlines, glows and shadows. An SVG filter puts several images on
// top of each other, for example a drawing and its shadow. Each image that is a changed copy of the drawing becomes one effect.
std::vector<FilterEffect> readFilterEffects(pugi::xml_node filter) {
    std::vector<FilterEffect> effects;
    for (const FilteredImage& image : imagesOf(filter)) {
        if (!image.isEffect()) continue; // for example the drawing itself

        // Copy the properties that all kinds of effects have.
        FilterEffect effect;
        effect.keepsColors = !image.hasOwnColor; // true if the copy has the colours of the drawing
        effect.color = image.color;
        effect.alpha = image.alpha;
        effect.strength = image.strength;
        effect.onlyInsideShape = image.onlyInsideShape; // true if the effect is only visible inside the drawing

        // Find the kind of the effect. A copy that was moved is a shadow. A copy that was enlarged, but not moved, is an outline.
        // Every other copy is a glow.
        const bool isMoved = image.offsetX != 0 || image.offsetY != 0, isEnlarged = image.spread > 0;
        if (isEnlarged && !isMoved) {
            effect.kind = TextEffect::Kind::Outline;
            // The game cannot blur an outline. So make a blurred outline wider instead.
            const double outlineWidth = image.spread + image.blurX;
            effect.blurX = effect.blurY = outlineWidth; // in an outline, these two members are its width
        } else {
            effect.kind = isMoved ? TextEffect::Kind::Shadow : TextEffect::Kind::Glow;
            // SVG and the game use different units for a blur. A blur of 0.41 in SVG is a blur of 1 in the game.
            effect.blurX = image.blurX / ink::sigmaPerBlurPixel; // SVG measures a blur by its standard deviation (sigma)
            effect.blurY = image.blurY / ink::sigmaPerBlurPixel;
        }

        // For a shadow, also calculate how far it is away from the drawing, and in which direction. The angle is in degrees: 0 is
        // to the right, and 90 is down.
        if (isMoved) {
            effect.distance = std::hypot(image.offsetX, image.offsetY);
            effect.angle = std::atan2(image.offsetY, image.offsetX) * 180 / std::numbers::pi;
        }

        effects.push_back(effect);
    }

    // The images are sorted from back to front, but the effects must be sorted from front to back.
    std::ranges::reverse(effects);
    return effects;
}

// Returns the area that a drawing covers together with its filter. For example, a shadow makes this area larger. `area` is the
// area without the filter. The filter has its own coordinates, and `filterToArea` converts them to the coordinates of `area`.
Rect filterBounds(pugi::xml_node filter, const Rect& area, const Matrix& filterToArea) {
    // A filter puts several copies of the drawing on top of each other, for example the drawing itself and its shadow.
    const std::vector<FilteredImage> copies = imagesOf(filter);

    // Filters that also paint a rectangle in one colour are not supported, because the game's drawings do not use them.
    if (std::ranges::any_of(copies, &FilteredImage::isRectangleOfOneColor)) return area;

    // Find the rectangle that contains all copies.
    Rect bounds;
    for (const FilteredImage& copy : copies) bounds = bounds.united(areaOfCopy(copy, area, filterToArea));
    return bounds.intersected(filterRegion(filter, area, filterToArea)); // a filter draws nothing outside its region
}

} // namespace rt::svg
