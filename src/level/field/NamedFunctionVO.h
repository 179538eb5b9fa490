#pragma once

#include <functional>
#include <string>

namespace hollyfen {

// A step of the turn that waits for the animator to run empty.
struct NamedFunctionVO {
    std::function<void()> functionBody;
    std::string functionName;
    std::string toString() const { return functionName + "()"; }
};

} // namespace hollyfen
