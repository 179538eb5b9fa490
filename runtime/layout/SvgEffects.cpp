#include "runtime/layout/SvgEffects.h"

#include "runtime/gpu/Cairo.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace rt::svg {

namespace {

// An intermediate image in a filter, described by the changes that were applied to the source drawing.
struct FilterResult {
    bool isUnchangedSource = false; // true if the image is the unchanged source drawing
    bool hasSourceShape =
        false; // true if the image has the shape of the source drawing; false for an area of one colour (feFlood)
    bool hasOwnColor = false;
    double blurX = 0, blurY = 0, offsetX = 0, offsetY = 0, spread = 0;
    Color color = 0;
    double alpha = 1, strength = 1;
    bool inner = false;
    std::vector<FilterResult> mergedImages; // if not empty, the image consists of these images, from back to front
};

class FilterReader {
public:
    FilterResult read(pugi::xml_node filter) {
        FilterResult last;
        last.isUnchangedSource = last.hasSourceShape = true;
        for (const auto node : filter.children()) {
            if (node.type() != pugi::node_element) continue;
            last = applyPrimitive(node, last);
            if (const auto name = node.attribute("result")) namedResults_[name.value()] = last;
        }
        return last;
    }

private:
    FilterResult inputImage(pugi::xml_node node, const char* name, const FilterResult& before) const {
        const std::string in = node.attribute(name).value();
        if (in.empty()) return before;
        if (in == "SourceGraphic" || in == "SourceAlpha") {
            FilterResult source;
            source.hasSourceShape = true;
            source.isUnchangedSource = in == "SourceGraphic";
            source.hasOwnColor = in == "SourceAlpha";
            return source;
        }
        const auto known = namedResults_.find(in);
        return known == namedResults_.end() ? before : known->second;
    }

    FilterResult applyPrimitive(pugi::xml_node node, const FilterResult& before) const {
        const std::string_view kind = node.name();
        FilterResult result = inputImage(node, "in", before);
        const auto alphaGain = [&](double gain) { (gain > 1 ? result.strength : result.alpha) *= gain; };
        if (kind == "feMerge") {
            FilterResult merge;
            for (const auto part : node.children("feMergeNode")) merge.mergedImages.push_back(inputImage(part, "in", before));
            return merge;
        }
        if (kind == "feFlood") {
            FilterResult flood;
            flood.hasOwnColor = true;
            flood.color = parseColor(property(node, "flood-color")).value_or(0);
            flood.alpha = numberProperty(node, "flood-opacity", 1);
            return flood;
        }
        if (kind == "feComposite" || kind == "feBlend") {
            const FilterResult other = inputImage(node, "in2", before);
            const std::string_view mode = node.attribute("operator").value();
            if (mode == "in" && (result.hasSourceShape != other.hasSourceShape)) {
                // An area of one colour (feFlood) is clipped to a shape. The result is the shape in this colour.
                FilterResult shape = result.hasSourceShape ? result : other;
                const FilterResult& flood = result.hasSourceShape ? other : result;
                shape.isUnchangedSource = false, shape.hasOwnColor = true, shape.color = flood.color, shape.alpha *= flood.alpha;
                return shape;
            }
            if (mode == "out") {
                FilterResult shape = result.hasSourceShape && !result.isUnchangedSource &&
                                             (result.blurX > 0 || result.offsetX != 0 || result.offsetY != 0)
                                         ? result
                                         : other;
                if (!result.hasSourceShape) shape.hasOwnColor = true, shape.color = result.color, shape.alpha *= result.alpha;
                shape.inner = true, shape.isUnchangedSource = false;
                return shape;
            }
            if (mode == "in" || mode == "atop" || mode == "arithmetic")
                return result.inner ? result : other.inner ? other : result;
            FilterResult merge;
            merge.mergedImages = {other, result};
            return merge;
        }
        result.isUnchangedSource = false;
        if (kind == "feGaussianBlur") {
            const auto deviation = parseNumbers(node.attribute("stdDeviation").value());
            if (deviation.empty()) return result;
            result.blurX = std::hypot(result.blurX, deviation.front());
            result.blurY = std::hypot(result.blurY, deviation.back());
        } else if (kind == "feOffset") {
            result.offsetX += numberProperty(node, "dx"), result.offsetY += numberProperty(node, "dy");
        } else if (kind == "feMorphology") {
            if (std::string_view(node.attribute("operator").value()) == "dilate") result.spread += numberProperty(node, "radius");
        } else if (kind == "feComponentTransfer") {
            if (const auto alpha = node.child("feFuncA")) alphaGain(numberProperty(alpha, "slope", 1));
        } else if (kind == "feColorMatrix") {
            const auto m = parseNumbers(node.attribute("values").value());
            if (m.size() != 20) return result;
            const auto part = [&](std::size_t i) { return Color(std::lround(std::clamp(m[i], 0.0, 1.0) * 255)); };
            result.hasOwnColor = true;
            result.color = part(4) << 16 | part(9) << 8 | part(14);
            alphaGain(m[18]);
        }
        return result;
    }

