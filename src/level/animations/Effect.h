#pragma once

#include "level/LevelState.h"

#include <utility>

namespace hollyfen {

// Base class for animations in a running level, such as explosions. Create effects with makeLevelPart(). When you register a
// callback that uses an effect, pass the effect as the callback's owner. The callback is then no longer called after the effect
// has ended.
class Effect : public LevelPart {
public:
    // Sent once, as soon as the turn can continue. The animation itself can last longer.
    static constexpr const char* COMPLETE = "complete";

protected:
    void reportCompletion() { // a second call does nothing
        if (!std::exchange(completed_, true)) dispatch(COMPLETE);
    }
    bool isComplete() const { return completed_; }
    void reportCompletionAndShutDown() {
        reportCompletion();
        shutDown();
    }
    // Returns a callback that runs `call`, but does nothing after this effect has ended. Use it for functions to which you cannot
    // pass an owner, such as Tween::onUpdate().
    template <class Call>
    auto callbackWhileAlive(Call call) const {
        return [life = weakRef(), call = std::move(call)] {
            if (life) call();
        };
    }

private:
    bool completed_ = false;
};

} // namespace hollyfen
