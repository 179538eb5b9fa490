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
// `drawCallPixelCost` pixels.
constexpr std::size_t maxParts = 8;
constexpr double drawCallPixelCost = 64 * 64;

std::uint64_t combinedHash(std::uint64_t hash, std::uint64_t value) {
    hash = (hash ^ value) * 0xff51afd7ed558ccd;
    return hash ^ hash >> 33;
}
std::uint64_t combinedHash(std::uint64_t hash, float a, float b = 0) {
    return combinedHash(hash, std::uint64_t{std::bit_cast<std::uint32_t>(a)} << 32 | std::bit_cast<std::uint32_t>(b));
}
std::uint64_t combinedHash(std::uint64_t hash, double value) { return combinedHash(hash, std::bit_cast<std::uint64_t>(value)); }

// Returns a box of whole pixels that contains a quad. `corners` are the four corners of the quad. The box may be one pixel larger
// than necessary.
template <class Corners>
Canvas::PixelBox boxOf(const Corners& corners) {
    // Find the corners that lie farthest to the left, right, top and bottom.
    const auto [left, right] = std::ranges::minmax(corners, {}, [](const auto& corner) { return corner.x; });
    const auto [top, bottom] = std::ranges::minmax(corners, {}, [](const auto& corner) { return corner.y; });

    // Rounds a coordinate down to a whole pixel. Limits very large coordinates, because they do not fit into an int.
    const auto pixel = [](float edge) {
        constexpr auto limit = float(Canvas::maxCoordinate);
        return int(std::floor(std::clamp(edge, -limit, limit)));
    };

    // The right and the lower edge lie behind the last pixel of the quad, so add 1.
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

// Called when a new frame is compared with the last frame. Finds each quad of the new frame in the old frame. Two quads are the
// same if they have the same hash. Returns the old index of each new quad, or `none` if the old frame does not contain the quad.
template <class Fingerprint>
std::vector<std::size_t> findOldIndices(std::span<const Fingerprint> oldQuads, std::span<const Fingerprint> newQuads) {
    // Sort the quads of both frames by their hashes. Store the index of each quad too, because sorting changes the order.
    struct HashedQuad {
        std::uint64_t hash;
        std::size_t quadIndex;
        auto operator<=>(const HashedQuad&) const = default;
    };
    const auto sortedByHash = [](std::span<const Fingerprint> quads) {
        std::vector<HashedQuad> sorted;
        for (std::size_t i = 0; i < quads.size(); ++i) sorted.push_back({quads[i].hash, i});
        std::ranges::sort(sorted);
        return sorted;
    };
    const std::vector<HashedQuad> sortedOldQuads = sortedByHash(oldQuads), sortedNewQuads = sortedByHash(newQuads);

    // Go through both sorted lists at the same time, and look for equal hashes. If the hashes differ, go on to the next quad in
    // the list with the smaller hash.
    std::vector<std::size_t> oldIndices(newQuads.size(), none);
    auto oldQuad = sortedOldQuads.begin();
    auto newQuad = sortedNewQuads.begin();
    while (oldQuad != sortedOldQuads.end() && newQuad != sortedNewQuads.end()) {
        if (oldQuad->hash < newQuad->hash) {
            ++oldQuad; // this quad is only in the old frame
        } else if (newQuad->hash < oldQuad->hash) {
            ++newQuad; // this quad is only in the new frame
        } else {
            oldIndices[newQuad->quadIndex] = oldQuad->quadIndex; // this quad is in both frames
            ++oldQuad;
            ++newQuad;
        }
    }
    return oldIndices;
}

// Returns the longest increasing subsequence of a list: the longest selection in which each number is larger than the number
// before it. For example, for the list 5, 1, 7, 2, 3, this is 1, 2, 3. Returns the positions of these numbers in the list, here
// 1, 3 and 4, in any order. All numbers of the list must be different.
std::vector<std::size_t> longestIncreasingSubsequence(const std::vector<std::size_t>& numbers) {
    // Find an increasing selection for each length. lastPositions[0] is the position of the last number in a selection of one
    // number, lastPositions[1] is the same for two numbers, and so on. If there are several selections of the same length, keep
    // the one with the smallest last number, because more numbers can follow it.
    std::vector<std::size_t> lastPositions;
    std::vector<std::size_t> previousPositions(numbers.size(), none); // for each number, the number before it in its selection
    const auto numberAt = [&](std::size_t position) { return numbers[position]; };
    for (std::size_t position = 0; position < numbers.size(); ++position) {
        // Find the longest selection whose last number is smaller. Longer selections have larger last numbers, so a binary search
        // is possible.
        const auto longer = std::ranges::lower_bound(lastPositions, numbers[position], {}, numberAt);
        const auto length = std::size_t(longer - lastPositions.begin());

        // Add this number to the selection, which makes it longer by one.
        if (length > 0) previousPositions[position] = lastPositions[length - 1];
        if (length == lastPositions.size()) lastPositions.emplace_back();
        lastPositions[length] = position;
    }

    // Collect the numbers of the longest selection, from the last to the first.
    std::vector<std::size_t> selected;
    std::size_t position = lastPositions.empty() ? none : lastPositions.back();
    for (; position != none; position = previousPositions[position]) selected.push_back(position);
    return selected;
}

// Called when a new frame is compared with the last frame. Selects as many quads as possible that are still drawn in their old
// order. All other quads must be drawn again, because they may now be in front of other quads.
// - oldIndices: for each quad of the new frame, its index in the old frame; `none`: the quad is new
// - result: true for each selected quad
//
// For example, if the old indices are 2, 0, 1, the last two quads are selected, because 0 and 1 are in the right order.
std::vector<bool> findUnchangedQuads(const std::vector<std::size_t>& oldIndices) {
    // Leave out the new quads, because they have no old order.
    std::vector<std::size_t> keptQuads, theirOldIndices;
    for (std::size_t quad = 0; quad < oldIndices.size(); ++quad) {
        if (oldIndices[quad] == none) continue;
        keptQuads.push_back(quad);
        theirOldIndices.push_back(oldIndices[quad]);
    }

    // The old order is the order of the old indices. So select as many quads as possible whose old indices increase.
    std::vector<bool> isSelected(oldIndices.size());
    for (const std::size_t position : longestIncreasingSubsequence(theirOldIndices)) isSelected[keptQuads[position]] = true;
    return isSelected;
}

// Compares the quads of the last frame and the new frame. Returns the boxes of all quads that were added, removed or changed, or
// that moved in the drawing order. These boxes must be drawn again.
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

    // Find out which quads of the new frame are unchanged. An unchanged quad was already in the old frame, and is still drawn in
    // the same order. For example, if the quads A, B, C become B, C, A, only B and C are unchanged.
    const std::vector<std::size_t> oldIndices = findOldIndices(oldQuads, newQuads);
    const std::vector<bool> isNewQuadUnchanged = findUnchangedQuads(oldIndices);

    // Mark the same quads in the old frame.
    std::vector<bool> isOldQuadUnchanged(oldQuads.size());
    for (std::size_t i = 0; i < newQuads.size(); ++i)
        if (isNewQuadUnchanged[i]) isOldQuadUnchanged[oldIndices[i]] = true;

    // Return the boxes of all other quads: where they were in the old frame, and where they are in the new frame.
    std::vector<Canvas::PixelBox> boxes;
    for (std::size_t i = 0; i < oldQuads.size(); ++i)
        if (!isOldQuadUnchanged[i]) boxes.push_back(oldQuads[i].box);
    for (std::size_t i = 0; i < newQuads.size(); ++i)
        if (!isNewQuadUnchanged[i]) boxes.push_back(newQuads[i].box);
    return boxes;
}

