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

// Splits a matrix into scales, rotation and skew. The matrix turns the x axis into the vector (a, b), and the y axis into the
// vector (c, d).
MatrixParts splitMatrix(const Matrix& m) {
    const double scaleX = std::hypot(m.a, m.b), scaleY = std::hypot(m.c, m.d);
    double rotationX = rotationOfXAxis({m.a, m.b}), rotationY = rotationOfYAxis({m.c, m.d}); // how far `m` rotates each axis
    if (scaleX == 0) rotationX = rotationY; // an axis without a length has no direction, so use the other axis
    if (scaleY == 0) rotationY = rotationX;
    MatrixParts parts{scaleX, scaleY, rotationX, normalizedAngle(rotationY - rotationX)};
    // If `m` mirrors the object, the y axis points in the opposite direction. Return this as a negative scale, not as a skew of
    // half a turn.
    constexpr double halfTurn = std::numbers::pi;
    const bool isMirrored = std::abs(parts.skew) > halfTurn / 2;
    if (isMirrored) {
        parts.scaleY = -scaleY;
        parts.skew = normalizedAngle(parts.skew + halfTurn);
    }
    return parts;
}

// Like splitMatrix(), but returns a negative scaleX.
MatrixParts splitWithNegativeScaleX(const Matrix& m) {
    MatrixParts parts = splitMatrix({-m.a, -m.b, m.c, m.d});
    parts.scaleX = -parts.scaleX; // reverses the x axis again
    return parts;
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

void DisplayObject::setWidth(double width) {
    // Measure the width at scale 1. Do not call setScaleX() for this, because subclasses may override it.
    const double oldScale = scaleX_;
    scaleX_ = 1;
    const double unscaledWidth = transformedBounds(matrix()).width;
    scaleX_ = oldScale;
    const bool isMirrored = std::signbit(oldScale); // also true for -0, so that an object with the width 0 stays mirrored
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

Matrix DisplayObject::matrix() const {
    Matrix m{scaleX_, 0, 0, scaleY_, x_, y_};
    if (rotation_ != 0 || skew_ != 0) {
        const double cosine = std::cos(rotation_), sine = std::sin(rotation_);
        m.a = scaleX_ * cosine;
        m.b = scaleX_ * sine;
        m.c = -scaleY_ * sine;
        m.d = scaleY_ * cosine;
    }
    if (skew_ != 0) { // the y axis is rotated further than the x axis
        const double yAxisRotation = rotation_ + skew_;
        m.c = -scaleY_ * std::sin(yAxisRotation);
        m.d = scaleY_ * std::cos(yAxisRotation);
    }
    m.tx -= m.a * pivotX_ + m.c * pivotY_;
    m.ty -= m.b * pivotX_ + m.d * pivotY_;
    return m;
}

// The opposite of matrix(): sets the position, scale, rotation and skew so that matrix() returns `m`. The pivot stays.
void DisplayObject::setMatrix(const Matrix& m) {
    // `m` can be split with a positive and with a negative scaleX. Keep the sign that the object has now.
    const MatrixParts parts = scaleX_ < 0 ? splitWithNegativeScaleX(m) : splitMatrix(m);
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

// Converts coordinates through the nearest common ancestor, not through the root. An object above this ancestor may have scale 0,
// and then the matrix to the root has no inverse.
Matrix DisplayObject::matrixTo(const DisplayObject& space) const {
    Matrix toAncestor;
    for (const DisplayObject* ancestor = this; ancestor; ancestor = ancestor->parent_) {
        if (space.isInside(*ancestor)) {
            Matrix spaceToAncestor;
            for (const DisplayObject* node = &space; node != ancestor; node = node->parent_)
                spaceToAncestor = node->matrix() * spaceToAncestor;
            return spaceToAncestor.inverse() * toAncestor;
        }
        toAncestor = ancestor->matrix() * toAncestor;
    }
    return space.matrixToRoot().inverse() * toAncestor; // no common ancestor: convert as if both roots had the same parent
}

Point DisplayObject::toGlobal(Point local) const { return matrixToRoot().apply(local); }
Point DisplayObject::toLocal(Point global) const { return matrixToRoot().inverse().apply(global); }
Point DisplayObject::convertPoint(Point local, const DisplayObject& space) const { return matrixTo(space).apply(local); }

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

void DisplayObject::dispose() {
    if (isDisposed() || isDisposing_) return;
    isDisposing_ = true;                   // from now on, the object cannot be added to a parent, and cannot get new children
    releaseLater(weak_from_this().lock()); // the caller may still use this object

    // First remove the object, while its listeners and children can still receive the events REMOVED and REMOVED_FROM_STAGE.
    removeFromParent();
    dispatchRemovedFromStage();

    // Then dispose of the children, and end all listeners, tweens and timers of the object.
    disposeContents();
    removeAllListeners();
    filter_.reset();
    stopCallbacks();
}

DisplayObject* DisplayObject::hitTest(Point local) {
    return canBeHit() && !isClippedAway(local) && localBounds().contains(local) ? this : nullptr;
}

void DisplayObject::dispatch(Event& event) {
    // A handler may dispatch the same event to another object. So remember the event's old target, and restore it at the end.
    Dispatcher* const oldTarget = std::exchange(event.target, this);
    if (!event.bubbles || !parent_) {
        callOwnListeners(event);
    } else {
        // Collect the ancestors before the first handler runs, because a handler may remove the object from the tree.
        std::vector<DisplayPtr> path;
        for (DisplayObject* node = this; node; node = node->parent_) path.push_back(node->shared_from_this());
        for (const DisplayPtr& node : path) {
            if (!node->isDisposed()) node->callOwnListeners(event);
            if (event.isStopped()) break;
        }
    }
    if (oldTarget) event.target = oldTarget;
}

void DisplayObject::collectSubtree(std::vector<DisplayPtr>& nodes) { nodes.push_back(shared_from_this()); }

void DisplayObject::dispatchAdded() {
    if (hasListener(ADDED)) dispatch(ADDED);
    if (!isOnStage()) return;
    std::vector<DisplayPtr> nodes;
    collectSubtree(nodes);
    for (const DisplayPtr& node : nodes) {
        // Skip nodes that have already received the event, and nodes that the listener of an earlier node has removed.
        if (node->knowsItIsOnStage_ || node->isDisposed() || !node->isOnStage()) continue;
        node->knowsItIsOnStage_ = true;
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
    // `knowsItIsOnStage_` is true until the object receives this event. So each object receives the event only once.
    if (!knowsItIsOnStage_ || isOnStage()) return;

    // Make a list of the objects first, because the listeners of the event may add and remove objects.
    std::vector<DisplayPtr> nodes;
    collectSubtree(nodes);
    for (const DisplayPtr& node : nodes) {
        // Skip the object if an earlier listener has disposed of it or has put it on the stage again.
        if (!node->knowsItIsOnStage_ || node->isDisposed() || node->isOnStage()) continue;
        node->knowsItIsOnStage_ = false;
        if (node->hasListener(REMOVED_FROM_STAGE)) node->dispatch(REMOVED_FROM_STAGE);
    }
}

} // namespace rt
