#include "runtime/gpu/Canvas.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>
#include <utility>

// Finds the parts of the render target that must be drawn again, by comparing the quads of this frame and the last frame. Two
// quads are the same if their fingerprints have the same hash.
namespace rt {

namespace {

// At most `maxParts` separate parts of the target are drawn again. Each part costs some extra time, about as much as drawing
// `partCostInPixels` pixels.
constexpr std::size_t maxParts = 8;
constexpr double partCostInPixels = 64 * 64;

std::uint64_t combinedHash(std::uint64_t hash, std::uint64_t value) {
    hash = (hash ^ value) * 0xff51afd7ed558ccd;
    return hash ^ hash >> 33;
}
std::uint64_t combinedHash(std::uint64_t hash, float a, float b = 0) {
    return combinedHash(hash, std::uint64_t{std::bit_cast<std::uint32_t>(a)} << 32 | std::bit_cast<std::uint32_t>(b));
}
std::uint64_t combinedHash(std::uint64_t hash, double value) { return combinedHash(hash, std::bit_cast<std::uint64_t>(value)); }

// Returns a box of whole pixels that contains all corners. The box may be one pixel larger than necessary.
template <class Corners>
Canvas::PixelBox boxOf(const Corners& corners) {
    const auto [left, right] = std::ranges::minmax(corners, {}, [](const auto& corner) { return corner.x; });
    const auto [top, bottom] = std::ranges::minmax(corners, {}, [](const auto& corner) { return corner.y; });
    const auto pixel = [](float edge) {
        constexpr auto limit = float(Canvas::maxCoordinate);
        return int(std::floor(std::clamp(edge, -limit, limit)));
    };
    return {pixel(left.x), pixel(top.y), pixel(right.x) + 1, pixel(bottom.y) + 1};
}

// Returns true if a quad covers a whole part of the target.
template <class Corners>
bool coversPart(const Corners& corners, const Canvas::PixelBox& part) {
    const bool isUpright = (corners[0].x == corners[3].x && corners[0].y == corners[1].y) ||
                           (corners[0].x == corners[1].x && corners[0].y == corners[3].y);
    const auto [left, right] = std::minmax(corners[0].x, corners[2].x);
    const auto [top, bottom] = std::minmax(corners[0].y, corners[2].y);
    return isUpright && left <= float(part.left) && top <= float(part.top) && right >= float(part.right) &&
           bottom >= float(part.bottom);
}

constexpr auto none = std::size_t(-1); // instead of an index

// Finds each quad of the new frame in the old frame. Returns the quads' indices in the old frame; `none`: the quad is new.
template <class Fingerprint>
std::vector<std::size_t> findOldIndices(std::span<const Fingerprint> oldQuads, std::span<const Fingerprint> newQuads) {
    struct HashedQuad {
        std::uint64_t hash;
        std::size_t index;
        auto operator<=>(const HashedQuad&) const = default;
    };
    const auto sortedByHash = [](std::span<const Fingerprint> quads) {
        std::vector<HashedQuad> sorted;
        for (std::size_t i = 0; i < quads.size(); ++i) sorted.push_back({quads[i].hash, i});
        std::ranges::sort(sorted);
        return sorted;
    };
    const std::vector<HashedQuad> sortedOldQuads = sortedByHash(oldQuads), sortedNewQuads = sortedByHash(newQuads);
    std::vector<std::size_t> oldIndices(newQuads.size(), none);
    auto oldQuad = sortedOldQuads.begin();
    auto newQuad = sortedNewQuads.begin();
    while (oldQuad != sortedOldQuads.end() && newQuad != sortedNewQuads.end()) {
        if (oldQuad->hash < newQuad->hash) {
            ++oldQuad;
        } else if (newQuad->hash < oldQuad->hash) {
            ++newQuad;
        } else {
            oldIndices[newQuad->index] = oldQuad->index;
            ++oldQuad;
            ++newQuad;
        }
    }
    return oldIndices;
}

// Selects as many quads of the new frame as possible that are still drawn in their old order. All other quads must be drawn
// again, because they may now be in front of other quads. `oldIndices` contains the old index of each new quad; `none`: the quad
// did not exist. Returns true for each selected quad. For example, with the old indices 2, 0, 1, the last two quads are selected.
//
// Uses the standard algorithm for the longest increasing subsequence.
std::vector<bool> findQuadsInOldOrder(const std::vector<std::size_t>& oldIndices) {
    // Forms sequences of quads with increasing old indices. `lastQuads` contains the last quad of a sequence of 1 quad, of 2
    // quads, and so on. Of several sequences with the same length, keeps the one that ends with the smallest old index, because
    // it is the easiest to continue. In the example, `lastQuads` is first {0}, then {1}, and finally {1, 2}.
    std::vector<std::size_t> lastQuads;
    std::vector<std::size_t> previousQuads(oldIndices.size(), none); // for each quad, the quad before it in its sequence
    const auto oldIndexOf = [&](std::size_t quad) { return oldIndices[quad]; };
    for (std::size_t quad = 0; quad < oldIndices.size(); ++quad) {
        if (oldIndices[quad] == none) continue;
        // Append the quad to the longest sequence that it can continue. The new sequence replaces the old one of the same length.
        const auto replacedQuad = std::ranges::lower_bound(lastQuads, oldIndices[quad], {}, oldIndexOf);
        if (replacedQuad != lastQuads.begin()) previousQuads[quad] = *std::prev(replacedQuad);
        if (replacedQuad != lastQuads.end())
            *replacedQuad = quad;
        else
            lastQuads.push_back(quad); // there was no sequence of this length yet
    }

    // Select the quads of the longest sequence, starting with its last quad.
    std::vector<bool> isSelected(oldIndices.size());
    std::size_t quad = lastQuads.empty() ? none : lastQuads.back();
    while (quad != none) {
        isSelected[quad] = true;
        quad = previousQuads[quad];
    }
    return isSelected;
}

// Returns the boxes of all quads that were added, removed or changed, or that moved in the drawing order.
template <class Fingerprint>
std::vector<Canvas::PixelBox> changedBoxes(std::span<const Fingerprint> oldQuads, std::span<const Fingerprint> newQuads) {
    // Usually, only a few quads change. To save time, first leave out the equal quads at the beginning and at the end.
    while (!oldQuads.empty() && !newQuads.empty() && oldQuads.front().hash == newQuads.front().hash) {
        oldQuads = oldQuads.subspan(1);
        newQuads = newQuads.subspan(1);
    }
    while (!oldQuads.empty() && !newQuads.empty() && oldQuads.back().hash == newQuads.back().hash) {
        oldQuads = oldQuads.first(oldQuads.size() - 1);
        newQuads = newQuads.first(newQuads.size() - 1);
    }

    // The index in `oldQuads` of each new quad; `none`: the quad did not exist.
    const std::vector<std::size_t> oldIndices = findOldIndices(oldQuads, newQuads);
    // A quad also counts as changed if it was moved in front of other quads or behind them. For example, if the frame A, B, C
    // becomes B, C, A, only B and C are unchanged.
    const std::vector<bool> isNewQuadUnchanged = findQuadsInOldOrder(oldIndices);
    std::vector<bool> isOldQuadUnchanged(oldQuads.size());
    for (std::size_t i = 0; i < newQuads.size(); ++i)
        if (isNewQuadUnchanged[i]) isOldQuadUnchanged[oldIndices[i]] = true;
    std::vector<Canvas::PixelBox> boxes;
    for (std::size_t i = 0; i < oldQuads.size(); ++i)
        if (!isOldQuadUnchanged[i]) boxes.push_back(oldQuads[i].box);
    for (std::size_t i = 0; i < newQuads.size(); ++i)
        if (!isNewQuadUnchanged[i]) boxes.push_back(newQuads[i].box);
    return boxes;
}

// Adds a box to the parts that must be drawn again. Joins two parts if this saves time, or if there are too many parts.
void addPart(std::vector<Canvas::PixelBox>& parts, const Canvas::PixelBox& box) {
    if (box.empty() || std::ranges::any_of(parts, [&](const Canvas::PixelBox& part) { return part.contains(box); })) return;
    parts.push_back(box);
    while (parts.size() > 1) {
        // Find the two parts that can be joined with the fewest extra pixels.
        std::size_t first = 0, second = 0;
        double fewestExtraPixels = HUGE_VAL;
        for (std::size_t i = 1; i < parts.size(); ++i) {
            for (std::size_t j = 0; j < i; ++j) {
                const double extraPixels = parts[i].united(parts[j]).area() - parts[i].area() - parts[j].area();
                if (extraPixels >= fewestExtraPixels) continue;
                fewestExtraPixels = extraPixels;
                first = j;
                second = i;
            }
        }
        const bool savesTime = fewestExtraPixels <= partCostInPixels;
        const bool hasTooManyParts = parts.size() > maxParts;
        if (!savesTime && !hasTooManyParts) return;
        parts[first] = parts[first].united(parts[second]);
        parts.erase(parts.begin() + std::ptrdiff_t(second));
    }
}

} // namespace

std::uint64_t Canvas::hashOf(GLuint texture) const {
    for (const auto& target : offscreenTargets_)
        if (target->texture == texture) return target->hash;
    return gpu_.textureVersion(texture);
}

std::uint64_t Canvas::hashOf(const ShaderEffect& effect) const {
    const Matrix& m = effect.maskPlace;
    const Rect& part = effect.maskPart;
    std::uint64_t hash = hashOf(effect.mask);
    for (const float value : effect.colorMatrix) hash = combinedHash(hash, value);
    for (const double value : {m.a, m.b, m.c, m.d, m.tx, m.ty, part.x, part.y, part.width, part.height})
        hash = combinedHash(hash, value);
    return hash;
}

// Calculates a hash for each quad of a pass. If a quad has the same hash in the next frame, it looks the same and need not be
// drawn again.
std::vector<Canvas::QuadFingerprint> Canvas::fingerprintsOf(const Pass& pass) const {
    std::vector<QuadFingerprint> fingerprints;
    fingerprints.reserve(pass.vertices.size() / 4);
    for (const DrawCall& call : pass.calls) {
        std::uint64_t callHash = combinedHash(std::uint64_t(call.blend), std::uint64_t(call.effectIndex >= 0));
        if (call.effectIndex >= 0) callHash = combinedHash(callHash, hashOf(effects_[std::size_t(call.effectIndex)]));
        // All quads with the same texture start with the same hash: of the draw call's settings and this texture.
        std::array<std::uint64_t, Gpu::textureSlotCount> textureHashes{};
        for (std::size_t i = 0; i < std::size_t(call.slotCount); ++i) {
            textureHashes[i] = combinedHash(callHash, hashOf(call.slots[i].texture));
            textureHashes[i] = combinedHash(textureHashes[i], std::uint64_t(call.slots[i].sampling));
        }
        for (std::size_t quad = call.firstQuadInPass; quad < call.firstQuadInPass + call.quadCount; ++quad) {
            const std::span corners(&pass.vertices[quad * 4], 4);
            const PixelBox box = boxOf(corners).intersected(call.clip);
            std::uint64_t hash = textureHashes[std::size_t(corners[0].slot)];
            // Include the edges of the quad's visible part, so that a change of the clip rectangle is noticed.
            for (const int edge : {box.left, box.top, box.right, box.bottom}) hash = combinedHash(hash, std::uint64_t(edge));
            for (const Vertex& corner : corners) {
                hash = combinedHash(hash, corner.x, corner.y);
                hash = combinedHash(hash, corner.u, corner.v);
                hash = combinedHash(hash, std::uint64_t(corner.color));
            }
            fingerprints.push_back({hash, box});
        }
    }
    return fingerprints;
}

Canvas::OffscreenTarget* Canvas::findOffscreenTarget(GLuint framebuffer) const {
    for (const auto& target : offscreenTargets_)
        if (target->framebuffer == framebuffer) return target.get();
    return nullptr;
}

// Some groups of objects are drawn into a texture, which then appears on the screen. Calculates a hash of all quads in each of
// these textures. If the hash changes, the texture looks different and must be drawn on the screen again.
void Canvas::updateGroupHashes() {
    // A group can contain another group. The inner group comes first, so its hash is ready when the outer group needs it.
    for (const Pass& pass : texturePasses_) {
        OffscreenTarget* const groupTarget = findOffscreenTarget(pass.target.framebuffer);
        const bool drawsGroup = groupTarget != nullptr;
        if (!drawsGroup) continue;
        std::uint64_t hash = combinedHash(std::uint64_t(pass.targetArea.left), std::uint64_t(pass.targetArea.top));
        for (const QuadFingerprint& quad : fingerprintsOf(pass)) hash = combinedHash(hash, quad.hash);
        groupTarget->hash = hash;
    }
}

// Returns the parts of the target that have changed since the last frame, for example the old and the new area of a moving
// button. `pass` contains everything that the new frame draws into the target.
std::vector<Canvas::PixelBox> Canvas::changedParts(const Pass& pass) {
    const PixelBox drawnArea = pass.clip.intersected(pass.targetArea);
    const FrameSettings settings{pass.target, drawnArea, pass.background.color.value_or(0), pass.background.keepsOldPixels};
    // The fingerprint of a quad changes if the quad looks different. Some quads show a texture with a group of objects. Their
    // fingerprints contain the hash of the group, so update these hashes first.
    updateGroupHashes();
    FrameFingerprint newFrame{settings, fingerprintsOf(pass)};

    std::vector<PixelBox> parts;
    if (newFrame.settings != lastFrame_.settings) {
        parts.push_back(drawnArea); // everything must be drawn again
    } else {
        for (const PixelBox& box : changedBoxes<QuadFingerprint>(lastFrame_.quads, newFrame.quads))
            addPart(parts, box.intersected(drawnArea)); // joins the box with a part that is close to it
    }
    lastFrame_ = std::move(newFrame);
    return parts;
}

// Adds a draw call to a pass. If it draws a large quad, such as a background, keeps it from drawing in the area `hidden`.
void Canvas::addAroundHiddenArea(const DrawCall& call, const PixelBox& hidden, Pass& pass) {
    const std::span firstQuad(&pass.vertices[call.firstQuadInPass * 4], 4);
    const PixelBox box = boxOf(firstQuad).intersected(call.clip).intersected(pass.clip);
    const PixelBox gap = box.intersected(hidden);
    const bool isSingleQuad = call.quadCount == 1;             // a large quad usually has its own draw call
    const bool savesTime = gap.area() >= 4 * partCostInPixels; // instead of one draw call, there can be four
    if (!isSingleQuad || !savesTime) {
        pass.calls.push_back(call);
        return;
    }
    // Draw the quad once for each side of the gap.
    const PixelBox above{box.left, box.top, box.right, gap.top}, below{box.left, gap.bottom, box.right, box.bottom},
        leftOf{box.left, gap.top, gap.left, gap.bottom}, rightOf{gap.right, gap.top, box.right, gap.bottom};
    for (const PixelBox& visiblePart : {above, below, leftOf, rightOf}) {
        if (visiblePart.empty()) continue;
        pass.calls.push_back(call);
        pass.calls.back().clip = visiblePart;
    }
}

// Returns the index of the last opaque quad that covers the whole part. Nobody can see the quads behind it.
std::optional<std::size_t> Canvas::findQuadThatFills(const PixelBox& part, const Pass& pass) {
    std::optional<std::size_t> lastFound;
    for (const DrawCall& call : pass.calls) {
        const bool isOpaque = call.blend == Blend::None && call.effectIndex < 0;
        if (!isOpaque || !call.clip.contains(part)) continue;
        for (std::size_t quad = call.firstQuadInPass; quad < call.firstQuadInPass + call.quadCount; ++quad)
            if (coversPart(std::span(&pass.vertices[quad * 4], 4), part)) lastFound = quad;
    }
    return lastFound;
}

// Copies the quads of a draw call from the pass `from` to the pass `to`. Leaves out all quads before `firstQuad`, and quads that
// lie outside the clip rectangle of `to`. Returns a draw call that draws the copied quads.
Canvas::DrawCall Canvas::copyVisibleQuads(const DrawCall& call, const Pass& from, std::size_t firstQuad, Pass& to) {
    DrawCall copy = call;
    copy.firstQuadInPass = to.vertices.size() / 4;
    copy.quadCount = 0;
    const std::size_t end = call.firstQuadInPass + call.quadCount;
    for (std::size_t quad = std::max(call.firstQuadInPass, firstQuad); quad < end; ++quad) {
        const std::span corners(&from.vertices[quad * 4], 4);
        const bool isVisible = !boxOf(corners).intersected(call.clip).intersected(to.clip).empty();
        if (!isVisible) continue;
        to.vertices.insert(to.vertices.end(), corners.begin(), corners.end());
        ++copy.quadCount;
    }
    return copy;
}

// In each frame, only some rectangles of the screen have changed, for example around a moving button. Called for each of these
// rectangles (`part`). `whole` contains all quads of the frame, from back to front. Returns only what is needed to draw the
// rectangle.
Canvas::Pass Canvas::croppedPass(const Pass& whole, const PixelBox& part) {
    // Draw into the same target, but only inside the rectangle.
    Pass cropped;
    cropped.clip = part;
    cropped.target = whole.target;
    cropped.targetArea = whole.targetArea;
    cropped.background = whole.background;

    // If an opaque quad fills the whole rectangle, nobody can see what is behind this quad. So begin with this quad.
    std::size_t firstQuad = 0;
    if (const std::optional<std::size_t> fillingQuad = findQuadThatFills(part, whole)) {
        firstQuad = *fillingQuad;
        cropped.background.keepsOldPixels = true; // do not draw the background
    }

    // Add this quad and the quads in front of it, but only those that are inside the rectangle.
    for (const DrawCall& call : whole.calls) {
        const DrawCall visibleCall = copyVisibleQuads(call, whole, firstQuad, cropped); // adds the quads to `cropped.vertices`
        if (visibleCall.quadCount == 0) continue;

        // The largest opaque quad of the frame may hide a part of these quads. Do not draw this part.
        const PixelBox hiddenArea = whole.hiddenAreaOf(call);  // empty if the quads are not behind it
        addAroundHiddenArea(visibleCall, hiddenArea, cropped); // adds the draw call to `cropped.calls`
    }
    return cropped;
}

} // namespace rt
