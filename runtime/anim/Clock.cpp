#include "runtime/anim/Clock.h"

#include "runtime/data/Guard.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace rt {

struct Clock::AnimationList {
    struct AnimationEntry {
        Animatable* animatable;
        std::shared_ptr<Animatable> strongReference = nullptr; // null if the clock does not own the item
        // The clock removes the item when the object behind this reference is destroyed or disposed of. For a tween, the
        // reference points to the tween's target. For an item that the clock does not own, the reference points to the item
        // itself.
        OwnerRef lifetimeOwner = {};
        // Number of the game step in which the item was added to the clock. In this step, advance() skips the item.
        std::uint64_t addedInStep = steps::currentStepNumber();
        bool isTween = false;
        bool removed = false;

        bool wasAddedInThisStep() const { return addedInStep == steps::currentStepNumber(); }
        bool isDead() const { return (isTween || !strongReference) && !lifetimeOwner.isAlive(); }
        bool isTweenOf(const OwnerRef& target) const {
            return isTween && !removed && lifetimeOwner == target && lifetimeOwner.isAlive();
        }
    };
    std::vector<AnimationEntry> allItems;
    Ticks elapsed = 0;
    int activeIterations = 0; // number of advance() calls that are going through `allItems`
    bool hasRemovedItems = false;

    void addTween(const std::shared_ptr<Tween>& tween) {
        allItems.push_back(
            {.animatable = tween.get(), .strongReference = tween, .lifetimeOwner = tween->targetRef_, .isTween = true});
    }
    void addItem(const std::shared_ptr<Animatable>& item) {
        allItems.push_back({.animatable = item.get(), .strongReference = item});
    }
    void addWithoutOwnership(Animatable& item, OwnerRef lifetimeOwner) {
        allItems.push_back({.animatable = &item, .lifetimeOwner = std::move(lifetimeOwner)});
    }

    bool contains(const Animatable& animatable) const {
        return std::ranges::any_of(allItems, [&](const AnimationEntry& item) {
            return item.animatable == &animatable && !item.removed && !item.isDead();
        });
    }

    template <class Match>
    void removeIf(Match match) {
        for (AnimationEntry& item : allItems) {
            if (item.removed || !match(item)) continue;
            if (!item.isDead()) item.animatable->wasRemovedOrRestarted_ = true; // its own callback may have removed it
            item.removed = hasRemovedItems = true;
        }
        eraseRemovedItems();
    }

    // Advances an item of the list, unless it was removed or its owner has ended.
    void advanceItem(std::size_t index, Ticks time) {
        const AnimationEntry& item = allItems[index];
        if (item.removed || item.isDead()) return;
        Animatable& animatable = *item.animatable;
        runGuarded("clock", [&] { animatable.advance(time); }); // may add items, so `item` is invalid from here on
    }

    // Removes an item that has finished, or whose owner was destroyed or disposed of.
    void removeIfEnded(std::size_t index) {
        AnimationEntry& item = allItems[index];
        const bool isDead = item.isDead();
        if (item.removed || (!isDead && !item.animatable->isFinished())) return;
        item.removed = hasRemovedItems = true;
        if (isDead || !item.isTween) return;

        // A finished tween can be followed by another tween, see Tween::then().
        const auto& callbacks = static_cast<Tween*>(item.animatable)->callbacks_;
        const std::shared_ptr<Tween> nextTween = callbacks ? std::exchange(callbacks->nextTween, nullptr) : nullptr;
        if (nextTween && !contains(*nextTween)) addTween(nextTween);
    }

    // Between these two calls, removed items are only marked, so that the indices of all items stay valid.
    void beginIteration() { ++activeIterations; }
    void endIteration() {
        --activeIterations;
        eraseRemovedItems();
    }

    // Erases the items that are marked as `removed`. Does nothing during advance(), because the callback of such an item may
    // still be running.
    void eraseRemovedItems() {
        if (!hasRemovedItems || activeIterations > 0) return;
        hasRemovedItems = false;
        const auto firstGone =
            std::stable_partition(allItems.begin(), allItems.end(), [](const AnimationEntry& item) { return !item.removed; });
        // Remove the items from the list before they are destroyed, because destroying an item may run code that uses this clock.
        const std::vector<AnimationEntry> removedItems(std::make_move_iterator(firstGone),
                                                       std::make_move_iterator(allItems.end()));
        allItems.erase(firstGone, allItems.end());
    }
};

Clock::Clock() : animations_(std::make_shared<AnimationList>()) {}
Clock::~Clock() { removeAll(); }

Clock& clock() {
    static Clock global;
    return global;
}

