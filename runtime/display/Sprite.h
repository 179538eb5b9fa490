#pragma once

#include "runtime/display/DisplayObject.h"

#include <functional>

namespace rt {

// A container of display objects, drawn from the first child (back) to the last (front).
class Sprite : public DisplayObject {
public:
    // Adds the child in front of all other children and removes it from its old parent. If this sprite is the old parent, sends
    // no events.
    template <class T>
    std::shared_ptr<T> add(std::shared_ptr<T> child) {
        addAt(child, childCount());
        return child;
    }
    virtual void addAt(DisplayObjectPtr child, int index);
    virtual void removeChild(DisplayObject& child, bool dispose = false);
    void removeChildren();  // the children can be added again later
    void disposeChildren(); // removes the children for good
    int childCount() const { return int(children_.size()); }
    DisplayObject* childAt(int index) const; // null if the index is out of range
    DisplayObject* childNamed(std::string_view name) const;
    int indexOf(const DisplayObject& child) const;
    void setIndexOf(DisplayObject& child, int index);
    void swapChildren(DisplayObject& a, DisplayObject& b);
    // Keeps the order of equal children.
    void sortChildren(const std::function<bool(const DisplayObject&, const DisplayObject&)>& before);
    const std::vector<DisplayObjectPtr>& childList() const { return children_; }

    // Draws all children into one texture and then shows this texture instead of the children. Call cacheAsTexture() again to
    // redraw the texture.
    void cacheAsTexture(bool on = true);

    Rect localBounds() const override;
    DisplayObject* hitTest(Point local) override;
    void paint(Painter& painter) const override;
    ~Sprite() override;

protected:
    Rect transformedBounds(const Matrix& matrix) const override;
    void collectSubtree(std::vector<DisplayObjectPtr>& nodes) override;

private:
    void disposeContents() override;
    std::vector<DisplayObjectPtr>::const_iterator find(const DisplayObject& child) const;
    void paintChildren(Painter& painter) const;
    void updateCachedTexture(Painter& painter, bool isMoving) const;
    void drawCachedTexture(Painter& painter, double scale) const;
    bool isCachedTextureSharp(double scale, bool isMoving) const;
    void redrawCachedTextureWhenLost() const;

    std::vector<DisplayObjectPtr> children_;
    bool isCachedAsTexture_ = false;
    mutable TexturePtr cachedTexture_;
    mutable bool isCachedTextureLost_ = false; // true if the graphics context was lost, so that the texture must be redrawn
    mutable Rect cachedTextureArea_;
    mutable double cachedTextureScale_ = 0; // pixels of `cachedTexture_` per unit of the sprite
    mutable Matrix lastPaintedMatrix_;      // matrixToRoot() when the sprite was last painted
};
using SpritePtr = std::shared_ptr<Sprite>;

} // namespace rt
