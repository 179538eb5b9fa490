#include "runtime/layout/SvgEffects.h"

#include "runtime/gpu/Cairo.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace rt::svg {

namespace {

// An intermediate image in a filter, described by the changes that were applied to the source drawing.
struct Result {
    bool source = false; // true if the image is the unchanged source drawing
    bool shaped = false; // true if the image has the shape of the source drawing; false for an area of one colour (feFlood)
    bool coloured = false;
    double blurX = 0, blurY = 0, x = 0, y = 0, spread = 0;
    Color color = 0;
    double alpha = 1, strength = 1;
    bool inner = false;
    std::vector<Result> merged; // if not empty, the image consists of these images, from back to front
};

class FilterReader {
public:
    Result read(pugi::xml_node filter) {
        Result last;
        last.source = last.shaped = true;
        for (const auto node : filter.children()) {
            if (node.type() != pugi::node_element) continue;
            last = apply(node, last);
            if (const auto name = node.attribute("result")) namedResults_[name.value()] = last;
        }
        return last;
    }

private:
    Result input(pugi::xml_node node, const char* name, const Result& before) const {
        const std::string in = node.attribute(name).value();
        if (in.empty()) return before;
        if (in == "SourceGraphic" || in == "SourceAlpha") {
            Result source;
            source.shaped = true;
            source.source = in == "SourceGraphic";
            source.coloured = in == "SourceAlpha";
            return source;
        }
        const auto known = namedResults_.find(in);
        return known == namedResults_.end() ? before : known->second;
    }

    Result apply(pugi::xml_node node, const Result& before) const {
        const std::string_view kind = node.name();
        Result result = input(node, "in", before);
        const auto alphaGain = [&](double gain) { (gain > 1 ? result.strength : result.alpha) *= gain; };
        if (kind == "feMerge") {
            Result merge;
            for (const auto part : node.children("feMergeNode")) merge.merged.push_back(input(part, "in", before));
            return merge;
        }
        if (kind == "feFlood") {
            Result flood;
            flood.coloured = true;
            flood.color = color(property(node, "flood-color")).value_or(0);
            flood.alpha = number(node, "flood-opacity", 1);
            return flood;
        }
        if (kind == "feComposite" || kind == "feBlend") {
            const Result other = input(node, "in2", before);
            const std::string_view mode = node.attribute("operator").value();
            if (mode == "in" && (result.shaped != other.shaped)) {
                // An area of one colour (feFlood) is clipped to a shape. The result is the shape in this colour.
                Result shape = result.shaped ? result : other;
                const Result& flood = result.shaped ? other : result;
                shape.source = false, shape.coloured = true, shape.color = flood.color, shape.alpha *= flood.alpha;
                return shape;
            }
            if (mode == "out") {
                Result shape =
                    result.shaped && !result.source && (result.blurX > 0 || result.x != 0 || result.y != 0) ? result : other;
                if (!result.shaped) shape.coloured = true, shape.color = result.color, shape.alpha *= result.alpha;
                shape.inner = true, shape.source = false;
                return shape;
            }
            if (mode == "in" || mode == "atop" || mode == "arithmetic")
                return result.inner ? result : other.inner ? other : result;
            Result merge;
            merge.merged = {other, result};
            return merge;
        }
        result.source = false;
        if (kind == "feGaussianBlur") {
            const auto deviation = numbers(node.attribute("stdDeviation").value());
            if (deviation.empty()) return result;
            result.blurX = std::hypot(result.blurX, deviation.front());
            result.blurY = std::hypot(result.blurY, deviation.back());
        } else if (kind == "feOffset") {
            result.x += number(node, "dx"), result.y += number(node, "dy");
        } else if (kind == "feMorphology") {
            if (std::string_view(node.attribute("operator").value()) == "dilate") result.spread += number(node, "radius");
        } else if (kind == "feComponentTransfer") {
            if (const auto alpha = node.child("feFuncA")) alphaGain(number(alpha, "slope", 1));
        } else if (kind == "feColorMatrix") {
            const auto m = numbers(node.attribute("values").value());
            if (m.size() != 20) return result;
            const auto part = [&](std::size_t i) { return Color(std::lround(std::clamp(m[i], 0.0, 1.0) * 255)); };
            result.coloured = true;
            result.color = part(4) << 16 | part(9) << 8 | part(14);
            alphaGain(m[18]);
        }
        return result;
    }

    std::map<std::string, Result> namedResults_;
};

void flatten(const Result& result, std::vector<const Result*>& parts) {
    if (result.merged.empty()) parts.push_back(&result);
    for (const Result& part : result.merged) flatten(part, parts);
}

} // namespace

std::vector<Effect> effects(pugi::xml_node filter) {
    const Result whole = FilterReader().read(filter);
    std::vector<const Result*> parts;
    flatten(whole, parts);
    std::vector<Effect> found;
    for (auto part = parts.rbegin(); part != parts.rend(); ++part) {
        const Result& r = **part;
        if (r.source || !r.shaped) continue;
        Effect effect;
        effect.keepsColors = !r.coloured;
        effect.color = r.color, effect.alpha = r.alpha, effect.strength = r.strength, effect.inner = r.inner;
        effect.blurX = r.blurX / ink::blurToSigma, effect.blurY = r.blurY / ink::blurToSigma;
        if (r.x != 0 || r.y != 0) {
            effect.kind = TextEffect::Kind::Shadow;
            effect.distance = std::hypot(r.x, r.y);
            effect.angle = std::atan2(r.y, r.x) * 180 / std::numbers::pi;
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
    const Result whole = FilterReader().read(filter);
    std::vector<const Result*> parts;
    flatten(whole, parts);
    Rect all;
    for (const Result* part : parts) {
        if (!part->shaped) return area; // the filter is not a glow or shadow: it fills the whole area with a colour
        // Renderers replace a Gaussian blur with three box blurs. Together they extend a shape by 2.83 standard deviations.
        const double reachX = (part->blurX * 2.83 + part->spread) * scale, reachY = (part->blurY * 2.83 + part->spread) * scale;
        const Point shift = place.apply({part->x, part->y}) - place.apply({});
        all =
            all.united({area.x - reachX + shift.x, area.y - reachY + shift.y, area.width + 2 * reachX, area.height + 2 * reachY});
    }
    const auto share = [&](const char* name, double fallback) {
        const std::string value = property(filter, name);
        return value.empty()            ? fallback
               : numbers(value).empty() ? fallback
                                        : numbers(value).front() / (value.ends_with('%') ? 100 : 1);
    };
    if (property(filter, "filterUnits") == "userSpaceOnUse")
        return all.intersected(place.transformedBounds(
            {number(filter, "x"), number(filter, "y"), number(filter, "width"), number(filter, "height")}));
    return all.intersected({area.x + share("x", -0.1) * area.width, area.y + share("y", -0.1) * area.height,
                            share("width", 1.2) * area.width, share("height", 1.2) * area.height});
}

} // namespace rt::svg
