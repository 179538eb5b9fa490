#include "runtime/gpu/Canvas.h"

#include "runtime/data/Guard.h"
#include "runtime/display/DisplayObject.h"

#include <algorithm>
#include <cmath>

namespace rt {

namespace {

constexpr double minVisibleAlpha = 1.0 / 512; // a quad with a lower alpha is invisible on the screen
// An opaque quad with at least this many pixels is drawn without blending, which is faster in spite of the additional draw call.
constexpr double minLargeQuadPixels = 256 * 256;
// A quad with at least this many pixels starts a new draw call if its texture is not in the last draw call yet.
constexpr double minHugeQuadPixels = 4 * minLargeQuadPixels;
// The width and height of off-screen targets are multiples of `offscreenSizeStep`, so that objects of similar size can use the
// same target. A target that was not used for `maxIdleFrames` frames is deleted.
constexpr int offscreenSizeStep = 64, maxIdleFrames = 60;
constexpr std::array<float, 20> identityColorMatrix{1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0};

// A colour matrix changes the colours of an object, for example to make it grey. This function returns a matrix that has the same
// effect as applying first `inner` and then `outer`. Each matrix has 4 rows of 5 numbers. Filter.h explains them.
std::array<float, 20> combinedColorMatrix(const std::array<float, 20>& outer, const std::array<float, 20>& inner) {
    std::array<float, 20> combined{};
    // Multiply the two matrices.
    for (std::size_t row = 0; row < 4; ++row) {
        for (std::size_t column = 0; column < 5; ++column) {
            // Column 4 contains numbers that are added to the result, and not multiplied by a colour.
            float sum = column == 4 ? outer[row * 5 + 4] : 0;
            for (std::size_t k = 0; k < 4; ++k) sum += outer[row * 5 + k] * inner[k * 5 + column];
            combined[row * 5 + column] = sum;
        }
    }
    return combined;
}

Rect toRect(const Canvas::PixelBox& box) {
    return {double(box.left), double(box.top), double(box.right - box.left), double(box.bottom - box.top)};
}

std::array<Point, 4> cornersOf(const Rect& r) {
    return {Point{r.left(), r.top()}, {r.right(), r.top()}, {r.right(), r.bottom()}, {r.left(), r.bottom()}};
}

std::array<Point, 4> transformedCorners(const Matrix& m, const Rect& r) {
    std::array<Point, 4> corners = cornersOf(r);
    for (Point& corner : corners) corner = m.transformedPoint(corner);
    return corners;
}

// Converts a rectangle to other coordinates. `from` and `to` are the same area in the old and in the new coordinates.
Rect convertedRect(const Rect& rect, const Rect& from, const Rect& to) {
    const double stretchX = to.width / from.width, stretchY = to.height / from.height;
    return {to.x + (rect.x - from.x) * stretchX, to.y + (rect.y - from.y) * stretchY, rect.width * stretchX,
            rect.height * stretchY};
}

double alphaOf(std::uint32_t vertexColor) { return double(vertexColor >> 24) / 255; }

// Converts a vertex colour (0xAABBGGRR, premultiplied by alpha) to a Color (0xRRGGBB, not premultiplied).
Color unpremultipliedColor(std::uint32_t vertexColor) {
    const double alpha = alphaOf(vertexColor);
    if (alpha == 0) return 0; // invisible, so the colour does not matter

    // Divide red, green and blue by alpha.
    const auto channel = [&](int shift) {
        return Color(std::lround(std::min(255.0, double(vertexColor >> shift & 0xff) / alpha)));
    };
    const Color red = channel(0), green = channel(8), blue = channel(16);
    return red << 16 | green << 8 | blue;
}

// Returns a matrix that moves and stretches the rectangle `from`, so that it becomes the rectangle `to`.
Matrix matrixBetween(const Rect& from, const Rect& to) {
    const Matrix moveToOrigin{1, 0, 0, 1, -from.x, -from.y};
    const Matrix stretchAndMove{to.width / from.width, 0, 0, to.height / from.height, to.x, to.y};
    return stretchAndMove * moveToOrigin;
}

// Returns `oldTexture` if it has the right size and scale, otherwise a new texture.
TexturePtr reusedOrNewTexture(const TexturePtr& oldTexture, double width, double height, double scale) {
    const bool canReuse =
        oldTexture && oldTexture->width() == width && oldTexture->height() == height && oldTexture->scale() == scale;
    return canReuse ? oldTexture : Texture::renderTarget(width, height, scale);
}

double areaScaleOf(const Matrix& m) { return std::abs(m.a * m.d - m.b * m.c); } // how much larger the matrix makes an area

// How large a texture is drawn, and where.
struct Placement {
    const Rect& textureRect;    // the part of the texture that is drawn, in its pixels
    Rect area;                  // the area that this part fills
    const Matrix& targetMatrix; // converts `area` to pixels of the target
    double coveredPixelCount = area.width * area.height * areaScaleOf(targetMatrix); // number of target pixels in the area

    std::array<Point, 4> corners() const { return transformedCorners(targetMatrix, area); } // in pixels of the target

    // Number of target pixels for each pixel of the texture.
    double scaleX() const { return std::hypot(targetMatrix.a, targetMatrix.b) * area.width / textureRect.width; }
    double scaleY() const { return std::hypot(targetMatrix.c, targetMatrix.d) * area.height / textureRect.height; }

    // Returns the pixels of the target that a part of the texture fills.
    Rect targetPixels(const Rect& texturePart) const {
        return targetMatrix.transformedBounds(convertedRect(texturePart, textureRect, area));
    }

    bool isShrunk() const { return std::min(scaleX(), scaleY()) < 1; }
    // Half the width and half the height are a quarter of the pixels.
    bool isBelowHalfSize() const { return coveredPixelCount < textureRect.width * textureRect.height / 4; }

