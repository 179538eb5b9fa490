#pragma once

#include "runtime/display/DisplayObject.h"

#include <functional>

namespace rt {

// A container of display objects, drawn from the first child (back) to the last (front).
class Sprite : public DisplayObject {
public:
    // Adding a child that is already here only moves it and sends nothing; one of another parent leaves that first.
    template <class T>
    std::shared_ptr<T> add(std::shared_ptr<T> child) {
        addAt(child, childCount());
        return child;
    }
    virtual void addAt(DisplayPtr child, int index);
    virtual void removeChild(DisplayObject& child, bool dispose = false);
    void removeChildren(bool dispose = false, int from = 0, int to = -1); // to: last index, -1 = the last child
    int childCount() const { return int(children_.size()); }
    DisplayObject* childAt(int index) const; // none outside the range
    DisplayObject* childNamed(std::string_view name) const;
    int indexOf(const DisplayObject& child) const;
    void setIndexOf(DisplayObject& child, int index);
    void swap(DisplayObject& a, DisplayObject& b);
    void sort(const std::function<bool(const DisplayObject&, const DisplayObject&)>& before); // stable
    const std::vector<DisplayPtr>& childList() const { return children_; }

    // Draws everything below into one cached picture until it is frozen again, thawed, or stays at another size than it was
    // drawn for.
    void freeze(bool on = true);
    bool frozen() const { return frozen_; }

    Rect localBounds() const override;
    DisplayObject* hitTest(Point local) override;
    void paint(Painter& painter) const override;
    ~Sprite() override;

protected:
    Rect boundsThrough(const Matrix& matrix) const override;
    void listTree(std::vector<DisplayPtr>& nodes) override;

private:
    void disposeContents() override;
    std::vector<DisplayPtr>::const_iterator find(const DisplayObject& child) const;

    std::vector<DisplayPtr> children_;
    bool frozen_ = false;
    mutable TexturePtr frozenPicture_;
    mutable bool frozenLost_ = false; // it has to be drawn anew
    mutable Rect frozenArea_;
    mutable double frozenScale_ = 0; // pixels of the picture per unit
    mutable Matrix shownPlace_;      // on the stage, when it was last painted
};
using SpritePtr = std::shared_ptr<Sprite>;

} // namespace rt