// Called for each box that has changed since the last frame. Adds the box to `parts`, the parts of the screen that must be drawn
// again. Joins two parts if this saves time, or if there are too many parts.
void mergeChangedArea(std::vector<Canvas::PixelBox>& parts, const Canvas::PixelBox& box) {
    // Do nothing if one of the parts already contains the box.
    if (box.empty() || std::ranges::any_of(parts, [&](const Canvas::PixelBox& part) { return part.contains(box); })) return;
    parts.push_back(box);

    // Join two parts at a time, until it is not worth it any more.
    while (parts.size() > 1) {
        // Find the two parts that can be joined with the fewest extra pixels. Extra pixels are pixels that belong to neither
        // part, but lie in the rectangle around both parts.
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

        // Stop if joining them would take longer than drawing them separately. But if there are too many parts, join them anyway.
        const bool savesTime = fewestExtraPixels <= drawCallPixelCost;
        const bool hasTooManyParts = parts.size() > maxParts;
        if (!savesTime && !hasTooManyParts) return;

        // Replace the two parts by the rectangle around both.
        parts[first] = parts[first].united(parts[second]);
        parts.erase(parts.begin() + std::ptrdiff_t(second));
    }
}

} // namespace

// Returns a number that changes if the pixels of the texture change.
std::uint64_t Canvas::hashOf(GLuint texture) const {
    // If the texture shows a group of objects, its pixels are not drawn yet. So use everything that was recorded for the group.
    for (const RenderPass& pass : offscreenPasses_)
        if (pass.groupTexture == texture) return hashOf(pass);
    return gpu_.textureVersion(texture);
}