    // Returns true if each pixel of the texture exactly fills one pixel of the target.
    bool isPixelForPixel() const {
        const auto isSame = [](double a, double b) { return std::abs(a - b) < 1e-3; };
        const auto isWhole = [&](double number) { return isSame(number, std::round(number)); };
        const Point corner = targetMatrix.transformedPoint({area.x, area.y});
        const bool hasSameSize = isSame(std::abs(targetMatrix.a) * area.width, textureRect.width) &&
                                 isSame(std::abs(targetMatrix.d) * area.height, textureRect.height);
        return targetMatrix.b == 0 && targetMatrix.c == 0 && hasSameSize && isWhole(corner.x) && isWhole(corner.y) &&
               isWhole(textureRect.x) && isWhole(textureRect.y);
    }
};

// Returns the placement of a texture that is drawn so that it fills `area`. `place` converts `area` to pixels of the target. The
// texture's transparent margins are not stored, so the placement leaves them out.
Placement placementOf(const Texture& texture, const Rect& area, const Matrix& place) {
    const Rect areaWithPixels = convertedRect(texture.trimmedFrame(), texture.untrimmedFrame(), area);
    return {texture.pixelArea(), areaWithPixels, place};
}

// Returns the place of a point in an area: (0, 0) is the upper left corner, and (1, 1) is the lower right corner.
Point relativePosition(Point point, const Canvas::PixelBox& area) {
    return {(point.x - area.left) / (area.right - area.left), (point.y - area.top) / (area.bottom - area.top)};
}

// Converts a part of an OpenGL texture from pixels to the numbers that OpenGL expects, from 0 to 1.
Rect textureCoordinatesOf(const Rect& pixels, const Texture::PixelStorage& texture) {
    return {pixels.x / texture.width, pixels.y / texture.height, pixels.width / texture.width, pixels.height / texture.height};
}

// Chooses how a texture is read if neighbouring pixels may be mixed. Smooth mixes four pixels at a time. If the texture is drawn
// in less than half of its size, Smooth would leave out some pixels. Then a smaller copy of the texture is read instead.
Sampling chooseSmoothSampling(Texture::PixelStorage& storage, const Placement& placement) {
    const bool needsSmallerCopy = placement.isBelowHalfSize() && storage.hasMipmaps();
    if (!needsSmallerCopy) return Sampling::Smooth;

    // There are two copies, with 1/2 and 1/4 of the size. The smaller copy looks more blurred. So use it only if the texture is
    // drawn clearly smaller than 1/4.
    constexpr double clearlyBelowQuarter = 0.21;
    const bool needsSmallestCopy = std::max(placement.scaleX(), placement.scaleY()) < clearlyBelowQuarter;
    return needsSmallestCopy ? Sampling::QuarterSize : Sampling::HalfSize;
}

// Called when a texture is drawn. Chooses how the graphics card reads the pixels of the texture. `smooth` is false if an enlarged
// texture must keep the sharp edges of its pixels.
Sampling chooseSampling(Texture::PixelStorage& storage, const Placement& placement, bool smooth) {
    // In its original size, a texture looks the same if its pixels are not mixed. For a large texture, this saves much time.
    const bool isLarge = placement.coveredPixelCount >= minLargeQuadPixels;
    if (isLarge && placement.isPixelForPixel()) return Sampling::Nearest;

    if (smooth) return chooseSmoothSampling(storage, placement);

    // Nearest keeps the edges sharp. But it would leave out pixels of a shrunk texture.
    return placement.isShrunk() ? Sampling::Smooth : Sampling::Nearest;
}

// Finds out which pixels of a quad are opaque.
template <class Quad>
void markOpaquePixels(Quad& quad, const Texture::PixelStorage& storage, const Placement& placement) {
    // It takes time to check all pixels of the texture. This is only worth it for a large quad.
    quad.isTextureOpaque = placement.coveredPixelCount >= minLargeQuadPixels && storage.isOpaque(placement.textureRect);
    // The largest opaque part is only known for textures from paintToTexture(), which do not share their storage.
    const bool hasOpaquePart = !storage.opaqueArea.empty() && placement.targetMatrix.isAxisAligned();
    if (hasOpaquePart) quad.opaquePart = placement.targetPixels(storage.opaqueArea);
}

// Passes a colour matrix to the shader, which then changes the colours of everything that it draws. The matrix has 4 rows of 5
// numbers: 4 factors, and a number that is added to the result. Filter.h explains them.
void setColorMatrix(const ShaderProgram& program, const std::array<float, 20>& matrix) {
    // OpenGL has no type for such a matrix. So pass the factors and the added numbers separately.
    std::array<float, 16> factors{}; // column by column, as OpenGL expects them
    std::array<float, 4> offsets{};
    for (std::size_t row = 0; row < 4; ++row) {
        for (std::size_t column = 0; column < 4; ++column) factors[column * 4 + row] = matrix[row * 5 + column];
        offsets[row] = matrix[row * 5 + 4];
    }
    glUniformMatrix4fv(program.colorMatrixUniform, 1, GL_FALSE, factors.data());
    glUniform4fv(program.colorOffsetUniform, 1, offsets.data());
}

// Makes the shader stretch an area of the painted scene over the whole target. The shader calculates `pixel * scale + offset`.
// The result is -1 at the left and upper edge of the area, and 1 at the right and lower edge.
void setVisibleArea(const ShaderProgram& program, const Canvas::PixelBox& area) {
    const double width = area.right - area.left, height = area.bottom - area.top;
    const double scaleX = 2 / width, scaleY = 2 / height;
    const double offsetX = -1 - 2 * area.left / width, offsetY = -1 - 2 * area.top / height;
    glUniform4f(program.viewUniform, float(scaleX), float(scaleY), float(offsetX), float(offsetY));
}

// Tells the shader where the mask lies. `pixelToMask` converts pixels of the target to positions on the mask's texture. `part` is
// the part of this texture that contains the mask.
void setMaskPlace(const ShaderProgram& program, const Matrix& pixelToMask, const Rect& part) {
    const Matrix& m = pixelToMask;
    const float columns[] = {float(m.a), float(m.b), 0, float(m.c), float(m.d), 0, float(m.tx), float(m.ty), 1};
    glUniformMatrix3fv(program.pixelToMaskUniform, 1, GL_FALSE, columns);
    glUniform4f(program.maskPartUniform, float(part.left()), float(part.top()), float(part.right()), float(part.bottom()));
}

} // namespace

Canvas::PixelBox Canvas::PixelBox::intersected(const PixelBox& o) const {
    return {std::max(left, o.left), std::max(top, o.top), std::min(right, o.right), std::min(bottom, o.bottom)};
}

Canvas::PixelBox Canvas::PixelBox::united(const PixelBox& o) const {
    return {std::min(left, o.left), std::min(top, o.top), std::max(right, o.right), std::max(bottom, o.bottom)};
}

int Canvas::roundedDown(double edge) { return int(std::floor(std::clamp(edge, double(-maxCoordinate), double(maxCoordinate)))); }

Canvas::~Canvas() {
    for (const auto& target : offscreenTargets_) gpu_.deleteTexture(target->texture, target->framebuffer, gpu_.contextNumber());
    if (vertexBuffer_) glDeleteBuffers(1, &vertexBuffer_);
}

// Draws the output of `paint`, for example a frame of the game. First records everything as a list of draw calls (a RenderPass).
// Then compares this list with the last frame, and draws only those rectangles of the target in which something has changed.
// Returns false if nothing was drawn.
bool Canvas::drawIfChanged(const RenderTarget& target, const PixelBox& part, const Background& background,
                           const std::function<void()>& paint) {
    // Record what `paint` draws. `paint` may release textures that the recorded draw calls still need, so delay the deletion of
    // textures until the end.
    frameStatistics_ = {};
    gpu_.pauseTextureDeletion();
    RenderPass frame = recordPass({.clip = part, .isTargetOpaque = background.color.has_value()}, paint);
    frame.target = target;
    frame.targetArea = {0, 0, target.width, target.height};
    frame.background = background;

    // Draw what has changed since the last frame.
    const bool hasDrawn = drawChanges(frame);

    // Discard what was recorded. Only now, the released textures can be deleted.
    endFrame();
    gpu_.resumeTextureDeletion();
    return hasDrawn;
}

// Draws only those rectangles of a frame that have changed since the last frame. Returns false if there was nothing to draw.
bool Canvas::drawChanges(const RenderPass& frame) {
    const std::vector<PixelBox> changedRectangles = changedParts(frame);

    // If a sprite has a new cached texture, draw this texture now, even if no rectangle has changed. The next frames only use it.
    const bool hasNewCachedTexture =
        std::ranges::any_of(offscreenPasses_, [](const RenderPass& pass) { return pass.cachedTexture != nullptr; });
    if (changedRectangles.empty() && !hasNewCachedTexture) return false;

    // Draw the textures before the frame that shows them.
    std::vector<RenderPass> passes = std::move(offscreenPasses_);
    for (const PixelBox& rectangle : changedRectangles) passes.push_back(croppedPass(frame, rectangle));
    drawPasses(passes);
    return true;
}

// Records everything that `paint` draws, and returns it as a list of draw calls (a RenderPass). Nothing is drawn yet. `state`
// contains the position, alpha and clip rectangle with which painting starts.
Canvas::RenderPass Canvas::recordPass(const State& state, const std::function<void()>& paint) {
    RenderPass pass;
    pass.clip = state.clip;

    // While `paint` runs, all quads are added to `currentPass_`. Another pass may be half recorded at this moment. So remember
    // this pass and its state, and continue with them afterwards.
    RenderPass* const outerPass = std::exchange(currentPass_, &pass);
    const State outerState = std::exchange(state_, state);
    runGuarded("painting", paint); // catches exceptions, so that the old pass is always restored
    state_ = outerState;
    currentPass_ = outerPass;
    return pass;
}

double Canvas::pixelsPerUnit() const { return std::sqrt(areaScaleOf(state_.matrix)); }

bool Canvas::isAreaVisible(const Rect& area) const {
    const Rect r = state_.matrix.transformedBounds(area);
    const PixelBox& clip = state_.clip;
    return r.right() > clip.left && r.bottom() > clip.top && r.left() < clip.right && r.top() < clip.bottom;
}

void Canvas::paint(const DisplayObject& object) { paintAt(object, object.matrix()); }

// Paints an object and everything inside it. `place` is the object's position, scale and rotation in its parent. If the object
// has children, it calls this function again for each child.
void Canvas::paintAt(const DisplayObject& object, const Matrix& place) {
    if (!object.isVisible() || state_.alpha * object.alpha() < minVisibleAlpha) return;

    // `state_` contains what the object inherits from its ancestors, for example their alpha. Add the settings of this object, so
    // that its children inherit them too.
    const State outerState = state_;
    state_.matrix = outerState.matrix * place;
    state_.alpha *= object.alpha();
    if (object.blend() != Blend::Normal) state_.blend = object.blend();

    // An object can have a clip rectangle. Nothing outside this rectangle is visible. There are two cases:
    // - The rectangle is upright on the screen: Store it in `state_.clip`, in whole pixels. It also applies to the children.
    // - The rectangle is rotated: OpenGL cannot clip to it. So pass it to paintWithFilterAndRotatedClip(), which finds another
    //   way.
    const std::optional<Rect>& clip = object.clip();
    const bool isClipRotated = clip && !state_.matrix.isAxisAligned();
    if (clip && !isClipRotated) {
        const Rect r = state_.matrix.transformedBounds(*clip);
        const auto rounded = [](double edge) {
            return int(std::lround(std::clamp(edge, double(-maxCoordinate), double(maxCoordinate))));
        };
        state_.clip = state_.clip.intersected({rounded(r.left()), rounded(r.top()), rounded(r.right()), rounded(r.bottom())});
    }

    // Paint the object, unless its scale is 0 or its clip rectangle is empty. Then restore the state of the parent.
    const bool isVisible = !state_.matrix.isSingular() && !state_.clip.empty();
    if (isVisible) paintWithFilterAndRotatedClip(object, isClipRotated ? clip : std::nullopt);
    state_ = outerState;
}

// Paints an object and everything inside it, with its filter. `rotatedClip`: the object's clip rectangle if it is rotated on the
// screen; otherwise none.
void Canvas::paintWithFilterAndRotatedClip(const DisplayObject& object, const std::optional<Rect>& rotatedClip) {
    const FilterPtr filter = object.filter();
    if (filter) ++frameStatistics_.filters; // only for statistics

    // A filter can have a mask. A mask or a rotated clip rectangle hides a part of the object and its children. For this,
    // paintGroup() first combines them into a single picture.
    const bool mustPaintAsGroup = rotatedClip || (filter && filter->mask);
    if (mustPaintAsGroup) {
        paintGroup(object, filter.get(), rotatedClip);
        return;
    }

    // Otherwise, paint the object directly. The filter can change the colours of the object and its children.
    if (filter) addColorChange(filter->colorMatrix); // until paintAt() restores the colours of the parent
    object.paint(*this);
}

// Called before an object is painted. Changes the colours of everything that is painted until paintAt() restores the old state.
void Canvas::addColorChange(const std::array<float, 20>& colorMatrix) {
    if (colorMatrix == identityColorMatrix) return; // changes nothing
    state_.effectIndex = findOrAddEffect({combinedWithFiltersOfAncestors(colorMatrix)});
}

// Returns a colour matrix that also contains the filters of the current object's ancestors.
std::array<float, 20> Canvas::combinedWithFiltersOfAncestors(const std::array<float, 20>& colorMatrix) const {
    if (state_.effectIndex < 0) return colorMatrix;
    return combinedColorMatrix(effects_[std::size_t(state_.effectIndex)].colorMatrix, colorMatrix);
}

int Canvas::findOrAddEffect(const ShaderEffect& effect) {
    const auto found = std::ranges::find(effects_, effect);
    if (found != effects_.end()) return int(found - effects_.begin());
    effects_.push_back(effect);
    return int(effects_.size()) - 1;
}

// Paints an object that has a mask or a rotated clip rectangle. Both hide a part of the object and of everything inside it. So
// this function first turns the whole group into a single picture. Then it shows only the visible part of this picture.
// - filter: the object's mask and colour changes; null: none
// - rotatedClip: only the part of the group inside this rectangle is visible; none: the object has no rotated clip rectangle
void Canvas::paintGroup(const DisplayObject& object, const Filter* filter, const std::optional<Rect>& rotatedClip) {
    // Record what the object and everything inside it paint. The object's own alpha, blend mode and filter are left out here,
    // because they apply to the finished picture.
    RenderPass group = recordPass({.matrix = state_.matrix, .clip = state_.clip}, [&] { object.paint(*this); });
    if (group.drawnArea.empty()) return;

    // Find out what the shader must do with the finished picture: apply the mask and the colour changes, if there are any.
    const std::optional<ShaderEffect> effect = effectForGroup(object, filter);
    if (!effect) return; // the mask hides everything

    // If the group already is a single picture, show this picture. `state_` still contains the object's alpha and blend mode, so
    // they apply too.
    const bool isSinglePicture = !rotatedClip && isSingleQuadWithoutEffects(group);
    if (isSinglePicture) {
        addQuadWithEffect(onlyQuadOf(group), *effect);
        return;
    }

    // Otherwise, draw the group into a texture, and show this texture. A rotated clip rectangle becomes the shape of the picture.
    state_.clip = group.drawnArea; // hides the rest of the texture, which can be larger than the group
    const Corners shape = rotatedClip ? transformedCorners(state_.matrix, *rotatedClip) : cornersOf(toRect(group.drawnArea));
    const Quad picture = drawOffscreen(std::move(group), shape);
    addQuadWithEffect(picture, *effect);
}

// Returns what the shader must do with the finished picture of a group. Combines the filter of the object with the colour changes
// of its ancestors, for example if a whole window is grey. `filter` can be null. Returns no value if the filter has a mask, but
// the object has no size, so that nothing is visible.
std::optional<Canvas::ShaderEffect> Canvas::effectForGroup(const DisplayObject& object, const Filter* filter) const {
    ShaderEffect effect{combinedWithFiltersOfAncestors(filter ? filter->colorMatrix : identityColorMatrix)};
    if (filter && filter->mask) {
        const Rect maskedArea = object.localBounds();
        if (maskedArea.empty()) return {};
        addMask(effect, *filter->mask, maskedArea);
    }
    return effect;
}

// Adds a quad to which the shader applies `effect`.
void Canvas::addQuadWithEffect(const Quad& quad, const ShaderEffect& effect) {
    const bool changesNothing = effect == ShaderEffect{identityColorMatrix};
    const int newEffect = changesNothing ? -1 : findOrAddEffect(effect);
    const int oldEffect = std::exchange(state_.effectIndex, newEffect);
    addQuad(quad);
    state_.effectIndex = oldEffect;
}

// Returns true if the group is one quad that has no effect and no clip rectangle of its own.
bool Canvas::isSingleQuadWithoutEffects(const RenderPass& group) {
    if (group.vertices.size() != 4) return false;
    const DrawCall& call = group.calls[0];
    // A quad with Blend::Erase is invisible in a group, but would be visible without a group.
    return call.effectIndex < 0 && call.clip == group.clip && call.blend != Blend::Erase;
}

// Adds a mask to a shader effect. A mask is a picture that hides a part of the current object: the object is only visible where
// the mask is opaque. The mask is stretched over `maskedArea`, which is in the object's coordinates.
void Canvas::addMask(ShaderEffect& effect, const Texture& mask, const Rect& maskedArea) const {
    // Find the place of the mask in its OpenGL texture, which can also contain other pictures.
    Texture::PixelStorage& storage = *mask.pixelStorage();
    effect.mask = storage.glTexture();
    const Rect maskInTexture = textureCoordinatesOf(mask.pixelArea(), storage);

    // For each pixel of the object, the shader reads the matching point of the mask. It finds this point in two steps.
    const Matrix fromPixelToObject = state_.matrix.inverse(); // `state_.matrix` leads from the object to the pixel
    const Matrix fromObjectToMask = matrixBetween(maskedArea, maskInTexture);
    effect.pixelToMask = fromObjectToMask * fromPixelToObject; // the matrix on the right is applied first

    // The shader may read only up to half a pixel before the edge of the mask. Otherwise, it would mix in the picture beside it.
    effect.maskPart = textureCoordinatesOf(mask.pixelArea().grown(-0.5), storage);
}

// Called when a group of objects was recorded, and consists of a single quad, for example one picture. Returns this quad, so that
// it can be drawn without the group.
Canvas::Quad Canvas::onlyQuadOf(const RenderPass& group) {
    // Get the texture and the corners of the quad. A single quad needs only one draw call with one texture.
    Quad quad{.texture = group.calls[0].textures[0], .corners = {}};
    for (std::size_t i = 0; i < 4; ++i) {
        quad.corners[i] = {group.vertices[i].x, group.vertices[i].y};
        quad.textureCorners[i] = {group.vertices[i].u, group.vertices[i].v};
    }

    // All four corners have the same colour. It was multiplied by alpha, so undo this.
    const std::uint32_t vertexColor = group.vertices[0].color;
    quad.color = unpremultipliedColor(vertexColor);
    quad.alpha = alphaOf(vertexColor);
    return quad;
}

// Draws a group of objects into a texture. Returns a quad with the given corners that shows this texture.
Canvas::Quad Canvas::drawOffscreen(RenderPass group, const Corners& corners) {
    // Take a texture that is at least as large as the group. The group begins in the texture's upper left corner.
    const PixelBox groupArea = group.drawnArea;
    const OffscreenTarget& offscreen = takeOffscreenTarget(groupArea.right - groupArea.left, groupArea.bottom - groupArea.top);
    const PixelBox textureArea{groupArea.left, groupArea.top, groupArea.left + offscreen.width, groupArea.top + offscreen.height};

    // Each corner of the quad shows the point of the texture that lies in the same place.
    Quad quad{.texture = {offscreen.texture, Sampling::Nearest}, .corners = corners};
    for (std::size_t i = 0; i < 4; ++i) quad.textureCorners[i] = relativePosition(corners[i], textureArea);

    // Draw the group into the texture, directly before the current frame is drawn.
    group.groupTexture = offscreen.texture;
    group.target = {offscreen.framebuffer, offscreen.width, offscreen.height};
    group.targetArea = textureArea;
    offscreenPasses_.push_back(std::move(group));
    return quad;
}

// Called for a sprite with cacheAsTexture(). Returns a texture that shows the output of `paint`. The texture is not drawn
// immediately, but directly before the current frame.
// - scale: number of pixels for each unit in which `paint` draws
// - area: is set to the rectangle that the texture covers, in these units
// - oldTexture: is used again if it has the right size
TexturePtr Canvas::paintToTexture(const std::function<void()>& paint, double scale, Rect& area, const TexturePtr& oldTexture) {
    // Record what `paint` draws, and convert the rectangle that it fills from pixels to units.
    RenderPass pass = recordPass({.matrix = {scale, 0, 0, scale, 0, 0}}, paint);
    if (pass.drawnArea.empty()) return {};
    const Rect pixels = toRect(pass.drawnArea);
    area = {pixels.x / scale, pixels.y / scale, pixels.width / scale, pixels.height / scale};

    // Get a texture for this rectangle.
    const double textureScale = scale * shrinkFactorFor(pixels); // a very large picture gets fewer pixels
    const TexturePtr texture = reusedOrNewTexture(oldTexture, area.width, area.height, textureScale);

    // Draw the rectangle into the texture, directly before the current frame is drawn.
    const std::shared_ptr<Texture::PixelStorage> storage = texture->pixelStorage();
    pass.target = {storage->prepareFramebuffer(), storage->width, storage->height};
    pass.targetArea = pass.drawnArea;
    pass.cachedTexture = storage; // keeps the texture alive until it is drawn
    offscreenPasses_.push_back(std::move(pass));
    return texture;
}

// Returns the factor by which a picture must be shrunk, so that it fits into a texture. Usually, this is 1.
double Canvas::shrinkFactorFor(const Rect& pixels) const {
    const double maxSide = std::min(gpu_.maxTextureSize(), 4096);
    return std::min(1.0, maxSide / std::max(pixels.width, pixels.height));
}

void Canvas::drawRect(const Rect& area, Color color, double alpha) {
    addQuad({.texture = {gpu_.whiteTexture(), Sampling::Nearest},
             .corners = transformedCorners(state_.matrix, area),
             .color = color,
             .alpha = alpha,
             .coveredPixelCount = area.width * area.height * areaScaleOf(state_.matrix),
             .isTextureOpaque = true});
}

void Canvas::drawQuad(const Texture& texture, const Rect& area, Color color, double alpha, bool smooth) {
    drawTexture(texture, state_.matrix, area, color, alpha, smooth);
}

void Canvas::drawQuad(const Texture& texture, const Matrix& place, Color color, double alpha) {
    drawTexture(texture, state_.matrix * place, {0, 0, texture.width(), texture.height()}, color, alpha, true);
}

// Draws a texture so that it fills `area`. `place` converts the coordinates of `area` to pixels of the target, for example the
// screen. This only records a quad, a rectangle that shows the texture. The quad is drawn later.
void Canvas::drawTexture(const Texture& texture, const Matrix& place, const Rect& area, Color color, double alpha, bool smooth) {
    const bool hasNoSize = texture.width() <= 0 || texture.height() <= 0;
    if (hasNoSize || !texture.pixelStorage()) return;

    // The texture can be a part of a larger picture on the graphics card, the storage. `placement` says where this part is drawn.
    Texture::PixelStorage& storage = *texture.pixelStorage();
    const Placement placement = placementOf(texture, area, place);
    Quad quad{.texture = {storage.glTexture(), chooseSampling(storage, placement, smooth)},
              .corners = placement.corners(),
              .textureCorners = cornersOf(textureCoordinatesOf(texture.pixelArea(), storage)),
              .color = color,
              .alpha = alpha,
              .coveredPixelCount = placement.coveredPixelCount}; // a very large quad can be drawn in a faster way
    markOpaquePixels(quad, storage, placement);                  // nothing needs to be drawn behind these pixels
    addQuad(quad);
}

// Called before a quad is added that has an opaque part. The quads that were added before need not be drawn behind this part,
// which saves time. `pixels` is the part, and `alpha` is the alpha of the quad.
void Canvas::noteOpaquePart(const Rect& pixels, double alpha) {
    // The part only hides what is behind it if it is drawn without transparency and effects.
    if (state_.blend != Blend::Normal || state_.effectIndex >= 0 || state_.alpha * alpha < 1 - minVisibleAlpha) return;

    // Leave out pixels that the part covers only partly, and pixels outside the clip rectangle.
    const PixelBox wholePixels{roundedUp(pixels.left()), roundedUp(pixels.top()), roundedDown(pixels.right()),
                               roundedDown(pixels.bottom())};
    const PixelBox opaqueArea = wholePixels.intersected(state_.clip);

    // Remember only the largest opaque area, and how many quads are behind it. `currentPass_` contains all quads so far.
    if (opaqueArea.area() <= currentPass_->opaqueArea.area()) return;
    currentPass_->opaqueArea = opaqueArea;
    currentPass_->quadsBehindOpaqueArea = currentPass_->vertices.size() / 4; // each quad has four vertices
}

// Records a quad with the current alpha, blend mode, clip rectangle and effect.
void Canvas::addQuad(const Quad& quad) {
    const double alpha = std::min(state_.alpha * quad.alpha, 1.0);
    if (alpha < minVisibleAlpha) return;
    const Corners& corners = quad.corners;
    const auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x, corners[3].x});
    const auto [top, bottom] = std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
    const PixelBox& clip = state_.clip;
    const bool isVisible = right > clip.left && bottom > clip.top && left < clip.right && top < clip.bottom;
    if (!isVisible) return; // also returns if a coordinate is NaN
    if (!quad.opaquePart.empty()) noteOpaquePart(quad.opaquePart, quad.alpha);

    Blend blend = state_.blend;
    const bool isOpaque = quad.isTextureOpaque && alpha > 1 - minVisibleAlpha && state_.effectIndex < 0;
    if (blend == Blend::Normal && isOpaque && quad.coveredPixelCount >= minLargeQuadPixels) {
        blend = Blend::None; // looks the same, but is faster
        const bool isUpright = (corners[0].x == corners[3].x && corners[0].y == corners[1].y) ||
                               (corners[0].x == corners[1].x && corners[0].y == corners[3].y);
        const bool fillsClip = left <= clip.left && top <= clip.top && right >= clip.right && bottom >= clip.bottom;
        const bool hidesWholePass = isUpright && fillsClip && currentPass_->clip == clip;
        if (hidesWholePass) { // nobody can see the earlier quads, so drop them
            currentPass_->calls.clear();
            currentPass_->vertices.clear();
            currentPass_->opaqueArea = {};
        }
    }

    // If possible, replace Blend::Add by normal blending with alpha 0, so that the quad can share a draw call with normal quads.
    // The quad stays visible, because its colour is already multiplied by the original alpha. Normal blending adds this colour to
    // the screen.
    const bool replacesAdd = blend == Blend::Add && state_.isTargetOpaque && state_.effectIndex < 0;
    if (replacesAdd) blend = Blend::Normal;

    const bool isCutOff = !clip.contains(left, top, right, bottom);
    const int slot = addToDrawCall(quad, blend, isCutOff);
    const auto channel = [&](int shift) { return std::uint32_t(std::lround((quad.color >> shift & 0xff) * alpha)); };
    const std::uint32_t vertexAlpha = replacesAdd ? 0 : std::uint32_t(std::lround(255 * alpha));
    // The colour is premultiplied by alpha, and red is in the lowest byte.
    const std::uint32_t vertexColor = channel(16) | channel(8) << 8 | channel(0) << 16 | vertexAlpha << 24;
    for (std::size_t i = 0; i < 4; ++i)
        currentPass_->vertices.push_back({float(corners[i].x), float(corners[i].y), float(quad.textureCorners[i].x),
                                          float(quad.textureCorners[i].y), vertexColor, float(slot)});
    ++frameStatistics_.quads;
    const PixelBox box{roundedDown(left), roundedDown(top), roundedUp(right), roundedUp(bottom)};
    currentPass_->drawnArea = currentPass_->drawnArea.united(box.intersected(clip));
}

