#include "runtime/display/Sprite.h"

#include "runtime/data/Log.h"
#include "runtime/gpu/Painter.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace rt {

Sprite::~Sprite() {
    for (const DisplayObjectPtr& child : children_) child->parent_ = nullptr; // a child may outlive this sprite
}

std::vector<DisplayObjectPtr>::const_iterator Sprite::find(const DisplayObject& child) const {
    return std::ranges::find_if(children_, [&](const DisplayObjectPtr& other) { return other.get() == &child; });
}

// Adds a child to this sprite, and removes it from its old parent. A sprite draws its children in the order of their indices, so
// a child with a higher index is in front.
void Sprite::addAt(DisplayObjectPtr child, int index) {
    if (!child) return;

    // If the child is already in this sprite, only change its index.
    if (child->parent_ == this) {
        setIndexOf(*child, index);
        return;
    }

    // An object that was disposed of cannot be used any more.
    if (child->isDisposing_ || isDisposing_) {
        log::warn("Sprite: {} \"{}\" was disposed, so \"{}\" is not shown", child->isDisposing_ ? "the child" : "the parent",
                  child->isDisposing_ ? child->name() : name(), child->name());
        return;
    }

    if (isInside(*child)) {
        log::error("Sprite: \"{}\" cannot contain its own ancestor", name());
        return;
    }

    // Remove the child from its old parent. This calls listeners of the game. They may have added the child to another parent, or
    // disposed of the child or this sprite. Then do not add it.
    child->removeFromParent();
    if (child->parent_ || child->isDisposing_ || isDisposing_ || isInside(*child)) return;

    // Add the child, and tell its listeners.
    children_.insert(children_.begin() + std::clamp(index, 0, childCount()), child);
    child->parent_ = this;
    child->dispatchAdded();
}

// Removes a child from this sprite. If `dispose` is true, the child is removed for good. Otherwise, it can be added again later.
// There are three cases:
// - `child` is in this sprite: It is removed.
// - `child` has no parent, for example because it was removed before: It is only disposed of, if `dispose` is true.
// - `child` is in another sprite: Nothing happens.
void Sprite::removeChild(DisplayObject& child, bool dispose) {
    const bool hasOtherParent = child.parent_ && child.parent_ != this;
    if (hasOtherParent) return;

    // Remove the child if it is in this sprite.
    if (child.parent_) {
        const auto entry = find(child);
        releaseLater(*entry); // keeps the child in memory until the end of the game step, because the caller may still use it
        children_.erase(entry);
        child.parent_ = nullptr;
        child.dispatchRemoved(); // tells the child's listeners
    }

    // End the child for good, if the caller wants this.
    if (dispose) child.dispose();
}

void Sprite::removeChildren() {
    // Use a copy of the list, because event handlers may change the list. Such a handler may also have removed a child already.
    for (const DisplayObjectPtr& child : std::vector(children_))
        if (child->parent_ == this) removeChild(*child);
}

void Sprite::disposeChildren() {
    constexpr bool dispose = true;
    for (const DisplayObjectPtr& child : std::vector(children_)) // a copy, as in removeChildren()
        if (child->parent_ == this) removeChild(*child, dispose);
}

DisplayObject* Sprite::childAt(int index) const {
    return index >= 0 && index < childCount() ? children_[std::size_t(index)].get() : nullptr;
}

DisplayObject* Sprite::childNamed(std::string_view name) const {
    const auto found = std::ranges::find_if(children_, [&](const DisplayObjectPtr& child) { return child->name() == name; });
    return found == children_.end() ? nullptr : found->get();
}

int Sprite::indexOf(const DisplayObject& child) const {
    const auto found = find(child);
    return found == children_.end() ? -1 : int(found - children_.begin());
}

void Sprite::setIndexOf(DisplayObject& child, int index) {
    const int oldIndex = indexOf(child);
    if (oldIndex < 0) return;
    const int newIndex = std::clamp(index, 0, childCount() - 1);
    const DisplayObjectPtr moved = children_[std::size_t(oldIndex)];
    children_.erase(children_.begin() + oldIndex);
    children_.insert(children_.begin() + newIndex, moved);
}

void Sprite::swapChildren(DisplayObject& a, DisplayObject& b) {
    const int i = indexOf(a), j = indexOf(b);
    if (i >= 0 && j >= 0) std::swap(children_[std::size_t(i)], children_[std::size_t(j)]);
}

void Sprite::sortChildren(const std::function<bool(const DisplayObject&, const DisplayObject&)>& before) {
    std::ranges::stable_sort(children_, [&](const DisplayObjectPtr& a, const DisplayObjectPtr& b) { return before(*a, *b); });
}

void Sprite::cacheAsTexture(bool on) {
    isCachedAsTexture_ = on;
    cachedTexture_.reset();
}

Rect Sprite::localBounds() const {
    Rect bounds;
    for (const DisplayObjectPtr& child : children_) bounds = bounds.united(child->transformedBounds(child->matrix()));
    return bounds;
}

