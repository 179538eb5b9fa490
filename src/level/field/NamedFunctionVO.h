#pragma once

#include <functional>
#include <string>

namespace hollyfen {

// A queued step of the turn. It runs when BubbleAnimator has nothing left to play.
struct NamedFunctionVO {
    std::function<void()> functionBody;
    std::string functionName;
    std::string toString() const { return functionName + "()"; }
};

} // namespace hollyfen