// Called for each quad. Adds the quad to the last draw call, because one draw call with many quads is faster than many draw
// calls. If this is impossible, begins a new draw call. Returns the index of the quad's texture in the draw call. `isCutOff` is
// true if the current clip rectangle, `state_.clip`, hides a part of the quad.
int Canvas::addToDrawCall(const Quad& quad, Blend blend, bool isCutOff) {
    // Try to add the quad to the last draw call.
    if (!currentPass_->calls.empty()) {
        DrawCall& call = currentPass_->calls.back();
        const bool hasSameSettings =
            call.blend == blend && call.effectIndex == state_.effectIndex && canShareClipRect(call, isCutOff);
        const int textureIndex = hasSameSettings ? findOrAddTexture(call, quad) : -1; // -1: the quad needs a new draw call
        if (textureIndex >= 0) {
            ++call.quadCount;
            return textureIndex;
        }
    }

    // Begin a new draw call. A quad that is not cut off needs no clip rectangle of its own, so use the rectangle of the whole
    // pass.
    const PixelBox& clip = isCutOff ? state_.clip : currentPass_->clip;
    DrawCall call{blend, clip, state_.effectIndex, currentPass_->vertices.size() / 4};
    call.quadCount = 1;
    call.textures[0] = quad.texture;
    call.textureCount = 1;
    currentPass_->calls.push_back(call);
    return 0;
}

