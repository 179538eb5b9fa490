#pragma once

#include "level/LevelState.h"

#include <utility>

namespace hollyfen {

// An effect that plays for a while and has no parent: a blast, a flight to a counter, a booster's actor. Create it with makePart.
// It sends COMPLETE once, when play may go on, and calls leave() as soon as it has nothing more to do. Every callback that uses
// the effect must name it as its owner.
class Effect : public LevelPart {
public:
    static constexpr const char* COMPLETE = "complete";

protected:
    void complete() { // a second call does nothing
        if (!std::exchange(completed_, true)) dispatch(COMPLETE);
    }
    bool isComplete() const { return completed_; }
    void completeAndLeave() {
        complete();
        leave();
    }
    // Wraps a callback that cannot have an owner, such as a tween's onUpdate. The callback does nothing once this effect has
    // ended.
    template <class Call>
    auto owned(Call call) const {
        return [life = ref(), call = std::move(call)] {
            if (life) call();
        };
    }

private:
    bool completed_ = false;
};

} // namespace hollyfen
