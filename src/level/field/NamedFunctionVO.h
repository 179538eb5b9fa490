#pragma once

#include <functional>
#include <string>

namespace hollyfen {

// A step of a turn. It waits in the field's queue until BubbleAnimator has nothing left to play.
struct NamedFunctionVO {
    std::function<void()> functionBody;
    std::string functionName;
    std::string toString() const { return functionName + "()"; }
};

} // namespace hollyfen
