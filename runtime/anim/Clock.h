#pragma once

#include "runtime/anim/Easing.h"
#include "runtime/anim/Time.h"
#include "runtime/data/CallbackOwner.h"

#include <concepts>
#include <functional>
#include <limits>
#include <memory>
#include <variant>
#include <vector>

namespace rt {

class Clock;
class DisplayObject;

// The base class of everything that a clock advances: tweens, delayed calls, frame clips, armatures and other clocks.
class Animatable {
public:
    virtual ~Animatable() = default;
    // Called in each game step. `time` is the game time that has passed since the previous step.
    virtual void advance(Ticks time) = 0;
    virtual bool isFinished() const { return false; } // if this returns true, the clock removes the item

protected:
    friend class Clock;
    // Set to true when the item is removed from its clock, or when a tween or frame clip is restarted. If this happens in a
    // callback that advance() has called, advance() returns early.
    bool wasRemovedOrRestarted_ = false;
};

// Gradually changes numeric properties of one object to their end values. Clock::tween() creates the tween, and the clock owns
// it. If the tween has a delay, it reads the start values when the delay is over.
class Tween final : public Animatable, public std::enable_shared_from_this<Tween> {
public:
    using Getter = std::function<double()>;
    using Setter = std::function<void(double)>;

    Tween(CallbackOwner* target, double seconds, Ease ease = Ease::Linear);
    Tween(const Tween&) = delete;
    Tween& operator=(const Tween&) = delete;
    ~Tween() override;

    // Adds a property that the tween changes to the value `end`. `get` returns the property, and `set` changes it.
    Tween& to(Getter get, Setter set, double end);
    Tween& to(double& field, double end); // `field` must be a member of the target
    // The functions from moveXTo() to heightTo() require that the target is a display object.
    Tween& moveXTo(double end);
    Tween& moveYTo(double end);
    Tween& moveTo(double x, double y) { return this->moveXTo(x).moveYTo(y); }
    Tween& scaleXTo(double end);
    Tween& scaleYTo(double end);
    Tween& scaleTo(double end) { return scaleXTo(end).scaleYTo(end); }
    Tween& rotateTo(double end);
    Tween& alphaTo(double end);
    Tween& fadeTo(double end) { return alphaTo(end); }
    Tween& widthTo(double end);
    Tween& heightTo(double end);

    Tween& delay(double seconds);
    Tween& repeat(int totalRuns, double secondsBetweenRuns = 0); // repeat(2) runs the tween twice
    Tween& repeatForever();
    Tween& alternateDirection(); // every second run goes back from the end values to the start values
    // No callback is called after the tween's target was destroyed or disposed of. If you pass an owner to onComplete(), the
    // callback is also not called after this owner was destroyed or disposed of.
    Tween& onStart(std::function<void()> call);
    Tween& onUpdate(std::function<void()> call);
    Tween& onComplete(std::function<void()> call);
    Tween& onComplete(CallbackOwner* owner, std::function<void()> call);
    Tween& then(std::shared_ptr<Tween> next); // `next` starts on the same clock when this tween ends

    double progress() const; // the part of the current run that has elapsed, from 0 to 1
    // Returns the end value of the property that was added with `to(field, end)`.
    double endValue(const double& field) const;
    void setEndValue(const double& field, double end);  // also allowed while the tween runs
    void setEndValue(std::size_t property, double end); // the property that was added first has the index 0
    // Removes all properties and callbacks, so that the tween can be reused. If the clock has already removed the tween, add it
    // to the clock again.
    void clearAndRestart(double seconds, Ease ease);
    CallbackOwner* target() const; // null if the target was destroyed or disposed of

    void advance(Ticks time) override;
    bool isFinished() const override { return finished_; }

private:
    friend class Clock;
    struct DisplayObjectProperty { // a property of a display object, such as x() and setX()
        DisplayObject* object;
        double (DisplayObject::*getter)() const;
        void (DisplayObject::*setter)(double);
    };
    struct CustomProperty {
        Getter get;
        Setter set;
    };
    struct Property {
        // What the tween changes. CustomProperty::set may call Tween::to(), which can move all properties in memory. So each
        // CustomProperty is allocated separately.
        std::variant<double*, DisplayObjectProperty, std::unique_ptr<CustomProperty>> target;
        double endValue;
        double startValue = std::numeric_limits<double>::quiet_NaN(); // NaN until the tween first changes the property

