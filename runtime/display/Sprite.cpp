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
    return std::ranges::find(children_, &child, [](const DisplayPtr& held) { return held.get(); });
}

void Sprite::addAt(DisplayPtr child, int index) {
    if (!child) return;
    if (child->parent_ == this) return setIndexOf(*child, index);
    if (child->isDisposing_ || isDisposing_) {
        log::warn("Sprite: {} \"{}\" was disposed, so \"{}\" is not shown", child->isDisposing_ ? "the child" : "the parent",
                  child->isDisposing_ ? child->name() : name(), child->name());
        return;
    }
    if (isInside(*child)) return log::error("Sprite: \"{}\" cannot contain its own ancestor", name());
    child->removeFromParent();
    // A handler of REMOVED may have added the child to another parent, or disposed of the child or this sprite.
    if (child->parent_ || child->isDisposing_ || isDisposing_ || isInside(*child)) return;
    children_.insert(children_.begin() + std::clamp(index, 0, childCount()), child);
    child->parent_ = this;
    child->dispatchAdded();
}

void Sprite::removeChild(DisplayObject& child, bool dispose) {
    if (child.parent_ == this) {
        const auto place = find(child);
        releaseLater(*place);
        children_.erase(place);
        child.parent_ = nullptr;
        child.dispatchRemoved();
        if (dispose) child.dispose(); // dispose of the child even if a handler has added it to another parent
    } else if (dispose && !child.parent_) {
        child.dispose();
    }
}

void Sprite::removeChildren(bool dispose, int from, int to) {
    const int last = to < 0 ? childCount() - 1 : std::min(to, childCount() - 1);
    if (from < 0) from = 0;
    if (from > last) return;
    const std::vector<DisplayPtr> leaving(children_.begin() + from, children_.begin() + last + 1);
    for (const DisplayPtr& child : leaving)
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
    const int now = indexOf(child);
    if (now < 0) return;
    const int then = std::clamp(index, 0, childCount() - 1);
    const auto first = children_.begin() + std::min(now, then), last = children_.begin() + std::max(now, then) + 1;
    std::rotate(first, now < then ? first + 1 : last - 1, last);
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
    Rect all;
    for (const DisplayPtr& child : children_) all = all.united(child->transformedBounds(child->matrix()));
    return all;
}

Rect Sprite::transformedBounds(const Matrix& matrix) const {
    const Rect own = localBounds();
    // If a subclass overrides localBounds(), use the bounds that it returns.
    if (matrix.isAxisAligned() || own != Sprite::localBounds()) return matrix.transformedBounds(own);
    Rect all;
    // Transform each child separately, because the rotated bounds of the whole sprite would be too large.
    for (const DisplayPtr& child : children_) all = all.united(child->transformedBounds(matrix * child->matrix()));
    return all;
}

DisplayObject* Sprite::hitTest(Point local) {
    if (!canBeHit() || isClippedAway(local)) return nullptr;
    for (std::size_t i = children_.size(); i-- > 0;) {
        DisplayObject& child = *children_[i];
        const Matrix place = child.matrix();
        if (place.isSingular()) continue;
        if (DisplayObject* hit = child.hitTest(place.inverse().apply(local))) return hit;
    }
    return nullptr;
}

void Sprite::paint(Painter& painter) const {
    const auto paintChildren = [&] {
        for (const DisplayPtr& child : children_) painter.paint(*child);
    };
    if (!isCachedAsTexture_) return paintChildren();
    // While the sprite does not move, each pixel of the texture must match a pixel of the screen. Otherwise, the sprite would
    // look blurred.
    constexpr double movingBlur = 1.5; // while the sprite moves, its texture may be enlarged by this factor
    const Matrix place = matrixToRoot();
    const bool rests = std::exchange(lastPaintedMatrix_, place) == place;
    const double scale = painter.pixelsPerUnit();
    const bool fits =
        cachedTexture_ && (rests ? std::abs(scale / cachedTextureScale_ - 1) <= 1e-6 : scale <= cachedTextureScale_ * movingBlur);
    if (!fits || isCachedTextureLost_) {
        if (!fits) cachedTextureScale_ = scale;
        isCachedTextureLost_ = false;
        cachedTexture_ = painter.paintToTexture(paintChildren, cachedTextureScale_, cachedTextureArea_, cachedTexture_);
        if (!cachedTexture_) return;
        cachedTexture_->onRestore([self = Weak<Sprite>(const_cast<Sprite*>(this))](const Texture&) {
            if (self) self->isCachedTextureLost_ = true;
        });
    }
    painter.drawQuad(*cachedTexture_, rests ? place.alignedToPixels(cachedTextureArea_) : cachedTextureArea_);
}

void Sprite::collectSubtree(std::vector<DisplayPtr>& nodes) {
    DisplayObject::collectSubtree(nodes);
    for (const DisplayPtr& child : children_) child->collectSubtree(nodes);
}

void Sprite::disposeContents() {
    removeChildren(true);
    cachedTexture_.reset();
}

} // namespace rt
