#include "runtime/anim/Clock.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Log.h"
#include "runtime/display/DisplayObject.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace rt {
namespace {

// Releases the old function later, because a callback may replace itself while it runs.
void replace(std::function<void()>& callback, std::function<void()> next) {
    if (callback) releaseLater(std::make_shared<std::function<void()>>(std::move(callback)));
    callback = std::move(next);
}

constexpr double unread = std::numeric_limits<double>::quiet_NaN();

struct Leg {
    Ticks number, elapsed;
};
// Returns the current run (leg) of a repeating tween and the time that has elapsed in this run.
Leg legAt(Ticks elapsed, Ticks length) {
    // The last tick belongs to the run that ends, so that the tween reaches its end value before the next run begins.
    const Ticks number = (elapsed - 1) / length;
    return {number, elapsed - number * length};
}

} // namespace

struct Tween::OfObject {
    template <auto Get, auto Set>
    static constexpr Access access{[](const void* object) { return (static_cast<const DisplayObject*>(object)->*Get)(); },
                                   [](void* object, double value) { (static_cast<DisplayObject*>(object)->*Set)(value); }};
};

Tween::Tween(Owner* target, double seconds, Ease ease)
    : target_(target), life_(refOf(target)), object_(dynamic_cast<DisplayObject*>(target)),
      duration_(std::max(ticks(seconds), Ticks(0))), ease_(ease) {}

Tween::~Tween() = default;

Tween& Tween::to(Getter get, Setter set, double end, const void* key) {
    static constexpr Access access{[](const void* custom) { return static_cast<const Custom*>(custom)->get(); },
                                   [](void* custom, double value) { static_cast<Custom*>(custom)->set(value); }};
    auto custom = std::make_unique<Custom>(Custom{std::move(get), std::move(set)});
    Custom* const object = custom.get();
    properties_.push_back({&access, object, key, unread, end, std::move(custom)});
    return *this;
}

Tween& Tween::to(double& field, double end) {
    static constexpr Access access{[](const void* number) { return *static_cast<const double*>(number); },
                                   [](void* number, double value) { *static_cast<double*>(number) = value; }};
    properties_.push_back({&access, &field, &field, unread, end, nullptr});
    return *this;
}

Tween& Tween::add(const Access& access, double end) {
    assert(object_ && "only display objects have this property");
    if (object_)
        properties_.push_back({&access, object_, nullptr, unread, end, nullptr});
    else
        log::error("A tween of a position, size or alpha needs a display object");
    return *this;
}

Tween& Tween::x(double end) { return add(OfObject::access<&DisplayObject::x, &DisplayObject::setX>, end); }
Tween& Tween::y(double end) { return add(OfObject::access<&DisplayObject::y, &DisplayObject::setY>, end); }
Tween& Tween::scaleX(double end) { return add(OfObject::access<&DisplayObject::scaleX, &DisplayObject::setScaleX>, end); }
Tween& Tween::scaleY(double end) { return add(OfObject::access<&DisplayObject::scaleY, &DisplayObject::setScaleY>, end); }
Tween& Tween::rotation(double end) { return add(OfObject::access<&DisplayObject::rotation, &DisplayObject::setRotation>, end); }
Tween& Tween::alpha(double end) { return add(OfObject::access<&DisplayObject::alpha, &DisplayObject::setAlpha>, end); }
Tween& Tween::width(double end) { return add(OfObject::access<&DisplayObject::width, &DisplayObject::setWidth>, end); }
Tween& Tween::height(double end) { return add(OfObject::access<&DisplayObject::height, &DisplayObject::setHeight>, end); }

Tween& Tween::delay(double seconds) {
    if (!started_) elapsed_ = -std::max(ticks(seconds), Ticks(0));
    return *this;
}

Tween& Tween::repeat(int legs, double pause) {
    legs_ = std::max(legs, 0);
    pause_ = std::max(ticks(pause), Ticks(0));
    return *this;
}

