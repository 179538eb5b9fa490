#include "runtime/anim/Clock.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Log.h"
#include "runtime/display/DisplayObject.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace rt {
namespace {

// Releases the old function later, because a callback may replace itself while it runs.
void replaceCallback(std::function<void()>& callback, std::function<void()> next) {
    if (callback) releaseLater(std::make_shared<std::function<void()>>(std::move(callback)));
    callback = std::move(next);
}

struct TweenRun {
    Ticks index, elapsed; // the first run has the index 0
};
// Returns the current run of a repeating tween, and the time that has elapsed in this run. `runLength` includes the pause.
TweenRun currentRun(Ticks totalElapsed, Ticks runLength) {
    // The last tick belongs to the run that ends, so that the tween reaches its end value before the next run begins.
    const Ticks index = (totalElapsed - 1) / runLength;
    return {index, totalElapsed - index * runLength};
}

} // namespace

Tween::Tween(CallbackOwner* target, double seconds, Ease ease)
    : target_(target), targetRef_(weakRefOf(target)), displayObject_(dynamic_cast<DisplayObject*>(target)),
      duration_(std::max(ticks(seconds), Ticks(0))), ease_(ease) {}

Tween::~Tween() = default;

// Adds a property that the tween gradually changes to the value `end`. `get` returns the property, and `set` changes it.
Tween& Tween::to(Getter get, Setter set, double end) {
    auto property = std::make_unique<CustomProperty>(CustomProperty{std::move(get), std::move(set)});
    properties_.push_back({std::move(property), end});
    return *this;
}

Tween& Tween::to(double& field, double end) {
    properties_.push_back({&field, end});
    return *this;
}

Tween& Tween::addProperty(double (DisplayObject::*getter)() const, void (DisplayObject::*setter)(double), double end) {
    assert(displayObject_ && "only display objects have this property");
    if (displayObject_)
        properties_.push_back({DisplayObjectProperty{displayObject_, getter, setter}, end});
    else
        log::error("A tween of a position, size or alpha needs a display object");
    return *this;
}

Tween& Tween::moveXTo(double end) { return addProperty(&DisplayObject::x, &DisplayObject::setX, end); }
Tween& Tween::moveYTo(double end) { return addProperty(&DisplayObject::y, &DisplayObject::setY, end); }
Tween& Tween::scaleXTo(double end) { return addProperty(&DisplayObject::scaleX, &DisplayObject::setScaleX, end); }
Tween& Tween::scaleYTo(double end) { return addProperty(&DisplayObject::scaleY, &DisplayObject::setScaleY, end); }
Tween& Tween::rotateTo(double end) { return addProperty(&DisplayObject::rotation, &DisplayObject::setRotation, end); }
Tween& Tween::alphaTo(double end) { return addProperty(&DisplayObject::alpha, &DisplayObject::setAlpha, end); }
Tween& Tween::widthTo(double end) { return addProperty(&DisplayObject::width, &DisplayObject::setWidth, end); }
Tween& Tween::heightTo(double end) { return addProperty(&DisplayObject::height, &DisplayObject::setHeight, end); }

Tween& Tween::delay(double seconds) {
    if (!started_) elapsed_ = -std::max(ticks(seconds), Ticks(0));
    return *this;
}

Tween& Tween::repeat(int totalRuns, double secondsBetweenRuns) {
    totalRuns_ = std::max(totalRuns, 1);
    pauseBetweenRuns_ = std::max(ticks(secondsBetweenRuns), Ticks(0));
    return *this;
}

Tween& Tween::repeatForever() {
    totalRuns_ = endless;
    return *this;
}

Tween& Tween::alternateDirection() {
    alternatesDirection_ = true;
    return *this;
}

Tween::Callbacks& Tween::callbacks() {
    if (!callbacks_) callbacks_ = std::make_shared<Callbacks>();
    return *callbacks_;
}

Tween& Tween::onStart(std::function<void()> call) {
    replaceCallback(callbacks().onStart, std::move(call));
    return *this;
}

Tween& Tween::onUpdate(std::function<void()> call) {
    replaceCallback(callbacks().onUpdate, std::move(call));
    return *this;
}

Tween& Tween::onComplete(std::function<void()> call) {
    replaceCallback(callbacks().onComplete, std::move(call));
    callbacks().onCompleteOwner = targetRef_;
    return *this;
}

Tween& Tween::onComplete(CallbackOwner* owner, std::function<void()> call) {
    replaceCallback(callbacks().onComplete, std::move(call));
    callbacks().onCompleteOwner = weakRefOf(owner);
    return *this;
}

Tween& Tween::then(std::shared_ptr<Tween> next) {
    callbacks().nextTween = std::move(next);
    return *this;
}

double Tween::endValue(const double& field) const {
    const auto property = std::ranges::find_if(properties_, [&](const Property& each) { return each.isField(field); });
    return property == properties_.end() ? field : property->endValue;
}

void Tween::setEndValue(const double& field, double end) {
    for (Property& property : properties_)
        if (property.isField(field)) property.endValue = end;
}

void Tween::setEndValue(std::size_t property, double end) {
    assert(property < properties_.size());
    if (property < properties_.size()) properties_[property].endValue = end;
}