// Returns a hash of an effect. An effect changes the colours of a quad, or hides a part of it with a mask. If the hash is the
// same as in the last frame, the effect has not changed.
std::uint64_t Canvas::hashOf(const ShaderEffect& effect) const {
    const Matrix& m = effect.pixelToMask;
    const Rect& part = effect.maskPart;
    std::uint64_t hash = hashOf(effect.mask); // changes if the pixels of the mask change
    for (const float value : effect.colorMatrix) hash = combinedHash(hash, value);
    // Add the place of the mask.
    for (const double value : {m.a, m.b, m.c, m.d, m.tx, m.ty, part.x, part.y, part.width, part.height})
        hash = combinedHash(hash, value);
    return hash;
}

// Calculates a hash for each quad of a pass. A pass contains everything that is drawn into the same target, for example the
// screen. If a quad has the same hash in the next frame, it looks the same and need not be drawn again.
//
// combinedHash() adds a value to a hash. The hash of a quad is made in three steps:
// - callHash: the settings of its draw call
// - textureHashes: `callHash` and the texture of the quad
// - hash: the hash from `textureHashes`, and the place, shape and colour of the quad
std::vector<Canvas::QuadFingerprint> Canvas::fingerprintsOf(const RenderPass& pass) const {
    std::vector<QuadFingerprint> fingerprints;
    fingerprints.reserve(pass.vertices.size() / 4);

    // A draw call draws several quads that have the same settings.
    for (const DrawCall& call : pass.calls) {
        // Step 1: add the settings that all quads of the draw call share, the blend mode and the effect.
        std::uint64_t callHash = combinedHash(std::uint64_t(call.blend), std::uint64_t(call.effectIndex >= 0));
        if (call.effectIndex >= 0) callHash = combinedHash(callHash, hashOf(effects_[std::size_t(call.effectIndex)]));

        // Step 2: the quads can show different textures. For each texture, add its content and the way in which it is read.
        // hashOf() returns a number that changes when the content of the texture changes.
        std::array<std::uint64_t, Gpu::textureSlotCount> textureHashes{};
        for (std::size_t i = 0; i < std::size_t(call.textureCount); ++i) {
            textureHashes[i] = combinedHash(callHash, hashOf(call.textures[i].texture));
            textureHashes[i] = combinedHash(textureHashes[i], std::uint64_t(call.textures[i].sampling));
        }

        // Step 3: begin with the hash of the quad's texture, and add what belongs only to this quad.
        for (std::size_t quad = call.firstQuadInPass; quad < call.firstQuadInPass + call.quadCount; ++quad) {
            const std::span corners(&pass.vertices[quad * 4], 4);
            const PixelBox box = boxOf(corners).intersected(call.clip);              // the visible part of the quad
            std::uint64_t hash = textureHashes[std::size_t(corners[0].textureSlot)]; // all corners have the same slot

            // Add the edges of the visible part, so that a change of the clip rectangle is noticed.
            for (const int edge : {box.left, box.top, box.right, box.bottom}) hash = combinedHash(hash, std::uint64_t(edge));

            // Add the shape of the quad, the part of the texture that it shows, and its colour.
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

// Returns a hash of everything that a pass draws.
std::uint64_t Canvas::hashOf(const RenderPass& pass) const {
    std::uint64_t hash = 0;
    for (const QuadFingerprint& quad : fingerprintsOf(pass)) hash = combinedHash(hash, quad.hash);
    return hash;
}

// Called before a frame is drawn. Returns the parts of the target that have changed since the last frame, for example the old and
// the new area of a moving button. `pass` contains everything that the new frame draws into the target, which is usually the
// screen.
std::vector<Canvas::PixelBox> Canvas::changedParts(const RenderPass& pass) {
    const PixelBox drawnArea = pass.clip.intersected(pass.targetArea);
    const RenderSettings settings{pass.target, drawnArea, pass.background.color.value_or(0), pass.background.keepsOldPixels};

    // Describe the new frame. This includes a hash for each quad, which changes if the quad looks different.
    FrameFingerprint newFrame{settings, fingerprintsOf(pass)};

    std::vector<PixelBox> parts;
    if (newFrame.renderSettings != lastFrame_.renderSettings) {
        parts.push_back(drawnArea); // a setting has changed, so everything must be drawn again
    } else {
        // Find the areas of the quads that are new, have gone, look different or are drawn in another order.
        for (const PixelBox& box : changedBoxes<QuadFingerprint>(lastFrame_.quads, newFrame.quads))
            mergeChangedArea(parts, box.intersected(drawnArea)); // joins areas that are close together
    }

    // Keep the description, to compare it with the next frame.
    lastFrame_ = std::move(newFrame);
    return parts;
}

// Adds a draw call to a pass, a list of draw calls for the same target. Nobody can see these quads in the area `hidden`,
// because an opaque quad is in front of them. If the draw call draws a large quad, such as a background, leaves out this area to
// save time.
void Canvas::addDrawCallWithoutHiddenArea(const DrawCall& call, const PixelBox& hidden, RenderPass& pass) {
    // Find the visible part of the first quad. `gap` is the part of it that can be left out.
    const std::span firstQuad(&pass.vertices[call.firstQuadInPass * 4], 4);
    const PixelBox box = boxOf(firstQuad).intersected(call.clip);
    const PixelBox gap = box.intersected(hidden);

    // To leave out the gap, the quad must be drawn up to four times: once for each side of the gap. This only saves time if the
    // gap is large. Otherwise, add the draw call as it is.
    const bool isSingleQuad = call.quadCount == 1;              // a large quad usually has its own draw call
    const bool savesTime = gap.area() >= 4 * drawCallPixelCost; // each additional draw call costs some time
    if (!isSingleQuad || !savesTime) {
        pass.calls.push_back(call);
        return;
    }

    // Draw the quad once for each side of the gap. A clip rectangle limits the quad to this side.
    const PixelBox above{box.left, box.top, box.right, gap.top}, below{box.left, gap.bottom, box.right, box.bottom},
        leftOf{box.left, gap.top, gap.left, gap.bottom}, rightOf{gap.right, gap.top, box.right, gap.bottom};
    for (const PixelBox& visiblePart : {above, below, leftOf, rightOf}) {
        if (visiblePart.empty()) continue;
        pass.calls.push_back(call);
        pass.calls.back().clip = visiblePart;
    }
}

// Called when a part of the screen must be drawn again. Returns the index of the last opaque quad that covers the whole part.
// Nobody can see the quads behind it, so they need not be drawn. Returns no value if there is no such quad.
std::optional<std::size_t> Canvas::findQuadThatFills(const PixelBox& part, const RenderPass& pass) {
    std::optional<std::size_t> lastFound;
    for (const DrawCall& call : pass.calls) {
        // Skip the draw call if its quads may be transparent, or if its clip rectangle hides some of the part.
        const bool isOpaque = call.blend == Blend::None && call.effectIndex < 0;
        if (!isOpaque || !call.clip.contains(part)) continue;

        // Later quads are in front of earlier quads, so keep the last one that is found.
        for (std::size_t quad = call.firstQuadInPass; quad < call.firstQuadInPass + call.quadCount; ++quad)
            if (coversPart(std::span(&pass.vertices[quad * 4], 4), part)) lastFound = quad;
    }
    return lastFound;
}

// Called when a part of the screen must be drawn again. `whole` draws the whole screen, and `cropped` draws only this part.
// Adds a draw call of `whole` to `cropped`, but only with the quads that are visible in this part.
void Canvas::addVisibleQuads(const DrawCall& call, const RenderPass& whole, RenderPass& cropped) {
    // Make a draw call with the same settings. It never draws outside the part, and has no quads yet.
    DrawCall visibleCall = call;
    visibleCall.clip = call.clip.intersected(cropped.clip);
    visibleCall.firstQuadInPass = cropped.vertices.size() / 4; // each quad has four vertices
    visibleCall.quadCount = 0;

    // Copy the quads that are at least partly visible.
    const std::size_t end = call.firstQuadInPass + call.quadCount;
    for (std::size_t quad = call.firstQuadInPass; quad < end; ++quad) {
        const std::span corners(&whole.vertices[quad * 4], 4);
        const bool isVisible = !boxOf(corners).intersected(visibleCall.clip).empty();
        if (!isVisible) continue;
        cropped.vertices.insert(cropped.vertices.end(), corners.begin(), corners.end());
        ++visibleCall.quadCount;
    }
    if (visibleCall.quadCount == 0) return;

    // Add the draw call. The first `whole.quadsBehindOpaqueArea` quads are behind a large opaque picture. If the draw call only
    // contains such quads, leave out the area that the picture hides.
    const bool isBehindOpaqueArea = end <= whole.quadsBehindOpaqueArea;
    if (isBehindOpaqueArea)
        addDrawCallWithoutHiddenArea(visibleCall, whole.opaqueArea, cropped);
    else
        cropped.calls.push_back(visibleCall);
}

// Called for each rectangle of the screen that has changed, for example around a moving button. `part` is this rectangle. `whole`
// contains all quads of the frame, from back to front. Returns only what is needed to draw the rectangle.
Canvas::RenderPass Canvas::croppedPass(const RenderPass& whole, const PixelBox& part) {
    // Draw into the same target, but only inside the rectangle.
    RenderPass cropped;
    cropped.clip = part;
    cropped.target = whole.target;
    cropped.targetArea = whole.targetArea;
    cropped.background = whole.background;

    // If an opaque quad fills the whole rectangle, nobody can see the quads behind it and the background. So begin with this
    // quad.
    std::size_t firstQuad = 0;
    if (const std::optional<std::size_t> fillingQuad = findQuadThatFills(part, whole)) {
        firstQuad = *fillingQuad;
        cropped.background.keepsOldPixels = true; // do not draw the background
    }

    // Add the quads that are visible in the rectangle.
    for (DrawCall call : whole.calls) {
        call.leaveOutQuadsBefore(firstQuad);
        addVisibleQuads(call, whole, cropped);
    }
    return cropped;
}

} // namespace rt