// Returns true if a quad looks right with the clip rectangle of this draw call. `isCutOff` is true if the quad's own clip
// rectangle, `state_.clip`, hides a part of the quad.
bool Canvas::canShareClipRect(const DrawCall& call, bool isCutOff) const {
    if (isCutOff) return call.clip == state_.clip; // exactly the same part must be hidden
    return call.clip.contains(state_.clip);        // the quad lies inside `state_.clip`, so it stays completely visible
}

// A draw call can use several textures. Returns the index of the quad's texture in the list of these textures. Adds the texture
// if it is not in the list yet. Returns -1 if it cannot be added, so that the quad needs a new draw call.
int Canvas::findOrAddTexture(DrawCall& call, const Quad& quad) const {
    for (int i = 0; i < call.textureCount; ++i)
        if (call.textures[std::size_t(i)] == quad.texture) return i;

    // The texture is new. Check whether the draw call can use another texture. It already has at least one.
    const bool isFull = call.textureCount == Gpu::textureSlotCount;
    // A shader with a mask can use only one texture besides the mask.
    const bool hasMask = call.effectIndex >= 0 && effects_[std::size_t(call.effectIndex)].mask;
    // The shader for a single texture is faster. For a very large quad, this is worth a new draw call.
    const bool needsFastShader = quad.coveredPixelCount >= minHugeQuadPixels;
    if (isFull || hasMask || needsFastShader) return -1;

    call.textures[std::size_t(call.textureCount)] = quad.texture;
    return call.textureCount++;
}

