#include "runtime/gpu/Canvas.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>
#include <utility>

// Finds the parts of the render target that must be drawn again, by comparing the quads of this frame and the last frame.
namespace rt {

namespace {

// At most `maxParts` separate parts of the target are drawn again. Each part costs some extra time, about as much as drawing
// `partCostInPixels` pixels.
constexpr std::size_t maxParts = 8;
constexpr double partCostInPixels = 64 * 64;

std::uint64_t combinedHash(std::uint64_t look, std::uint64_t more) {
    look = (look ^ more) * 0xff51afd7ed558ccd;
    return look ^ look >> 33;
}
std::uint64_t combinedHash(std::uint64_t look, float a, float b = 0) {
    return combinedHash(look, std::uint64_t{std::bit_cast<std::uint32_t>(a)} << 32 | std::bit_cast<std::uint32_t>(b));
}
std::uint64_t combinedHash(std::uint64_t look, double value) { return combinedHash(look, std::bit_cast<std::uint64_t>(value)); }

// Returns the smallest box of whole pixels that contains all corners.
template <class Corners>
Canvas::PixelBox boxOf(const Corners& corners) {
    static constexpr float far = 1 << 24;
    const auto [left, right] = std::ranges::minmax(corners, {}, [](const auto& corner) { return corner.x; });
    const auto [top, bottom] = std::ranges::minmax(corners, {}, [](const auto& corner) { return corner.y; });
    const auto pixel = [](float edge) { return int(std::floor(std::clamp(edge, -far, far))); };
    return {pixel(left.x), pixel(top.y), pixel(right.x) + 1, pixel(bottom.y) + 1};
}

template <class Corners>
bool covers(const Corners& at, const Canvas::PixelBox& part) {
    const bool upright = (at[0].x == at[3].x && at[0].y == at[1].y) || (at[0].x == at[1].x && at[0].y == at[3].y);
    const auto [left, right] = std::minmax(at[0].x, at[2].x);
    const auto [top, bottom] = std::minmax(at[0].y, at[2].y);
    return upright && left <= float(part.left) && top <= float(part.top) && right >= float(part.right) &&
           bottom >= float(part.bottom);
}

// Returns the boxes of all quads that were added, removed or changed, or that moved in the drawing order.
template <class Trace>
std::vector<Canvas::PixelBox> changedBoxes(std::span<const Trace> before, std::span<const Trace> now) {
    constexpr auto none = std::size_t(-1);
    while (!before.empty() && !now.empty() && before.front().hash == now.front().hash)
        before = before.subspan(1), now = now.subspan(1);
    while (!before.empty() && !now.empty() && before.back().hash == now.back().hash)
        before = before.first(before.size() - 1), now = now.first(now.size() - 1);

    const auto byLook = [](std::span<const Trace> quads) {
        std::vector<std::pair<std::uint64_t, std::size_t>> sorted;
        for (std::size_t i = 0; i < quads.size(); ++i) sorted.emplace_back(quads[i].hash, i);
        std::ranges::sort(sorted);
        return sorted;
    };
    const auto were = byLook(before), are = byLook(now);
    std::vector<std::size_t> origin(now.size(), none); // index of the same quad in `before`
    for (auto was = were.begin(), is = are.begin(); was != were.end() && is != are.end();) {
        if (was->first == is->first)
            origin[(is++)->second] = (was++)->second;
        else
            ++(was->first < is->first ? was : is);
    }

    // `origin[i]` is the old index of quad i in the last frame. Find the longest sequence of quads that are still in their old
    // order. This is the longest increasing subsequence of `origin`.
    // - `ends[n]` is the last quad of a sequence of n + 1 quads. If there are several such sequences, the last quad must have the
    //   smallest possible old index, because then more quads can follow it.
    // - `previous[i]` is the quad before quad i in its sequence.
    std::vector<std::size_t> ends, previous(now.size(), none);
    for (std::size_t i = 0; i < now.size(); ++i) {
        if (origin[i] == none) continue;
        const auto place = std::ranges::lower_bound(ends, origin[i], {}, [&](std::size_t end) { return origin[end]; });
        if (place != ends.begin()) previous[i] = *(place - 1);
        if (place == ends.end())
            ends.push_back(i);
        else
            *place = i;
    }
    std::vector<bool> stayed(before.size()), stays(now.size());
    for (std::size_t i = ends.empty() ? none : ends.back(); i != none; i = previous[i]) stayed[origin[i]] = stays[i] = true;

    std::vector<Canvas::PixelBox> changed;
    for (std::size_t i = 0; i < before.size(); ++i)
        if (!stayed[i]) changed.push_back(before[i].box);
    for (std::size_t i = 0; i < now.size(); ++i)
        if (!stays[i]) changed.push_back(now[i].box);
    return changed;
}

// Adds a box to the parts that must be drawn again. Joins two parts if this saves time, or if there are too many parts.
void addPart(std::vector<Canvas::PixelBox>& parts, const Canvas::PixelBox& box) {
    if (box.empty() || std::ranges::any_of(parts, [&](const Canvas::PixelBox& part) { return part.contains(box); })) return;
    parts.push_back(box);
    while (parts.size() > 1) {
        double least = 0;
        std::pair<std::size_t, std::size_t> pair;
        for (std::size_t i = 1; i < parts.size(); ++i) {
            for (std::size_t j = 0; j < i; ++j) {
                const double growth = parts[i].united(parts[j]).area() - parts[i].area() - parts[j].area();
                if (pair.second == pair.first || growth < least) least = growth, pair = {j, i};
            }
        }
        if (least > partCostInPixels && parts.size() <= maxParts) return;
        parts[pair.first] = parts[pair.first].united(parts[pair.second]);
        parts.erase(parts.begin() + std::ptrdiff_t(pair.second));
    }
}

} // namespace

std::uint64_t Canvas::hashOf(GLuint texture) const {
    for (const auto& spare : offscreenTargets_)
        if (spare->texture == texture) return spare->hash;
    return gpu_.textureVersion(texture);
}

std::uint64_t Canvas::hashOf(const ShaderEffect& effect) const {
    const Matrix& m = effect.maskPlace;
    const Rect& part = effect.maskPart;
    std::uint64_t look = hashOf(effect.mask);
    for (const float value : effect.colorMatrix) look = combinedHash(look, value);
    for (const double value : {m.a, m.b, m.c, m.d, m.tx, m.ty, part.x, part.y, part.width, part.height})
        look = combinedHash(look, value);
    return look;
}

std::vector<Canvas::QuadFingerprint> Canvas::fingerprintsOf(const Pass& pass) const {
    std::vector<QuadFingerprint> traces;
    traces.reserve(pass.vertices.size() / 4);
    for (const DrawCall& call : pass.calls) {
        std::uint64_t manner = combinedHash(std::uint64_t(call.blend), std::uint64_t(call.effectIndex >= 0));
        if (call.effectIndex >= 0) manner = combinedHash(manner, hashOf(effects_[std::size_t(call.effectIndex)]));
        std::array<std::uint64_t, Gpu::textureSlotCount> looks{};
        for (std::size_t i = 0; i < std::size_t(call.slotCount); ++i)
            looks[i] = combinedHash(combinedHash(manner, hashOf(call.slots[i].texture)), std::uint64_t(call.slots[i].sampling));
        for (std::size_t quad = call.firstQuadInPass; quad < call.firstQuadInPass + call.quadCount; ++quad) {
            const std::span corners(&pass.vertices[quad * 4], 4);
            const PixelBox box = boxOf(corners).intersected(call.clip);
            std::uint64_t look = looks[std::size_t(corners[0].slot)];
            // Add the edges of the quad's visible part to the hash `look`, so that a change of the clip rectangle is noticed.
            for (const int edge : {box.left, box.top, box.right, box.bottom}) look = combinedHash(look, std::uint64_t(edge));
            for (const Vertex& corner : corners) {
                look = combinedHash(combinedHash(look, corner.x, corner.y), corner.u, corner.v);
                look = combinedHash(look, std::uint64_t(corner.color));
            }
            traces.push_back({look, box});
        }
    }
    return traces;
}

// Returns the parts of the target that have changed since the last frame, for example the old and the new area of a moving
// button.
std::vector<Canvas::PixelBox> Canvas::changedParts(const Pass& pass) {
    for (const Pass& group : passes_) {
        const auto into =
            std::ranges::find(offscreenTargets_, group.target.framebuffer, [](const auto& spare) { return spare->framebuffer; });
        if (into == offscreenTargets_.end()) continue;
        std::uint64_t look = combinedHash(std::uint64_t(group.targetArea.left), std::uint64_t(group.targetArea.top));
        for (const QuadFingerprint& quad : fingerprintsOf(group)) look = combinedHash(look, quad.hash);
        (*into)->hash = look;
    }
    const PixelBox clip = pass.clip.intersected(pass.targetArea);
    std::uint64_t setting = combinedHash(std::uint64_t(pass.target.framebuffer), std::uint64_t(pass.background));
    for (const int value :
         {pass.target.width, pass.target.height, clip.left, clip.top, clip.right, clip.bottom, int(pass.clearsTarget)})
        setting = combinedHash(setting, std::uint64_t(value));
    const FrameFingerprint before = std::exchange(lastFrame_, {setting, fingerprintsOf(pass)});
    if (before.settingsHash != setting) return {clip};

    std::vector<PixelBox> parts;
    for (const PixelBox& box : changedBoxes<QuadFingerprint>(before.quads, lastFrame_.quads))
        addPart(parts, box.intersected(clip));
    return parts;
}

// Keeps large quads, such as a background, from drawing in the area `hidden`. Must be called before the opaque quad that covers
// this area is added.
void Canvas::cutOutHiddenArea(const PixelBox& hidden, Pass& pass) {
    for (const DrawCall& call : std::exchange(pass.calls, {})) {
        const PixelBox
            all = boxOf(std::span(&pass.vertices[call.firstQuadInPass * 4], 4)).intersected(call.clip).intersected(pass.clip),
            gap = all.intersected(hidden);
        if (call.quadCount > 1 || gap.area() < 4 * partCostInPixels) {
            pass.calls.push_back(call);
            continue;
        }
        for (const PixelBox& rest :
             {PixelBox{all.left, all.top, all.right, gap.top}, PixelBox{all.left, gap.bottom, all.right, all.bottom},
              PixelBox{all.left, gap.top, gap.left, gap.bottom}, PixelBox{gap.right, gap.top, all.right, gap.bottom}}) {
            if (rest.empty()) continue;
            pass.calls.push_back(call);
            pass.calls.back().clip = rest;
        }
    }
}

// Returns a copy of a pass with only those quads that are visible in `part`.
Canvas::Pass Canvas::passForPart(const Pass& whole, const PixelBox& part) {
    Pass piece;
    piece.clip = part;
    piece.target = whole.target;
    piece.targetArea = whole.targetArea;
    piece.clearsTarget = whole.clearsTarget;
    piece.background = whole.background;
    piece.backgroundAlpha = whole.backgroundAlpha;
    for (const DrawCall& call : whole.calls) {
        DrawCall fewer = call;
        fewer.firstQuadInPass = piece.vertices.size() / 4;
        fewer.quadCount = 0;
        for (std::size_t quad = call.firstQuadInPass; quad < call.firstQuadInPass + call.quadCount; ++quad) {
            const std::span corners(&whole.vertices[quad * 4], 4);
            if (boxOf(corners).intersected(call.clip).intersected(part).empty()) continue;
            if (call.blend == Blend::None && call.effectIndex < 0 && call.clip.contains(part) && covers(corners, part)) {
                piece.calls.clear();
                piece.vertices.clear();
                piece.clearsTarget = false;
                fewer.firstQuadInPass = fewer.quadCount = 0;
            }
            if (quad == whole.opaqueQuadIndex) cutOutHiddenArea(whole.opaqueArea, piece);
            piece.vertices.insert(piece.vertices.end(), corners.begin(), corners.end());
            ++fewer.quadCount;
        }
        if (fewer.quadCount > 0) piece.calls.push_back(fewer);
    }
    return piece;
}

} // namespace rt
