#pragma once

#include "level/LevelState.h"

#include <utility>

namespace hollyfen {

// Something that plays for a while without having a parent: a blast, a flight to a counter, a booster's actor. Made by makePart.
// It sends COMPLETE once, when play may go on, and leaves as soon as it has nothing more to do. Every callback that uses it names
// it as its owner.
class Effect : public LevelPart {
public:
    static constexpr const char* COMPLETE = "complete";

protected:
    void complete() { // a second one is not sent
        if (!std::exchange(completed_, true)) dispatch(COMPLETE);
    }
    bool isComplete() const { return completed_; }
    void completeAndLeave() {
        complete();
        leave();
    }
    // For callbacks that take no owner, such as a tween's onUpdate.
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