// Makes this tween like a new one, so that the game can use it again for another animation. The caller then adds the new
// properties and callbacks.
void Tween::clearAndRestart(double seconds, Ease ease) {
    removePropertiesAndCallbacks();

    // Set the new duration and easing. All other settings get their default values.
    duration_ = std::max(ticks(seconds), Ticks(0));
    pauseBetweenRuns_ = elapsed_ = 0;
    totalRuns_ = 1;
    ease_ = ease;
    alternatesDirection_ = started_ = finished_ = false;
}

// Removes all properties and callbacks. This function may be called by one of these callbacks, so their memory is only freed at
// the end of the game step.
void Tween::removePropertiesAndCallbacks() {
    wasRemovedOrRestarted_ = true; // advance() then returns after the current callback
    releaseLater(std::exchange(callbacks_, nullptr));
    releaseLater(std::make_shared<std::vector<Property>>(std::exchange(properties_, {})));
}

// `targetRef_` becomes false when the target is destroyed or disposed of.
CallbackOwner* Tween::target() const { return targetRef_ ? target_ : nullptr; }

// Must not be called if `totalRuns_` is `endless`.
Ticks Tween::totalDuration() const { return totalRuns_ * duration_ + (totalRuns_ - 1) * pauseBetweenRuns_; }
bool Tween::hasFinishedAllRuns() const { return totalRuns_ != endless && elapsed_ >= totalDuration(); }

// Returns which part of the animation is over, from 0 to 1. If the animation runs several times, this is the part of the current
// run. Between two runs there can be a pause, in which the result stays 1.
double Tween::progress() const {
    if (elapsed_ <= 0) return 0; // the animation has not started yet; during its delay, the elapsed time is negative
    if (duration_ == 0 || hasFinishedAllRuns()) return 1;

    // Example: a run takes 2 s and the pause takes 1 s. After 4 s, the second run has lasted for 1 s, so the result is 0.5.
    const Ticks elapsedInRun = currentRun(elapsed_, duration_ + pauseBetweenRuns_).elapsed;
    const bool isInPause = elapsedInRun > duration_;
    return isInPause ? 1 : double(elapsedInRun) / double(duration_);
}

// A tween is an animation that changes properties of an object, such as its position. The object is the tween's target. The
// tween's clock calls this function in each game step. `time` is the game time that has passed since the previous step.
void Tween::advance(Ticks time) {
    if (finished_ || !targetRef_.isAlive()) return;
    elapsed_ += time;
    if (isWaiting()) return; // the animation has not begun yet

    // From here on, the tween calls functions of the game. Each of them may remove or restart the tween, or dispose of its
    // target. wasStopped() then returns true.
    wasRemovedOrRestarted_ = false;
    if (!started_) {
        started_ = true;
        if (callbacks_ && callbacks_->onStart) runGuarded("start of a tween", callbacks_->onStart);
        if (wasStopped()) return;
    }

    // Continue the animation.
    runGuarded("tween", [this] { updateProperties(); });
    if (wasStopped()) return;
    if (callbacks_ && callbacks_->onUpdate) runGuarded("update of a tween", callbacks_->onUpdate);
    if (wasStopped()) return;

    if (hasFinishedAllRuns()) finish();
}

// Called when the animation has reached its end. Calls the last callback, unless the callback's owner no longer exists.
void Tween::finish() {
    finished_ = true; // before the callback, because the callback may restart the tween
    const bool hasCallback = callbacks_ && callbacks_->onComplete;
    if (hasCallback && callbacks_->onCompleteOwner.isAlive()) runGuarded("end of a tween", callbacks_->onComplete);
}

// Returns true if the properties change from their end values back to their start values in the current run.
bool Tween::runsBackwards() const {
    if (!alternatesDirection_) return false;
    const Ticks runLength = std::max(duration_ + pauseBetweenRuns_, Ticks(1));
    const Ticks runIndex = hasFinishedAllRuns() ? totalRuns_ - 1 : currentRun(elapsed_, runLength).index;
    return runIndex % 2 == 1; // the first run has the index 0
}

double Tween::Property::value() const {
    if (const auto* field = std::get_if<double*>(&target)) return **field;
    if (const auto* property = std::get_if<DisplayObjectProperty>(&target)) return (property->object->*property->getter)();
    return std::get<std::unique_ptr<CustomProperty>>(target)->get();
}

void Tween::Property::setValue(double value) {
    if (const auto* field = std::get_if<double*>(&target))
        **field = value;
    else if (const auto* property = std::get_if<DisplayObjectProperty>(&target))
        (property->object->*property->setter)(value);
    else
        std::get<std::unique_ptr<CustomProperty>>(target)->set(value);
}

bool Tween::Property::isField(const double& field) const {
    const auto* ownField = std::get_if<double*>(&target);
    return ownField && *ownField == &field;
}

// Gives the property a value between its start value, if `ratio` is 0, and its end value, if `ratio` is 1.
void Tween::Property::interpolate(double ratio) {
    const bool isFirstChange = std::isnan(startValue);
    if (isFirstChange) startValue = value();
    setValue(ratio == 1 ? endValue : startValue + (endValue - startValue) * ratio);
}

void Tween::updateProperties() {
    const double ratio = easedProgress(ease_, runsBackwards() ? 1 - progress() : progress());
    // Changing a property calls its setter. The setter may add properties, remove the tween from its clock or dispose of the
    // target.
    for (std::size_t i = 0; i < properties_.size() && !wasStopped(); ++i) properties_[i].interpolate(ratio);
}

} // namespace rt
