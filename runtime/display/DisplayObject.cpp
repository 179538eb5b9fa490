#include "runtime/display/DisplayObject.h"

#include "runtime/display/Sprite.h"

#include <cmath>
#include <numbers>
#include <utility>

namespace rt {

namespace {

double normalizedAngle(double radians) { return std::remainder(radians, 2 * std::numbers::pi); }

// Return how far the x axis or the y axis is rotated if it points in this direction.
double rotationOfXAxis(Point direction) { return std::atan2(direction.y, direction.x); }
double rotationOfYAxis(Point direction) { return std::atan2(-direction.x, direction.y); }

struct MatrixParts {
    double scaleX, scaleY;
    double rotation; // in radians
    double skew;     // the y axis is rotated by this angle more than the x axis
};

// Returns parts that describe the same matrix, but with the opposite sign of scaleY. A negative scale reverses the y axis, and
// half a turn reverses it again.
MatrixParts withOppositeScaleY(const MatrixParts& parts) {
    constexpr double halfTurn = std::numbers::pi;
    return {parts.scaleX, -parts.scaleY, parts.rotation, normalizedAngle(parts.skew + halfTurn)};
}

// Splits a matrix into the values that a display object stores: scales, rotation and skew. The matrix turns the x axis into the
// vector (a, b), and the y axis into the vector (c, d).
MatrixParts splitMatrix(const Matrix& m) {
    // The length of a vector is the scale of its axis, and its direction is the rotation.
    const double scaleX = std::hypot(m.a, m.b), scaleY = std::hypot(m.c, m.d);
    double rotationX = rotationOfXAxis({m.a, m.b}), rotationY = rotationOfYAxis({m.c, m.d});

    // An axis with the scale 0 has no direction. Use the rotation of the other axis for it.
    if (scaleX == 0) rotationX = rotationY;
    if (scaleY == 0) rotationY = rotationX;

    // Usually, both axes are rotated by the same angle, and the skew is 0. In a mirrored object, the skew is about half a turn.
    // Store this as a negative scale instead.
    const MatrixParts parts{scaleX, scaleY, rotationX, normalizedAngle(rotationY - rotationX)};
    constexpr double quarterTurn = std::numbers::pi / 2;
    const bool isMirrored = std::abs(parts.skew) > quarterTurn;
    return isMirrored ? withOppositeScaleY(parts) : parts;
}

// There are always two ways to split a matrix: with a positive or a negative scaleX. Chooses the sign of `oldScaleX`.
MatrixParts splitMatrixKeepingSignOfScaleX(const Matrix& m, double oldScaleX) {
    if (oldScaleX < 0) {
        MatrixParts parts = splitMatrix({-m.a, -m.b, m.c, m.d}); // with the x axis reversed
        parts.scaleX = -parts.scaleX;                            // reverses the x axis again
        return parts;
    }
    return splitMatrix(m);
}

} // namespace

DisplayObject::DisplayObject() = default;
DisplayObject::~DisplayObject() = default;

void DisplayObject::setX(double x) { x_ = x; }
void DisplayObject::setY(double y) { y_ = y; }
void DisplayObject::setScaleX(double s) { scaleX_ = s; }
void DisplayObject::setScaleY(double s) { scaleY_ = s; }
void DisplayObject::setAlpha(double alpha) { alpha_ = alpha; }
void DisplayObject::setVisible(bool on) { visible_ = on; }
void DisplayObject::setTouchable(bool on) { touchable_ = on; }
void DisplayObject::setRotation(double radians) { rotation_ = normalizedAngle(radians); }

// Sets the pivot, in the object's own coordinates. The object rotates and scales around this point. The object's position is the
// place where its parent shows this point.
void DisplayObject::setPivot(double x, double y) {
    pivotX_ = x;
    pivotY_ = y;
}

double DisplayObject::width() const { return bounds().width; }
double DisplayObject::height() const { return bounds().height; }

// Makes the object `width` wide, in the coordinates of its parent. For this, changes the object's scale.
void DisplayObject::setWidth(double width) {
    // Measure how wide the object is with the scale 1. Change `scaleX_` directly for a moment, because subclasses may override
    // setScaleX().
    const double oldScale = scaleX_;
    scaleX_ = 1;
    const double unscaledWidth = transformedBounds(matrix()).width;
    scaleX_ = oldScale;

    // Set the new scale. A mirrored object has a negative scale and stays mirrored.
    const bool isMirrored = std::signbit(oldScale); // also true for -0
    if (unscaledWidth > 0) setScaleX(isMirrored ? -width / unscaledWidth : width / unscaledWidth);
}

void DisplayObject::setHeight(double height) { // see setWidth()
    const double oldScale = scaleY_;
    scaleY_ = 1;
    const double unscaledHeight = transformedBounds(matrix()).height;
    scaleY_ = oldScale;
    const bool isMirrored = std::signbit(oldScale);
    if (unscaledHeight > 0) setScaleY(isMirrored ? -height / unscaledHeight : height / unscaledHeight);
}

Rect DisplayObject::transformedBounds(const Matrix& matrix) const { return matrix.transformedBounds(localBounds()); }
Rect DisplayObject::bounds() const { return transformedBounds(matrix()); }
Rect DisplayObject::boundsIn(const DisplayObject& space) const { return transformedBounds(matrixTo(space)); }

// Returns the matrix that converts the object's own coordinates to coordinates of its parent. The matrix combines the object's
// position, scale, rotation, skew and pivot.
Matrix DisplayObject::matrix() const {
    // Begin with the scale and the position.
    Matrix m{scaleX_, 0, 0, scaleY_, x_, y_};

    // Rotate both axes. (a, b) is the direction of the x axis, and (c, d) is the direction of the y axis.
    if (rotation_ != 0 || skew_ != 0) {
        const double cosine = std::cos(rotation_), sine = std::sin(rotation_);
        m.a = scaleX_ * cosine;
        m.b = scaleX_ * sine;
        m.c = -scaleY_ * sine;
        m.d = scaleY_ * cosine;
    }

    // With a skew, the y axis is rotated further than the x axis.
    if (skew_ != 0) {
        const double yAxisRotation = rotation_ + skew_;
        m.c = -scaleY_ * std::sin(yAxisRotation);
        m.d = scaleY_ * std::cos(yAxisRotation);
    }

    // The parent shows the object's pivot at the position (x_, y_). The pivot is the point around which the object rotates. So
    // far, the point (0, 0) of the object is there. Move the object, so that the pivot is there instead.
    m.tx -= m.a * pivotX_ + m.c * pivotY_;
    m.ty -= m.b * pivotX_ + m.d * pivotY_;
    return m;
}

// The opposite of matrix(): sets the position, scale, rotation and skew so that matrix() returns `m`. The pivot stays the same.
// The skew is the angle by which the y axis is rotated further than the x axis.
void DisplayObject::setMatrix(const Matrix& m) {
    const MatrixParts parts = splitMatrixKeepingSignOfScaleX(m, scaleX_);
    setScaleX(parts.scaleX);
    setScaleY(parts.scaleY);
    setRotation(parts.rotation);
    skew_ = std::abs(parts.skew) < 1e-12 ? 0 : parts.skew; // ignore rounding errors

    // The object's position is the point to which `m` moves the pivot.
    setPosition(m.tx + m.a * pivotX_ + m.c * pivotY_, m.ty + m.b * pivotX_ + m.d * pivotY_);
}

Matrix DisplayObject::matrixToRoot() const {
    Matrix m = matrix();
    for (const DisplayObject* ancestor = parent_; ancestor; ancestor = ancestor->parent_) m = ancestor->matrix() * m;
    return m;
}

// Returns the matrix that converts coordinates of this object to coordinates of another object, `space`.
//
// The conversion goes up to the nearest common ancestor of both objects, and from there down to `space`. It does not go up to the
// root. An object above the common ancestor may have the scale 0, and then the way down would be impossible.
Matrix DisplayObject::matrixTo(const DisplayObject& space) const {
    // Go up from this object. `toAncestor` converts coordinates of this object to coordinates of `ancestor`.
    Matrix toAncestor;
    for (const DisplayObject* ancestor = this; ancestor; ancestor = ancestor->parent_) {
        if (space.isInside(*ancestor)) {
            // This is the common ancestor. Find the matrix from `space` up to it. The inverse of this matrix leads down to
            // `space`.
            Matrix spaceToAncestor;
            for (const DisplayObject* node = &space; node != ancestor; node = node->parent_)
                spaceToAncestor = node->matrix() * spaceToAncestor;
            return spaceToAncestor.inverse() * toAncestor;
        }

        toAncestor = ancestor->matrix() * toAncestor;
    }

    // There is no common ancestor. Convert as if the topmost ancestors of both objects had the same parent.
    return space.matrixToRoot().inverse() * toAncestor;
}

Point DisplayObject::toGlobal(Point local) const { return matrixToRoot().transformedPoint(local); }
Point DisplayObject::toLocal(Point global) const { return matrixToRoot().inverse().transformedPoint(global); }
Point DisplayObject::localToOther(Point local, const DisplayObject& space) const {
    return matrixTo(space).transformedPoint(local);
}

// Returns the topmost ancestor of this object, or the object itself if it has no parent. For an object that the player can see,
// this is the stage.
DisplayObject* DisplayObject::root() {
    DisplayObject* top = this;
    while (top->parent_) top = top->parent_;
    return top;
}

bool DisplayObject::isOnStage() const { return const_cast<DisplayObject*>(this)->root()->isStage_; }

bool DisplayObject::isInside(const DisplayObject& ancestor) const {
    const DisplayObject* node = this;
    while (node && node != &ancestor) node = node->parent_;
    return node != nullptr;
}

// An object without children only adds itself. A Sprite also adds everything inside it.
void DisplayObject::collectSubtree(std::vector<DisplayObjectPtr>& nodes) { nodes.push_back(shared_from_this()); }

void DisplayObject::removeFromParent() {
    if (parent_) parent_->removeChild(*this);
}

void DisplayObject::removeAndDispose() {
    constexpr bool alsoDispose = true;
    if (parent_)
        parent_->removeChild(*this, alsoDispose);
    else
        dispose();
}

// Removes this object and everything inside it for good. They stay in memory at least until the end of the game step, because the
// caller may still use them.
void DisplayObject::dispose() {
    if (isDisposed() || isDisposing_) return;
    isDisposing_ = true;                   // from now on, the object cannot be added to a parent, and cannot get new children
    releaseLater(weak_from_this().lock()); // keeps the object in memory until the end of the game step
    leaveParentAndStage();                 // tells the listeners, so they must still exist

    // End everything that belongs to the object.
    disposeContents(); // disposes of the children
    removeAllListeners();
    filter_.reset();
    stopCallbacks(); // ends the object's tweens and timers
}

// Removes the object from its parent, if it still has one. Sends the events REMOVED and REMOVED_FROM_STAGE, in this order. If a
// listener of REMOVED has called this function, only REMOVED_FROM_STAGE is left to send.
void DisplayObject::leaveParentAndStage() {
    removeFromParent();
    dispatchRemovedFromStage(); // does nothing if removeFromParent() has already sent this event
}

DisplayObject* DisplayObject::hitTest(Point local) {
    return canBeHit() && !isClippedAway(local) && localBounds().contains(local) ? this : nullptr;
}

// Sends an event to the listeners of this object. If the event bubbles, the parent and all other ancestors receive it too.
void DisplayObject::dispatch(Event& event) {
    // `event.target` is the object to which the event is sent. A listener of another object may have sent the event on to this
    // object. So remember the old target, and restore it at the end.
    EventDispatcher* const oldTarget = std::exchange(event.target, this);

    if (!event.bubbles || !parent_) {
        callOwnListeners(event);
    } else {
        // Make a list of the object and its ancestors before the first listener runs, because a listener may remove the object
        // from its parent.
        std::vector<DisplayObjectPtr> path;
        for (DisplayObject* node = this; node; node = node->parent_) path.push_back(node->shared_from_this());

        // Send the event to each of them, from the object up to the root. A listener can stop the event.
        for (const DisplayObjectPtr& node : path) {
            if (!node->isDisposed()) node->callOwnListeners(event);
            if (event.wasStoppedByListener()) break;
        }
    }

    event.target = oldTarget;
}

// Called when this object was added to a parent. Sends the event ADDED to the object. If the object is on the stage now, also
// sends ADDED_TO_STAGE to it and to all objects inside it. The stage contains everything that the player sees.
void DisplayObject::dispatchAdded() {
    if (hasListener(ADDED)) dispatch(ADDED);
    if (!isOnStage()) return;

    // Make a list of this object and all objects inside it. Do this first, because the listeners may add and remove objects.
    std::vector<DisplayObjectPtr> nodes;
    collectSubtree(nodes);

    // Send the event to each object in the list. Skip the object in two cases:
    // - It already knows that it is on the stage, because it has received this event before.
    // - An earlier listener has removed it from the stage.
    for (const DisplayObjectPtr& node : nodes) {
        if (node->wasAddedToStage_ || node->isDisposed() || !node->isOnStage()) continue;
        node->wasAddedToStage_ = true;
        if (node->hasListener(ADDED_TO_STAGE)) node->dispatch(ADDED_TO_STAGE);
    }
}

void DisplayObject::dispatchRemoved() {
    if (hasListener(REMOVED)) dispatch(REMOVED);
    dispatchRemovedFromStage();
}

// Called when this object was removed from its parent. If the object has left the stage, sends the event REMOVED_FROM_STAGE to it
// and to all objects inside it. The stage contains everything that the player sees.
void DisplayObject::dispatchRemovedFromStage() {
    // `wasAddedToStage_` is true until the object receives this event. So each object receives the event only once.
    if (!wasAddedToStage_ || isOnStage()) return;

    // Make a list of the objects first, because the listeners of the event may add and remove objects.
    std::vector<DisplayObjectPtr> nodes;
    collectSubtree(nodes);
    for (const DisplayObjectPtr& node : nodes) {
        // Skip the object if an earlier listener has disposed of it or has put it on the stage again.
        if (!node->wasAddedToStage_ || node->isDisposed() || node->isOnStage()) continue;
        node->wasAddedToStage_ = false;
        if (node->hasListener(REMOVED_FROM_STAGE)) node->dispatch(REMOVED_FROM_STAGE);
    }
}

} // namespace rt
