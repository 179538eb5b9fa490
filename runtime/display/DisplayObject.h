#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Geometry.h"
#include "runtime/gpu/Filter.h"

#include <any>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace rt {

class Painter;
class Sprite;
class DisplayObject;
using DisplayPtr = std::shared_ptr<DisplayObject>;

// Constructs a display object and then calls its virtual created(). Every display object is made this way.
template <class T, class... Args>
std::shared_ptr<T> make(Args&&... args);

// One node of the display tree. The parent owns it; it knows its parent by raw pointer. `dispose()` frees it: it leaves its
// parent (which is told), its children go too, and every listener, tween and timer that names it stops at once; the memory goes
// at the end of the frame. Disposing twice is harmless. An object that is only removed can be shown again.
class DisplayObject : public Dispatcher, public std::enable_shared_from_this<DisplayObject> {
public:
    // Sent once the tree has changed: `parent()` is the new one, or none. Handlers may free, move and add anything.
    static constexpr const char* ADDED = "added";                 // to the object itself, when it gets a parent
    static constexpr const char* REMOVED = "removed";             // to the object itself, when it loses it
    static constexpr const char* ADDED_TO_STAGE = "addedToStage"; // to every node of the subtree, parents first
    static constexpr const char* REMOVED_FROM_STAGE = "removedFromStage";
    static constexpr const char* FRAME = "frame"; // every displayed frame, while on the stage
    static constexpr const char* TOUCH = "touch"; // see display/Touch.h

    DisplayObject();
    ~DisplayObject() override;

    double x() const { return x_; }
    double y() const { return y_; }
    virtual void setX(double x);
    virtual void setY(double y);
    void setPosition(double x, double y) {
        setX(x);
        setY(y);
    }
    Point position() const { return {x_, y_}; }
    double pivotX() const { return pivotX_; }
    double pivotY() const { return pivotY_; }
    void setPivot(double x, double y);
    double scaleX() const { return scaleX_; }
    double scaleY() const { return scaleY_; }
    virtual void setScaleX(double s);
    virtual void setScaleY(double s);
    void setScale(double s) {
        setScaleX(s);
        setScaleY(s);
    }
    double rotation() const { return rotation_; } // radians, within -pi to pi
    void setRotation(double radians);
    double alpha() const { return alpha_; }
    virtual void setAlpha(double alpha);
    bool visible() const { return visible_; }
    virtual void setVisible(bool on);
    bool touchable() const { return touchable_; } // false takes the whole subtree out
    virtual void setTouchable(bool on);

    // Bounds in the parent with all children, hidden ones too. Setting them changes the scale.
    virtual double width() const;
    virtual double height() const;
    virtual void setWidth(double width);
    virtual void setHeight(double height);
    Rect bounds() const; // in the parent
    Rect boundsIn(const DisplayObject& space) const;
    virtual Rect localBounds() const = 0; // in its own units, with all children

    Matrix matrix() const;
    void setMatrix(const Matrix& matrix);
    Matrix matrixTo(const DisplayObject& space) const;
    Matrix matrixToRoot() const;
    Point toGlobal(Point local) const; // stage pixels
    Point toLocal(Point global) const;
    Point convert(Point local, const DisplayObject& space) const;

    const std::string& name() const { return name_; }
    void setName(std::string name) { name_ = std::move(name); }
    std::any data; // free for whoever uses the object

    Blend blend() const { return blend_; }
    // Holds for everything below as well, but for objects that have a mode of their own.
    void setBlend(Blend blend) { blend_ = blend; }
    FilterPtr filter() const { return filter_; }
    void setFilter(FilterPtr filter) { filter_ = std::move(filter); }
    const std::optional<Rect>& clip() const { return clip_; } // in its own units; nothing outside is drawn or touched
    void setClip(std::optional<Rect> clip) { clip_ = clip; }

    Sprite* parent() const { return parent_; }
    DisplayObject* root(); // the top of its tree
    bool onStage() const;
    bool isInside(const DisplayObject& ancestor) const; // also true for the object itself
    void removeFromParent(bool dispose = false);
    virtual void dispose();
    bool disposed() const { return !alive(); }

    // The object under a point in its own units, from the top down; none when it or its tree is hidden or not touchable.
    virtual DisplayObject* hitTest(Point local);

    void dispatch(Event& event) override; // with bubbling
    using Dispatcher::dispatch;

    virtual void paint(Painter& painter) const = 0; // in its own units; place, alpha, clip and the like are set by the painter
    template <class T = DisplayObject>
    std::shared_ptr<T> shared() {
        return std::static_pointer_cast<T>(shared_from_this());
    }

protected:
    virtual void created() {} // after construction, when virtual calls reach the subclass
    bool hittable() const { return visible_ && touchable_; }
    bool clipped(Point local) const { return clip_ && !clip_->contains(local); }
    virtual Rect boundsThrough(const Matrix& matrix) const; // tight, also for turned children
    virtual void listTree(std::vector<DisplayPtr>& nodes);  // the subtree, parents first

private:
    template <class T, class... Args>
    friend std::shared_ptr<T> make(Args&&... args);
    friend class Sprite;
    friend class Stage;

    virtual void disposeContents() {}
    void tellAdded();
    void tellRemoved();
    void tellRemovedFromStage(); // each node once, and only those that were told that they are on it

    double x_ = 0, y_ = 0, pivotX_ = 0, pivotY_ = 0, scaleX_ = 1, scaleY_ = 1, rotation_ = 0, alpha_ = 1;
    double skew_ = 0; // of the y axis, only from setMatrix
    bool visible_ = true, touchable_ = true;
    bool isStage_ = false;
    bool staged_ = false;  // has been told that it is on the stage
    bool closing_ = false; // is being freed, or has been
    Blend blend_ = Blend::Normal;
    Sprite* parent_ = nullptr;
    std::string name_;
    FilterPtr filter_;
    std::optional<Rect> clip_;
};

template <class T, class... Args>
std::shared_ptr<T> make(Args&&... args) {
    auto object = std::make_shared<T>(std::forward<Args>(args)...);
    static_cast<DisplayObject&>(*object).created();
    return object;
}

} // namespace rt
