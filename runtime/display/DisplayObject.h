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

// A node of the display tree. A parent owns its children; a child has a raw pointer to its parent. `dispose()` removes the object
// from its parent, disposes of its children and immediately stops every listener, tween and timer that belongs to it. The memory
// is freed at the end of the frame. Disposing twice is harmless. An object that was only removed can be added again.
class DisplayObject : public Dispatcher, public std::enable_shared_from_this<DisplayObject> {
public:
    // Sent after the tree has changed: `parent()` already returns the new parent or null. Handlers may add, move and free any
    // object.
    static constexpr const char* ADDED = "added";                 // to the object itself, when it gets a parent
    static constexpr const char* REMOVED = "removed";             // to the object itself, when it loses its parent
    static constexpr const char* ADDED_TO_STAGE = "addedToStage"; // to every node of the subtree, parents first
    static constexpr const char* REMOVED_FROM_STAGE = "removedFromStage";
    static constexpr const char* FRAME = "frame"; // in every game step (1/60 s) while the object is on the stage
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
    bool touchable() const { return touchable_; } // if false, the whole subtree ignores touches
    virtual void setTouchable(bool on);

    // Size in the parent's coordinates, including all children, even hidden ones. The setters change the scale.
    virtual double width() const;
    virtual double height() const;
    virtual void setWidth(double width);
    virtual void setHeight(double height);
    Rect bounds() const; // in the parent's coordinates
    Rect boundsIn(const DisplayObject& space) const;
    virtual Rect localBounds() const = 0; // in local coordinates, including all children

    Matrix matrix() const;
    void setMatrix(const Matrix& matrix);
    Matrix matrixTo(const DisplayObject& space) const;
    Matrix matrixToRoot() const;
    Point toGlobal(Point local) const; // to stage pixels
    Point toLocal(Point global) const;
    Point convert(Point local, const DisplayObject& space) const;

    const std::string& name() const { return name_; }
    void setName(std::string name) { name_ = std::move(name); }
    std::any data; // custom data of the code that uses this object

    Blend blend() const { return blend_; }
    // Also applies to all descendants whose own mode is Blend::Normal.
    void setBlend(Blend blend) { blend_ = blend; }
    FilterPtr filter() const { return filter_; }
    void setFilter(FilterPtr filter) { filter_ = std::move(filter); }
    // In local coordinates. Anything outside is not drawn and ignores touches.
    const std::optional<Rect>& clip() const { return clip_; }
    void setClip(std::optional<Rect> clip) { clip_ = clip; }

    Sprite* parent() const { return parent_; }
    DisplayObject* root(); // the topmost ancestor, or the object itself
    bool onStage() const;
    bool isInside(const DisplayObject& ancestor) const; // also true for the object itself
    void removeFromParent(bool dispose = false);
    virtual void dispose();
    bool disposed() const { return !alive(); }

    // Returns the frontmost object of this subtree at a point in local coordinates, or null. Skips hidden and untouchable objects
    // together with their children.
    virtual DisplayObject* hitTest(Point local);

    void dispatch(Event& event) override; // also notifies the ancestors if the event bubbles
    using Dispatcher::dispatch;

    // Draws in local coordinates. The painter has already applied the object's position, alpha, clip and so on.
    virtual void paint(Painter& painter) const = 0;
    template <class T = DisplayObject>
    std::shared_ptr<T> shared() {
        return std::static_pointer_cast<T>(shared_from_this());
    }

protected:
    virtual void created() {} // called after construction, when virtual calls reach the subclass
    bool hittable() const { return visible_ && touchable_; }
    bool clipped(Point local) const { return clip_ && !clip_->contains(local); }
    virtual Rect boundsThrough(const Matrix& matrix) const; // bounds after transformation; tight even if children are rotated
    virtual void listTree(std::vector<DisplayPtr>& nodes);  // appends the subtree, parents first

private:
    template <class T, class... Args>
    friend std::shared_ptr<T> make(Args&&... args);
    friend class Sprite;
    friend class Stage;

    virtual void disposeContents() {}
    void tellAdded();
    void tellRemoved();
    void tellRemovedFromStage(); // sends REMOVED_FROM_STAGE once to each node that has received ADDED_TO_STAGE

    double x_ = 0, y_ = 0, pivotX_ = 0, pivotY_ = 0, scaleX_ = 1, scaleY_ = 1, rotation_ = 0, alpha_ = 1;
    double skew_ = 0; // of the y axis, in radians; only setMatrix() sets it
    bool visible_ = true, touchable_ = true;
    bool isStage_ = false;
    bool staged_ = false;  // true between ADDED_TO_STAGE and REMOVED_FROM_STAGE
    bool closing_ = false; // true as soon as dispose() has started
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