// Called when a group of objects must be drawn into a texture before it appears on the screen. Returns such a texture (an
// off-screen target) with at least this size. No other group uses it in this frame.
Canvas::OffscreenTarget& Canvas::takeOffscreenTarget(int minWidth, int minHeight) {
    // Round the size up to a multiple of 64 pixels, so that groups of similar size can use the same target in different frames.
    const auto roundedToStep = [](int size) { return (size + offscreenSizeStep - 1) / offscreenSizeStep * offscreenSizeStep; };
    const int width = roundedToStep(minWidth), height = roundedToStep(minHeight);

    // Use an existing target if one is free.
    for (const auto& target : offscreenTargets_) {
        if (target->isInUse || target->width != width || target->height != height) continue;
        target->isInUse = true;
        return *target;
    }

    // Otherwise, create a target.
    const GLuint texture = gpu_.makeTexture(width, height, nullptr);
    const OffscreenTarget newTarget{
        .texture = texture, .framebuffer = gpu_.makeFramebuffer(texture), .width = width, .height = height, .isInUse = true};
    offscreenTargets_.push_back(std::make_unique<OffscreenTarget>(newTarget));
    return *offscreenTargets_.back();
}

// Draws several passes. A pass is a list of draw calls for the same target: the screen or a texture.
void Canvas::drawPasses(std::vector<RenderPass>& passes) {
    uploadVertices(passes);
    for (const RenderPass& pass : passes) drawPass(pass);

    // `cachedTexture` is a texture that the pass has drawn, and that the next frames show again. Find its opaque pixels, because
    // nothing needs to be drawn behind them. With a graphics card, reading the pixels would take too long.
    if (!gpu_.isSoftwareRenderer()) return;
    for (const RenderPass& pass : passes)
        if (pass.cachedTexture) pass.cachedTexture->findOpaquePixels();
}