        double value() const;
        void setValue(double value);
        bool isField(const double& field) const; // true if the property was added with `to(field, end)`
        void interpolate(double ratio);          // sets the property; 0: to its start value, 1: to its end value
    };
    struct Callbacks { // allocated on demand, because few tweens have callbacks
        std::function<void()> onStart, onUpdate, onComplete;
        OwnerRef onCompleteOwner;
        std::shared_ptr<Tween> nextTween;
    };

    Tween& addProperty(double (DisplayObject::*getter)() const, void (DisplayObject::*setter)(double), double end);
    Callbacks& callbacks();
    Ticks totalDuration() const;     // includes all runs and the pauses between them; not for endless tweens
    bool hasFinishedAllRuns() const; // always false if the tween is endless
    // Returns true if the tween has nothing to change yet. During the delay, `elapsed_` is negative. At the time 0, all
    // properties still have their start values. Only a tween without a duration sets its end values at the time 0.
    bool isWaiting() const { return duration_ == 0 ? elapsed_ < 0 : elapsed_ <= 0; }
    void removePropertiesAndCallbacks();
    void finish();
    bool wasStopped() const { return wasRemovedOrRestarted_ || !targetRef_; }
    bool runsBackwards() const;
    void updateProperties();

    CallbackOwner* target_;
    OwnerRef targetRef_;
    DisplayObject* displayObject_; // the target if it is a display object, else null
    std::vector<Property> properties_;
    Ticks duration_, pauseBetweenRuns_ = 0;
    Ticks elapsed_ = 0; // negative during the delay
    static constexpr int endless = 0;
    int totalRuns_ = 1; // or `endless`
    Ease ease_;
    bool alternatesDirection_ = false, started_ = false, finished_ = false;
    std::shared_ptr<Callbacks> callbacks_;
};

// Calls a function after a delay: once, several times, or for ever (`times` = 0).
class DelayedCall final : public Animatable {
public:
    DelayedCall(double seconds, CallbackOwner* owner, std::function<void()> call, int times = 1);
    void advance(Ticks time) override;
    bool isFinished() const override;
    // Restarts the delay. If the clock has already removed this object, the caller must add it to the clock again.
    void restart(double seconds);

private:
    OwnerRef owner_;
    std::function<void()> call_;
    Ticks period_, elapsed_ = 0;
    static constexpr int endless = -1;
    int totalCalls_, callsLeft_; // or `endless`
};

// Advances its items: tweens, delayed calls, animations and nested clocks. An item is advanced for the first time in the game
// step after the one in which it was added. Removing a nested clock pauses the items of the nested clock.
class Clock final : public Animatable, public CallbackOwner {
public:
    Clock();
    Clock(const Clock&) = delete;
    Clock& operator=(const Clock&) = delete;
    ~Clock() override;

    // Creates a tween and adds it to this clock. Set the tween's properties through the returned reference.
    Tween& tween(CallbackOwner* target, double seconds, Ease ease = Ease::Linear);
    std::shared_ptr<DelayedCall> afterSeconds(double seconds, CallbackOwner* owner, std::function<void()> call);
    std::shared_ptr<DelayedCall> everySeconds(double seconds, CallbackOwner* owner, std::function<void()> call, int times = 0);

    void add(std::shared_ptr<Animatable> item); // ignored if the item is already on this clock
    // Adds a frame clip, an armature or a clock that the caller owns. If the caller disposes of the item or destroys it, this
    // clock removes it.
    template <class T>
    requires(std::derived_from<T, Animatable>&& std::derived_from<T, CallbackOwner>) void add(T& item) {
        addWithoutOwnership(item, item.weakRef());
    }
    void remove(const Animatable& item); // also allowed in callbacks
    void remove(const std::shared_ptr<Animatable>& item) {
        if (item) remove(*item);
    }
    bool contains(const Animatable& item) const;

    void removeTweens(const CallbackOwner* target); // does not remove delayed calls, or tweens on nested clocks
    bool hasTweens(const CallbackOwner* target) const;
    void removeAll(); // does not run the items' callbacks

    Ticks elapsed() const;
    void advance(Ticks time) override;

private:
    void addWithoutOwnership(Animatable& item, OwnerRef lifetimeOwner);
    struct AnimationList;
    std::shared_ptr<AnimationList> animations_;
};

Clock& clock(); // the global clock; paused while the game is in the background

} // namespace rt
