#pragma once

#include "level/LevelState.h"

#include <utility>

namespace hollyfen {

// Base class for animations in a running level, such as explosions. Create effects with makePart(). Pass the effect as the owner
// of all callbacks that use it.
class Effect : public LevelPart {
public:
    // Sent once, as soon as the turn can continue. The animation itself can last longer.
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
    // Wraps a callback for functions that do not take an owner, such as Tween::onUpdate(). After this effect has ended, the
    // wrapped callback does nothing.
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