// Called before something is drawn. Copies the vertices, the corners of all quads, to the graphics card. A pass is a list of
// quads that are drawn into the same target, for example the screen.
void Canvas::uploadVertices(std::vector<RenderPass>& passes) {
    // Create the buffer on the graphics card if it does not exist yet.
    if (!vertexBuffer_) glGenBuffers(1, &vertexBuffer_);
    glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer_);

    // The buffer contains the passes one after the other. Store at which quad each pass begins, because drawCall() needs this.
    constexpr std::size_t bytesPerQuad = 4 * sizeof(Vertex);
    std::size_t quadCount = 0;
    for (RenderPass& pass : passes) {
        pass.firstQuadInBuffer = quadCount;
        quadCount += pass.vertices.size() / 4;
    }

    // Reserve memory for all passes, and then copy each pass to its place.
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(quadCount * bytesPerQuad), nullptr, GL_STREAM_DRAW);
    for (const RenderPass& pass : passes)
        glBufferSubData(GL_ARRAY_BUFFER, GLintptr(pass.firstQuadInBuffer * bytesPerQuad),
                        GLsizeiptr(pass.vertices.size() * sizeof(Vertex)), pass.vertices.data());

    // Tell OpenGL where each input of the vertex shader is in a Vertex. The class Gpu has numbered and enabled these inputs.
    const auto setInput = [](GLuint input, GLint size, GLenum type, GLboolean normalized, std::size_t memberOffset) {
        glVertexAttribPointer(input, size, type, normalized, sizeof(Vertex), reinterpret_cast<const void*>(memberOffset));
    };
    setInput(0, 2, GL_FLOAT, GL_FALSE, offsetof(Vertex, x));
    setInput(1, 2, GL_FLOAT, GL_FALSE, offsetof(Vertex, u));
    setInput(2, 4, GL_UNSIGNED_BYTE, GL_TRUE, offsetof(Vertex, color));
    setInput(3, 1, GL_FLOAT, GL_FALSE, offsetof(Vertex, textureSlot));
}