Tween& Clock::tween(CallbackOwner* target, double seconds, Ease ease) {
    const auto tween = std::make_shared<Tween>(target, seconds, ease);
    animations_->addTween(tween);
    return *tween;
}

std::shared_ptr<DelayedCall> Clock::afterSeconds(double seconds, CallbackOwner* owner, std::function<void()> call) {
    return everySeconds(seconds, owner, std::move(call), 1);
}

std::shared_ptr<DelayedCall> Clock::everySeconds(double seconds, CallbackOwner* owner, std::function<void()> call, int times) {
    auto delayedCall = std::make_shared<DelayedCall>(seconds, owner, std::move(call), times);
    animations_->addItem(delayedCall);
    return delayedCall;
}

void Clock::add(std::shared_ptr<Animatable> item) {
    if (!item || contains(*item)) return;
    if (const auto tween = std::dynamic_pointer_cast<Tween>(item))
        animations_->addTween(tween);
    else
        animations_->addItem(item);
}

void Clock::addWithoutOwnership(Animatable& item, OwnerRef lifetimeOwner) {
    assert(&item != this && "a clock cannot be added to itself");
    if (&item != this && !contains(item)) animations_->addWithoutOwnership(item, std::move(lifetimeOwner));
}

void Clock::remove(const Animatable& item) {
    animations_->removeIf([&](const AnimationList::AnimationEntry& other) { return other.animatable == &item; });
}

bool Clock::contains(const Animatable& item) const { return animations_->contains(item); }

void Clock::removeTweens(const CallbackOwner* target) {
    if (target)
        animations_->removeIf(
            [targetRef = target->weakRef()](const AnimationList::AnimationEntry& item) { return item.isTweenOf(targetRef); });
}

bool Clock::hasTweens(const CallbackOwner* target) const {
    if (!target) return false;
    const OwnerRef targetRef = target->weakRef();
    return std::ranges::any_of(animations_->allItems,
                               [&](const AnimationList::AnimationEntry& item) { return item.isTweenOf(targetRef); });
}

void Clock::removeAll() {
    animations_->removeIf([](const AnimationList::AnimationEntry&) { return true; });
}

Ticks Clock::elapsed() const { return animations_->elapsed; }

// Called in each game step, unless this clock is paused. Advances everything on this clock by `time`: animations, delayed calls
// and other clocks. These items call functions of the game, which may add and remove items, or destroy this clock.
void Clock::advance(Ticks time) {
    assert(steps::currentStepNumber() != 0 && "clocks only advance during a game step");
    const std::shared_ptr<AnimationList> items = animations_; // keeps the list in memory if the game destroys this clock
    items->elapsed += time;

    items->beginIteration(); // until endIteration(), removed items stay in the list, so that no index changes
    for (std::size_t i = 0; i < items->allItems.size(); ++i) {
        if (items->allItems[i].wasAddedInThisStep()) continue; // new items advance for the first time in the next step
        items->advanceItem(i, time);                           // does nothing if the item was removed
        items->removeIfEnded(i);
    }
    items->endIteration();
}

DelayedCall::DelayedCall(double seconds, CallbackOwner* owner, std::function<void()> call, int times)
    : owner_(weakRefOf(owner)), call_(std::move(call)), period_(std::max(ticks(seconds), Ticks(0))),
      totalCalls_(times > 0 ? times : endless), callsLeft_(totalCalls_) {}

// Every delayed call has an owner. After the owner was destroyed or disposed of, the callback must not run again.
bool DelayedCall::isFinished() const { return callsLeft_ == 0 || !owner_.isAlive(); }

// Starts this delayed call from the beginning, with a new delay. If the call has already ended, the caller must also add it to a
// clock again.
void DelayedCall::restart(double seconds) {
    period_ = std::max(ticks(seconds), Ticks(0)); // ticks are the unit of game time
    elapsed_ = 0;
    callsLeft_ = totalCalls_;
}

// A delayed call runs a callback after a delay, once or several times. Its clock calls this function in each game step. `time` is
// the game time that has passed since the previous step.
void DelayedCall::advance(Ticks time) {
    elapsed_ += time;

    // Run the callback if the delay is over. If the delay is shorter than a game step, run the callback several times. Stop when
    // the callback has removed this object from its clock. The clock then sets `wasRemovedOrRestarted_` to true.
    wasRemovedOrRestarted_ = false;
    while (elapsed_ >= period_ && !isFinished() && !wasRemovedOrRestarted_) {
        elapsed_ -= period_; // the rest counts for the next call
        if (callsLeft_ != endless) --callsLeft_;
        runGuarded("delayed call", call_); // also catches exceptions
        if (period_ == 0) return;          // without a delay, the callback runs once per game step
    }
}

} // namespace rt
