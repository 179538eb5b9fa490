#include "runtime/display/Sprite.h"

#include "runtime/data/Log.h"
#include "runtime/gpu/Painter.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace rt {

Sprite::~Sprite() {
    for (const DisplayPtr& child : children_) child->parent_ = nullptr; // a child may outlive this sprite
}

std::vector<DisplayPtr>::const_iterator Sprite::find(const DisplayObject& child) const {
    return std::ranges::find_if(children_, [&](const DisplayPtr& other) { return other.get() == &child; });
}

void Sprite::addAt(DisplayPtr child, int index) {
    if (!child) return;
    if (child->parent_ == this) {
        setIndexOf(*child, index);
        return;
    }
    if (child->isDisposing_ || isDisposing_) {
        log::warn("Sprite: {} \"{}\" was disposed, so \"{}\" is not shown", child->isDisposing_ ? "the child" : "the parent",
                  child->isDisposing_ ? child->name() : name(), child->name());
        return;
    }
    if (isInside(*child)) {
        log::error("Sprite: \"{}\" cannot contain its own ancestor", name());
        return;
    }
    child->removeFromParent();
    // A handler of REMOVED may have added the child to another parent, or disposed of the child or this sprite.
    if (child->parent_ || child->isDisposing_ || isDisposing_ || isInside(*child)) return;
    children_.insert(children_.begin() + std::clamp(index, 0, childCount()), child);
    child->parent_ = this;
    child->dispatchAdded();
}

void Sprite::removeChild(DisplayObject& child, bool dispose) {
    const bool hasOtherParent = child.parent_ && child.parent_ != this;
    if (hasOtherParent) return;
    if (child.parent_) { // null if the child was removed before; then it may still have to be disposed of
        const auto entry = find(child);
        releaseLater(*entry); // keeps the child in memory until the end of the game step, because the caller may still use it
        children_.erase(entry);
        child.parent_ = nullptr;
        child.dispatchRemoved();
    }
    if (dispose) child.dispose();
}

void Sprite::removeChildren() {
    // Use a copy of the list, because event handlers may change the list. Such a handler may also have removed a child already.
    for (const DisplayPtr& child : std::vector(children_))
        if (child->parent_ == this) removeChild(*child);
}

void Sprite::disposeChildren() {
    constexpr bool dispose = true;
    for (const DisplayPtr& child : std::vector(children_)) // a copy, as in removeChildren()
        if (child->parent_ == this) removeChild(*child, dispose);
}

DisplayObject* Sprite::childAt(int index) const {
    return index >= 0 && index < childCount() ? children_[std::size_t(index)].get() : nullptr;
}

DisplayObject* Sprite::childNamed(std::string_view name) const {
    const auto found = std::ranges::find_if(children_, [&](const DisplayPtr& child) { return child->name() == name; });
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
    const DisplayPtr moved = children_[std::size_t(oldIndex)];
    children_.erase(children_.begin() + oldIndex);
    children_.insert(children_.begin() + newIndex, moved);
}

void Sprite::swapChildren(DisplayObject& a, DisplayObject& b) {
    const int i = indexOf(a), j = indexOf(b);
    if (i >= 0 && j >= 0) std::swap(children_[std::size_t(i)], children_[std::size_t(j)]);
}

void Sprite::sortChildren(const std::function<bool(const DisplayObject&, const DisplayObject&)>& before) {
    std::ranges::stable_sort(children_, [&](const DisplayPtr& a, const DisplayPtr& b) { return before(*a, *b); });
}

void Sprite::cacheAsTexture(bool on) {
    isCachedAsTexture_ = on;
    cachedTexture_.reset();
}

Rect Sprite::localBounds() const {
    Rect bounds;
    for (const DisplayPtr& child : children_) bounds = bounds.united(child->transformedBounds(child->matrix()));
    return bounds;
}

Rect Sprite::transformedBounds(const Matrix& matrix) const {
    const Rect ownBounds = localBounds();
    if (matrix.isAxisAligned()) return matrix.transformedBounds(ownBounds);
    // A subclass can override localBounds() to reserve space around its children. The result must include this space.
    const bool reservesSpace = ownBounds != Sprite::localBounds();
    if (reservesSpace) return matrix.transformedBounds(ownBounds);
    // Transform each child separately, because the rotated bounds of the whole sprite would be too large.
    Rect bounds;
    for (const DisplayPtr& child : children_) bounds = bounds.united(child->transformedBounds(matrix * child->matrix()));
    return bounds;
}

DisplayObject* Sprite::hitTest(Point local) {
    if (!canBeHit() || isClippedAway(local)) return nullptr;
    for (int i = childCount() - 1; i >= 0; --i) { // from front to back
        DisplayObject& child = *children_[std::size_t(i)];
        const Matrix matrix = child.matrix();
        if (matrix.isSingular()) continue;
        const Point pointInChild = matrix.inverse().apply(local);
        if (DisplayObject* hit = child.hitTest(pointInChild)) return hit;
    }
    return nullptr;
}

void Sprite::paint(Painter& painter) const {
    if (!isCachedAsTexture_) return paintChildren(painter);

    const Matrix matrix = matrixToRoot();
    const bool isMoving = matrix != lastPaintedMatrix_; // the sprite has moved since the last frame
    lastPaintedMatrix_ = matrix;
    updateCachedTexture(painter, isMoving);
    if (!cachedTexture_) return; // the children show nothing
    // Alignment with the screen's pixels keeps a resting sprite sharp, but would make a moving sprite jerky.
    const Rect area = isMoving ? cachedTextureArea_ : matrix.alignedToPixels(cachedTextureArea_);
    painter.drawQuad(*cachedTexture_, area);
}

void Sprite::paintChildren(Painter& painter) const {
    for (const DisplayPtr& child : children_) painter.paint(*child);
}

// Draws the children into the cached texture if the texture is missing or blurred, or if its pixels were lost.
void Sprite::updateCachedTexture(Painter& painter, bool isMoving) const {
    const double scale = painter.pixelsPerUnit();
    const bool hasExactScale = std::abs(scale / cachedTextureScale_ - 1) <= 1e-6;
    const bool isAlmostSharp = scale <= cachedTextureScale_ * 1.5; // good enough while the sprite moves
    const bool isSharpEnough = isMoving ? isAlmostSharp : hasExactScale;
    bool needsRedraw = isCachedTextureLost_;
    if (!cachedTexture_ || !isSharpEnough) {
        cachedTextureScale_ = scale;
        needsRedraw = true;
    }
    if (!needsRedraw) return;

    isCachedTextureLost_ = false;
    cachedTexture_ =
        painter.paintToTexture([&] { paintChildren(painter); }, cachedTextureScale_, cachedTextureArea_, cachedTexture_);
    if (cachedTexture_) redrawCachedTextureWhenLost();
}

// If the graphics card loses the texture's pixels, the next frame draws them again.
void Sprite::redrawCachedTextureWhenLost() const {
    cachedTexture_->onRestore([self = Weak<const Sprite>(this)](const Texture&) {
        if (self) self->isCachedTextureLost_ = true;
    });
}

void Sprite::collectSubtree(std::vector<DisplayPtr>& nodes) {
    DisplayObject::collectSubtree(nodes);
    for (const DisplayPtr& child : children_) child->collectSubtree(nodes);
}

void Sprite::disposeContents() {
    disposeChildren();
    cachedTexture_.reset();
}

} // namespace rt
