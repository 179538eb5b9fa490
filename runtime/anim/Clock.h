#pragma once

#include "runtime/anim/Easing.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Owner.h"

#include <concepts>
#include <functional>
#include <memory>
#include <vector>

namespace rt {

class Clock;
class DisplayObject;

// Whatever a clock moves: tweens, delayed calls, frame clips, other clocks.
class Animatable {
public:
    virtual ~Animatable() = default;
    virtual void advance(Ticks time) = 0;
    virtual bool finished() const { return false; } // a finished one leaves its clock

protected:
    friend class Clock;
    // Set when it is taken off its clock. Whoever calls back while it advances clears this before and stops when it is set after.
    bool halted_ = false;
};

// Moves numeric properties of one object to end values. Made by Clock::tween and kept by the clock; hold the pointer only to
// change or reuse it. Start values are read when it first moves, after its delay. Duration 0 or less ends at the next step.
class Tween final : public Animatable, public std::enable_shared_from_this<Tween> {
public:
    using Getter = std::function<double()>;
    using Setter = std::function<void(double)>;

    Tween(Owner* target, double seconds, Ease ease = Ease::Linear);
    Tween(const Tween&) = delete;
    Tween& operator=(const Tween&) = delete;
    ~Tween() override;

    // Any property. `field` must belong to the target.
    Tween& to(Getter get, Setter set, double end, const void* key = nullptr);
    Tween& to(double& field, double end);
    // Properties of a display object; wrong for any other target.
    Tween& x(double end);
    Tween& y(double end);
    Tween& moveTo(double x, double y) { return this->x(x).y(y); }
    Tween& scaleX(double end);
    Tween& scaleY(double end);
    Tween& scale(double end) { return scaleX(end).scaleY(end); }
    Tween& rotation(double end);
    Tween& alpha(double end);
    Tween& fadeTo(double end) { return alpha(end); }
    Tween& width(double end);
    Tween& height(double end);

    Tween& delay(double seconds);
    Tween& repeat(int legs, double pause = 0); // 0 = for ever
    Tween& reverse(bool on = true);            // every second leg goes back the way it came
    // Callbacks belong to the target, or to the owner that is named.
    Tween& onStart(std::function<void()> call);
    Tween& onUpdate(std::function<void()> call);
    Tween& onComplete(std::function<void()> call);
    Tween& onComplete(Owner* owner, std::function<void()> call);
    Tween& then(std::shared_ptr<Tween> next); // joins the same clock when this one ends

    double share() const; // elapsed part of the present leg, 0 to 1
    // `field` is the one given to `to`, or the key.
    double endOf(const double& field) const;
    void setEnd(const double& field, double end);  // also while it runs
    void setEnd(std::size_t property, double end); // by order of `to` and friends
    void restart(double seconds, Ease ease);       // empties it for another use on the same target
    Owner* target() const;                         // none once it has ended

    void advance(Ticks time) override;
    bool finished() const override { return finished_; }

private:
    friend class Clock;
    struct Access { // how a kind of property is read and written
        double (*get)(const void* object);
        void (*set)(void* object, double value);
    };
    struct Custom {
        Getter get;
        Setter set;
    };
    struct Property {
        const Access* access;
        void* object;
        const void* key;
        double start, end;              // start: not a number until it first moves
        std::unique_ptr<Custom> custom; // then `object` is this
    };
    struct Calls { // few tweens have any
        std::function<void()> start, update, complete;
        OwnerRef completeOwner;
        std::shared_ptr<Tween> next;
    };
    struct OfObject;

    Tween& add(const Access& access, double end);
    Calls& calls();
    Ticks total() const; // of all legs
    bool stopped() const { return halted_ || !life_; }
    void move();

    Owner* target_;
    OwnerRef life_;
    DisplayObject* object_; // the target, when it is one
    std::vector<Property> properties_;
    Ticks duration_, pause_ = 0;
    Ticks elapsed_ = 0; // below 0 while it is delayed
    int legs_ = 1;      // 0 = for ever
    Ease ease_;
    bool reverse_ = false, started_ = false, finished_ = false;
    std::shared_ptr<Calls> calls_;
};

// A call that comes after a delay: once, n times or for ever (0). Taken off its clock it keeps the part already counted.
class DelayedCall final : public Animatable {
public:
    DelayedCall(double seconds, Owner* owner, std::function<void()> call, int times = 1);
    void advance(Ticks time) override;
    bool finished() const override;
    void reset(double seconds); // counts anew; one that has left its clock must be added again

private:
    OwnerRef owner_;
    std::function<void()> call_;
    Ticks period_, elapsed_ = 0;
    int times_, left_; // 0 = for ever
    bool finished_ = false;
};

// Clocks nest: clock().add(levelClock). One that is taken off its parent halts everything on it in place. What starts in one
// frame first moves in the next. Removing anything is allowed inside any callback and calls nothing back.
class Clock final : public Animatable, public Owner {
public:
    Clock();
    Clock(const Clock&) = delete;
    Clock& operator=(const Clock&) = delete;
    ~Clock() override;

    // The tween starts at once. Configure it on the returned reference.
    Tween& tween(Owner* target, double seconds, Ease ease = Ease::Linear);
    std::shared_ptr<DelayedCall> after(double seconds, Owner* owner, std::function<void()> call);
    std::shared_ptr<DelayedCall> every(double seconds, Owner* owner, std::function<void()> call, int times = 0);

    void add(std::shared_ptr<Animatable> item); // twice counts once
    template <class T>
    requires(std::derived_from<T, Animatable>&& std::derived_from<T, Owner>) void add(T& item) {
        borrow(item, item.ref());
    } // a clip or clock that somebody else owns; it leaves when it ends
    void remove(const Animatable& item);
    void remove(const std::shared_ptr<Animatable>& item) {
        if (item) remove(*item);
    }
    bool contains(const Animatable& item) const;

    void removeTweens(const Owner* target); // tweens only, of this clock only
    bool hasTweens(const Owner* target) const;
    void purge(); // drops everything without callbacks

    Ticks elapsed() const;
    void advance(Ticks time) override;

private:
    void borrow(Animatable& item, OwnerRef life);
    struct Items;
    std::shared_ptr<Items> items_;
};

Clock& clock(); // the global clock: stands still in the background

} // namespace rt