Tween& Tween::reverse(bool on) {
    reverse_ = on;
    return *this;
}

Tween::Calls& Tween::calls() {
    if (!calls_) calls_ = std::make_shared<Calls>();
    return *calls_;
}

Tween& Tween::onStart(std::function<void()> call) {
    replace(calls().start, std::move(call));
    return *this;
}

Tween& Tween::onUpdate(std::function<void()> call) {
    replace(calls().update, std::move(call));
    return *this;
}

Tween& Tween::onComplete(std::function<void()> call) {
    replace(calls().complete, std::move(call));
    calls().completeOwner = life_;
    return *this;
}

Tween& Tween::onComplete(Owner* owner, std::function<void()> call) {
    replace(calls().complete, std::move(call));
    calls().completeOwner = refOf(owner);
    return *this;
}

Tween& Tween::then(std::shared_ptr<Tween> next) {
    calls().next = std::move(next);
    return *this;
}

double Tween::endOf(const double& field) const {
    const auto property = std::ranges::find(properties_, static_cast<const void*>(&field), &Property::key);
    return property == properties_.end() ? field : property->end;
}

void Tween::setEnd(const double& field, double end) {
    for (Property& property : properties_)
        if (property.key == &field) property.end = end;
}

void Tween::setEnd(std::size_t property, double end) {
    assert(property < properties_.size());
    if (property < properties_.size()) properties_[property].end = end;
}

void Tween::restart(double seconds, Ease ease) {
    // Release the callbacks later, because one of them may be running.
    releaseLater(std::exchange(calls_, nullptr));
    releaseLater(std::make_shared<std::vector<Property>>(std::exchange(properties_, {})));
    halted_ = true;
    duration_ = std::max(ticks(seconds), Ticks(0));
    pause_ = elapsed_ = 0;
    legs_ = 1;
    ease_ = ease;
    reverse_ = started_ = finished_ = false;
}

Owner* Tween::target() const { return life_ ? target_ : nullptr; }

Ticks Tween::total() const { return legs_ * duration_ + (legs_ - 1) * pause_; }

double Tween::share() const {
    if (elapsed_ <= 0) return 0;
    if (duration_ == 0 || (legs_ > 0 && elapsed_ >= total())) return 1;
    return std::min(1.0, double(legAt(elapsed_, duration_ + pause_).elapsed) / double(duration_));
}

void Tween::advance(Ticks time) {
    halted_ = false;
    if (finished_ || !life_) return;
    elapsed_ += time;
    if (elapsed_ < 0 || (elapsed_ == 0 && duration_ > 0)) return;

    if (!std::exchange(started_, true) && calls_ && calls_->start) guarded("start of a tween", calls_->start);
    if (stopped()) return;
    guarded("tween", [this] { move(); });
    if (stopped()) return;
    if (calls_ && calls_->update) guarded("update of a tween", calls_->update);
    if (stopped() || legs_ == 0 || elapsed_ < total()) return;
    finished_ = true; // set this before the call, because the callback may restart the tween
    if (calls_ && calls_->complete && calls_->completeOwner) guarded("end of a tween", calls_->complete);
}

void Tween::move() {
    const bool ended = legs_ > 0 && elapsed_ >= total();
    const Ticks leg = ended ? legs_ - 1 : legAt(elapsed_, std::max(duration_ + pause_, Ticks(1))).number;
    const bool back = reverse_ && leg % 2 == 1;
    const double ratio = eased(ease_, back ? 1 - share() : share());
    // Use an index, because a setter may add properties. Check stopped(), because a setter may remove the tween from its clock or
    // dispose of the target.
    for (std::size_t i = 0; i < properties_.size() && !stopped(); ++i) {
        Property& property = properties_[i];
        if (std::isnan(property.start)) property.start = property.access->get(property.object);
        const double value = ratio == 1 ? property.end : property.start + (property.end - property.start) * ratio;
        property.access->set(property.object, value);
    }
}

} // namespace rt