// Returns the smallest upright rectangle that contains the sprite after a transformation with `matrix`.
// - Usually, transforms the rectangle around the whole sprite.
// - If the sprite is rotated, this rectangle would become too large. So transforms each child separately.
// - If a subclass reserves space around the children, always transforms the whole rectangle, because it contains this space.
Rect Sprite::transformedBounds(const Matrix& matrix) const {
    // If the matrix does not rotate the sprite, transform the whole rectangle.
    const Rect ownBounds = localBounds();
    if (matrix.isAxisAligned()) return matrix.transformedBounds(ownBounds);

    // Find out whether a subclass reserves space around the children. localBounds() is virtual and includes this space.
    // Sprite::localBounds() returns only the rectangle around the children. If both are different, there is reserved space. Then
    // transform the whole rectangle.
    const bool reservesSpace = ownBounds != Sprite::localBounds();
    if (reservesSpace) return matrix.transformedBounds(ownBounds);

    // The sprite is rotated. Transform each child separately.
    Rect bounds;
    for (const DisplayObjectPtr& child : children_) bounds = bounds.united(child->transformedBounds(matrix * child->matrix()));
    return bounds;
}

// Returns the frontmost object at a point of this sprite, for example to find out what the player has touched. Returns null if
// there is no object, or if the sprite ignores touches. `local` is the point in the sprite's own coordinates.
DisplayObject* Sprite::hitTest(Point local) {
    if (!canBeHit() || isClippedAway(local)) return nullptr;

    // Ask the children, from front to back.
    for (int i = childCount() - 1; i >= 0; --i) {
        DisplayObject& child = *children_[std::size_t(i)];
        const Matrix matrix = child.matrix();
        if (matrix.isSingular()) continue; // the child has the scale 0, so it is invisible
        const Point pointInChild = matrix.inverse().transformedPoint(local);
        if (DisplayObject* hit = child.hitTest(pointInChild)) return hit;
    }
    return nullptr;
}

// Draws the sprite. Usually, this draws all children. But after cacheAsTexture(), the children are drawn only once, into a
// texture. Each frame then shows this texture.
void Sprite::paint(Painter& painter) const {
    if (!isCachedAsTexture_) return paintChildren(painter);

    // Draw the children into the texture if this is necessary.
    const Matrix matrix = matrixToRoot();
    const bool isMoving = matrix != lastPaintedMatrix_; // true: the sprite has moved since the last frame
    lastPaintedMatrix_ = matrix;
    updateCachedTexture(painter, isMoving);
    if (!cachedTexture_) return; // the children show nothing

    // Show the texture. If the sprite rests, align the texture with the screen's pixels, so that it looks sharp. A moving sprite
    // would become jerky.
    const Rect area = isMoving ? cachedTextureArea_ : matrix.alignedToPixels(cachedTextureArea_);
    painter.drawQuad(*cachedTexture_, area);
}

void Sprite::paintChildren(Painter& painter) const {
    for (const DisplayObjectPtr& child : children_) painter.paint(*child);
}

// Called in each frame if the sprite shows a texture instead of its children. Draws this texture if it is missing or blurred, or
// if the graphics card has lost its pixels. While the sprite moves, the texture may be slightly blurred.
void Sprite::updateCachedTexture(Painter& painter, bool isMoving) const {
    const double scale = painter.pixelsPerUnit(); // pixels of the screen per unit of the sprite
    const bool isMissingOrBlurred = !cachedTexture_ || !isCachedTextureSharp(scale, isMoving);
    if (isMissingOrBlurred)
        drawCachedTexture(painter, scale);
    else if (isCachedTextureLost_)
        drawCachedTexture(painter, cachedTextureScale_);
}

// Draws the children into the texture that the sprite shows instead of them. `scale` is the number of the texture's pixels per
// unit of the sprite.
void Sprite::drawCachedTexture(Painter& painter, double scale) const {
    cachedTextureScale_ = scale;
    isCachedTextureLost_ = false;
    // paintToTexture() also sets `cachedTextureArea_`, the place of the texture in the sprite.
    cachedTexture_ = painter.paintToTexture([&] { paintChildren(painter); }, scale, cachedTextureArea_, cachedTexture_);
    if (cachedTexture_) redrawCachedTextureWhenLost();
}

// Returns true if the texture looks sharp. For this, it needs as many pixels as the sprite fills on the screen. `scale` is the
// number of these pixels per unit of the sprite.
bool Sprite::isCachedTextureSharp(double scale, bool isMoving) const {
    if (isMoving) return scale <= cachedTextureScale_ * 1.5; // while the sprite moves, nobody notices if some pixels are missing
    return std::abs(scale / cachedTextureScale_ - 1) <= 1e-6;
}

// If the graphics card loses the texture's pixels, the next frame draws them again.
void Sprite::redrawCachedTextureWhenLost() const {
    cachedTexture_->onRestore([self = Weak<const Sprite>(this)](const Texture&) {
        if (self) self->isCachedTextureLost_ = true;
    });
}

void Sprite::collectSubtree(std::vector<DisplayObjectPtr>& nodes) {
    DisplayObject::collectSubtree(nodes);
    for (const DisplayObjectPtr& child : children_) child->collectSubtree(nodes);
}

void Sprite::disposeContents() {
    disposeChildren();
    cachedTexture_.reset();
}

} // namespace rt
