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
using DisplayObjectPtr = std::shared_ptr<DisplayObject>;

// Constructs a display object and then calls its virtual function onCreated(). Create every display object with this function.
template <class T, class... Args>
std::shared_ptr<T> make(Args&&... args);

// A node of the display tree. A parent owns its children. An object that was removed without dispose() can be added again.
class DisplayObject : public EventDispatcher, public std::enable_shared_from_this<DisplayObject> {
public:
    // The next four events are sent after the change: parent() already returns the new parent, or null.
    static constexpr const char* ADDED = "added";                         // the object has a new parent
    static constexpr const char* REMOVED = "removed";                     // the object has lost its parent
    static constexpr const char* ADDED_TO_STAGE = "addedToStage";         // also sent to all descendants, parents first
    static constexpr const char* REMOVED_FROM_STAGE = "removedFromStage"; // also sent to all descendants, parents first
    static constexpr const char* FRAME = "frame"; // sent in every game step (1/60 s) while the object is on the stage
    static constexpr const char* TOUCH = "touch"; // sent as a TouchEvent, see display/Touch.h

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
    bool isVisible() const { return visible_; }
    virtual void setVisible(bool on);
    bool isTouchable() const { return touchable_; } // if false, the object and its children ignore touches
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
    Point localToOther(Point local, const DisplayObject& space) const;

    const std::string& name() const { return name_; }
    void setName(std::string name) { name_ = std::move(name); }
    std::any customData; // not used by the runtime; the game can store any value here

    Blend blend() const { return blend_; }
    // The blend mode also applies to all descendants whose own mode is Blend::Normal.
    void setBlend(Blend blend) { blend_ = blend; }
    FilterPtr filter() const { return filter_; }
    void setFilter(FilterPtr filter) { filter_ = std::move(filter); }
    // The clip rectangle, in local coordinates. Parts of the object and its children that lie outside are not drawn and ignore
    // touches.
    const std::optional<Rect>& clip() const { return clip_; }
    void setClip(std::optional<Rect> clip) { clip_ = clip; }

    Sprite* parent() const { return parent_; }
    DisplayObject* root(); // the topmost ancestor, or the object itself
    bool isOnStage() const;
    bool isInside(const DisplayObject& ancestor) const; // also true if `ancestor` is this object
    void removeFromParent();                            // the object can be added again later
    void removeAndDispose();                            // like removeFromParent(), and then dispose()
    // Removes the object and its children for good, and stops their listeners, tweens and timers. The objects still exist until
    // the end of the game step.
    virtual void dispose();
    bool isDisposed() const { return !isAlive(); }

    // Returns the frontmost object of this subtree at a point in local coordinates, or null. Skips hidden and untouchable objects
    // together with their children.
    virtual DisplayObject* hitTest(Point local);

    void dispatch(Event& event) override; // also notifies the ancestors if the event bubbles
    using EventDispatcher::dispatch;

    // Draws the object in local coordinates. The painter has already applied the object's position, scale, rotation, alpha and
    // clip rectangle.
    virtual void paint(Painter& painter) const = 0;
    template <class T = DisplayObject>
    std::shared_ptr<T> sharedPointer() {
        return std::static_pointer_cast<T>(shared_from_this());
    }

protected:
    virtual void onCreated() {} // called by make() after construction; unlike the constructor, it can call virtual functions
    bool canBeHit() const { return visible_ && touchable_; }
    bool isClippedAway(Point local) const { return clip_ && !clip_->contains(local); }
    // Returns the smallest upright rectangle that contains the object after a transformation with `matrix`.
    virtual Rect transformedBounds(const Matrix& matrix) const;
    // Appends the object and all its descendants to `nodes`, parents first.
    virtual void collectSubtree(std::vector<DisplayObjectPtr>& nodes);

private:
    template <class T, class... Args>
    friend std::shared_ptr<T> make(Args&&... args);
    friend class Sprite;
    friend class Stage;

    virtual void disposeContents() {}
    void dispatchAdded();
    void dispatchRemoved();
    // Sends REMOVED_FROM_STAGE to this object and its descendants if they have left the stage and not yet received this event.
    void dispatchRemovedFromStage();
    void leaveParentAndStage();

    double x_ = 0, y_ = 0, pivotX_ = 0, pivotY_ = 0, scaleX_ = 1, scaleY_ = 1, rotation_ = 0, alpha_ = 1;
    double skew_ = 0; // angle by which the y axis is skewed, in radians; only setMatrix() changes it
    bool visible_ = true, touchable_ = true;
    bool isStage_ = false;
    bool wasAddedToStage_ = false; // true between ADDED_TO_STAGE and REMOVED_FROM_STAGE
    bool isDisposing_ = false;
    Blend blend_ = Blend::Normal;
    Sprite* parent_ = nullptr;
    std::string name_;
    FilterPtr filter_;
    std::optional<Rect> clip_;
};

template <class T, class... Args>
std::shared_ptr<T> make(Args&&... args) {
    auto object = std::make_shared<T>(std::forward<Args>(args)...);
    static_cast<DisplayObject&>(*object).onCreated();
    return object;
}

} // namespace rt