    std::map<std::string, FilterResult> namedResults_;
};

void flatten(const FilterResult& result, std::vector<const FilterResult*>& parts) {
    if (result.mergedImages.empty()) parts.push_back(&result);
    for (const FilterResult& part : result.mergedImages) flatten(part, parts);
}

} // namespace

std::vector<FilterEffect> readFilterEffects(pugi::xml_node filter) {
    const FilterResult whole = FilterReader().read(filter);
    std::vector<const FilterResult*> parts;
    flatten(whole, parts);
    std::vector<FilterEffect> found;
    for (auto part = parts.rbegin(); part != parts.rend(); ++part) {
        const FilterResult& r = **part;
        if (r.isUnchangedSource || !r.hasSourceShape) continue;
        FilterEffect effect;
        effect.keepsColors = !r.hasOwnColor;
        effect.color = r.color, effect.alpha = r.alpha, effect.strength = r.strength, effect.inner = r.inner;
        effect.blurX = r.blurX / ink::blurToSigma, effect.blurY = r.blurY / ink::blurToSigma;
        if (r.offsetX != 0 || r.offsetY != 0) {
            effect.kind = TextEffect::Kind::Shadow;
            effect.distance = std::hypot(r.offsetX, r.offsetY);
            effect.angle = std::atan2(r.offsetY, r.offsetX) * 180 / std::numbers::pi;
        } else if (r.spread > 0) {
            effect.kind = TextEffect::Kind::Outline;
            effect.blurX = effect.blurY = r.spread + r.blurX;
        }
        found.push_back(effect);
    }
    return found;
}

Rect filterBounds(pugi::xml_node filter, const Rect& area, const Matrix& place) {
    const double scale = std::sqrt(std::abs(place.a * place.d - place.b * place.c));
    const FilterResult whole = FilterReader().read(filter);
    std::vector<const FilterResult*> parts;
    flatten(whole, parts);
    Rect all;
    for (const FilterResult* part : parts) {
        if (!part->hasSourceShape) return area; // the filter is not a glow or shadow: it fills the whole area with a colour
        // Renderers replace a Gaussian blur with three box blurs. Together they extend a shape by 2.83 standard deviations.
        const double reachX = (part->blurX * 2.83 + part->spread) * scale, reachY = (part->blurY * 2.83 + part->spread) * scale;
        const Point shift = place.apply({part->offsetX, part->offsetY}) - place.apply({});
        all =
            all.united({area.x - reachX + shift.x, area.y - reachY + shift.y, area.width + 2 * reachX, area.height + 2 * reachY});
    }
    const auto share = [&](const char* name, double fallback) {
        const std::string value = property(filter, name);
        return value.empty()                 ? fallback
               : parseNumbers(value).empty() ? fallback
                                             : parseNumbers(value).front() / (value.ends_with('%') ? 100 : 1);
    };
    if (property(filter, "filterUnits") == "userSpaceOnUse")
        return all.intersected(place.transformedBounds({numberProperty(filter, "x"), numberProperty(filter, "y"),
                                                        numberProperty(filter, "width"), numberProperty(filter, "height")}));
    return all.intersected({area.x + share("x", -0.1) * area.width, area.y + share("y", -0.1) * area.height,
                            share("width", 1.2) * area.width, share("height", 1.2) * area.height});
}

} // namespace rt::svg