// Draws one pass. A pass is a list of draw calls for the same target, for example the screen.
void Canvas::drawPass(const RenderPass& pass) {
    // Select the target.
    glBindFramebuffer(GL_FRAMEBUFFER, pass.target.framebuffer);
    glViewport(0, 0, pass.target.width, pass.target.height);

    // Fill the background, unless the pass draws over the old picture. Without a colour, the background becomes transparent.
    if (!pass.background.keepsOldPixels) {
        setClip(pass.clip, pass); // limits glClear() to the area of this pass
        const Color color = pass.background.color.value_or(0);
        const float alpha = pass.background.color ? 1 : 0;
        const auto channel = [&](int shift) { return float(color >> shift & 0xff) / 255; }; // from 0 to 1
        glClearColor(channel(16), channel(8), channel(0), alpha);
        glClear(GL_COLOR_BUFFER_BIT);
    }

    // Draw the objects. A draw call draws several objects at once, and sets its own clip rectangle.
    for (const DrawCall& call : pass.calls) {
        drawCall(call, pass);
        ++frameStatistics_.drawCalls; // only for statistics
    }
}

// Draws the quads of a draw call. `call.textures` contains their textures.
void Canvas::drawCall(const DrawCall& call, const RenderPass& pass) {
    // Usually, the shader uses all textures at once. In software rendering, use only one texture at a time. Otherwise, the
    // software renderer would often have to compile the shader again, which takes 0.1 s.
    const bool usesManyTextures = call.textureCount > 1 && !gpu_.isSoftwareRenderer();
    prepareCall(call, pass, usesManyTextures); // selects the shader and its settings
    if (!usesManyTextures) {
        drawWithOneTextureAtATime(call, pass);
        return;
    }

    // Select all textures, and draw all quads at once.
    for (int i = 0; i < call.textureCount; ++i) {
        const TextureSlot& slot = call.textures[std::size_t(i)];
        gpu_.bindTexture(i, slot.texture, slot.sampling);
    }
    gpu_.drawQuads(pass.firstQuadInBuffer + call.firstQuadInPass, call.quadCount);
}

// Draws the quads of a draw call with a shader that uses only one texture. Consecutive quads with the same texture are drawn
// together.
void Canvas::drawWithOneTextureAtATime(const DrawCall& call, const RenderPass& pass) {
    // Returns the texture of a quad.
    const auto slotOf = [&](std::size_t quadInPass) {
        const Vertex& corner = pass.vertices[quadInPass * 4]; // all four corners have the same slot
        return call.textures[std::size_t(corner.textureSlot)];
    };

    const std::size_t end = call.firstQuadInPass + call.quadCount;
    std::size_t first = call.firstQuadInPass;
    while (first < end) {
        const TextureSlot slot = slotOf(first);
        // Find the next quad that has another texture. Draw all quads before it.
        std::size_t next = first + 1;
        while (next < end && slotOf(next) == slot) ++next;
        gpu_.bindTexture(0, slot.texture, slot.sampling);
        gpu_.drawQuads(pass.firstQuadInBuffer + first, next - first);
        first = next;
    }
}

// Makes OpenGL draw only inside the rectangle `clip`. This rectangle has the same coordinates as the quads of the pass.
void Canvas::setClip(const PixelBox& clip, const RenderPass& pass) {
    // `pass.targetArea` is the area that fills the whole target, for example the screen.
    const PixelBox visibleArea = clip.intersected(pass.targetArea);
    if (visibleArea == pass.targetArea) {
        glDisable(GL_SCISSOR_TEST); // the whole target is visible, so no limit is needed
        return;
    }

    // Convert the visible area to pixels of the target. Its first row is at the top, so y need not be flipped.
    const Rect wholeTarget{0, 0, double(pass.target.width), double(pass.target.height)};
    const Rect pixels = convertedRect(toRect(visibleArea), toRect(pass.targetArea), wholeTarget);
    glEnable(GL_SCISSOR_TEST);
    glScissor(int(pixels.x), int(pixels.y), std::max(0, int(pixels.width)), std::max(0, int(pixels.height)));
}

// Called before the quads of a draw call are drawn. Sets the clip rectangle, the blend mode and the shader.
void Canvas::prepareCall(const DrawCall& call, const RenderPass& pass, bool usesManyTextures) {
    setClip(call.clip, pass);
    setBlend(call.blend);

    // Select the shader. There is a separate shader for each combination of these features.
    const ShaderEffect* const effect = call.effectIndex >= 0 ? &effects_[std::size_t(call.effectIndex)] : nullptr;
    const bool changesColors = effect && effect->colorMatrix != identityColorMatrix;
    const bool usesMask = effect && effect->mask;
    const ShaderProgram& program =
        gpu_.useProgram({.usesManyTextures = usesManyTextures, .changesColors = changesColors, .usesMask = usesMask});

    // Pass the settings to the shader.
    setVisibleArea(program, pass.targetArea);
    if (changesColors) setColorMatrix(program, effect->colorMatrix);
    if (usesMask) {
        setMaskPlace(program, effect->pixelToMask, effect->maskPart);
        gpu_.bindTexture(Gpu::maskTextureUnit, effect->mask, Sampling::Smooth);
    }
}

// Tells OpenGL how to mix the pixels of a quad with the pixels behind it. OpenGL multiplies the quad's pixel by the factor
// `source` and the old pixel by the factor `target`, and adds the results. The factors expect colours that are already multiplied
// by alpha.
void Canvas::setBlend(Blend blend) {
    struct Rule {
        GLenum source, target;
    };
    static constexpr Rule rules[] = {
        {GL_ONE, GL_ONE_MINUS_SRC_ALPHA},       // Normal
        {GL_ONE, GL_ZERO},                      // None
        {GL_ONE, GL_ONE},                       // Add
        {GL_ONE, GL_ONE_MINUS_SRC_COLOR},       // Screen
        {GL_DST_COLOR, GL_ONE_MINUS_SRC_ALPHA}, // Multiply
        {GL_ZERO, GL_ONE_MINUS_SRC_ALPHA},      // Erase
    };
    static_assert(std::size(rules) == std::size_t(Blend::Erase) + 1, "a blend mode has no rule");

    // Blend::None replaces the old pixels. Switching blending off has the same effect, and is faster.
    if (blend == Blend::None) {
        glDisable(GL_BLEND);
        return;
    }

    const Rule& rule = rules[std::size_t(blend)];
    glEnable(GL_BLEND);
    glBlendFunc(rule.source, rule.target);
}

// Called when everything is drawn. Discards what was recorded, and prepares the next frame.
void Canvas::endFrame() {
    offscreenPasses_.clear();
    effects_.clear();

    // Off-screen targets are textures for groups of objects. Keep them for the next frames. Delete only targets that were not
    // used for a long time.
    for (const auto& target : offscreenTargets_) {
        target->idleFrames = target->isInUse ? 0 : target->idleFrames + 1;
        target->isInUse = false;
        if (target->idleFrames == maxIdleFrames) gpu_.deleteTexture(target->texture, target->framebuffer, gpu_.contextNumber());
    }
    std::erase_if(offscreenTargets_, [](const auto& target) { return target->idleFrames == maxIdleFrames; });
}

} // namespace rt
