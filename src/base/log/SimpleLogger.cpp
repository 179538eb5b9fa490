#include "base/log/SimpleLogger.h"

#include <map>

namespace hollyfen {
namespace {

// The functions that receive the messages of the methods `a`, `i`, `n`, `w` and `e`. At first, they are all empty.
std::map<char, SimpleLogger::LogFunction> logFunctions{{'a', {}}, {'i', {}}, {'n', {}}, {'w', {}}, {'e', {}}};

} // namespace

void SimpleLogger::write(char outlet, const std::vector<std::string>& parts) {
    const LogFunction call = logFunctions[outlet];
    if (call) call(parts);
}

bool SimpleLogger::overrideLogMethod(const std::string& name, LogFunction outlet) {
    const bool isMethod = name.size() == 1 && logFunctions.contains(name[0]);
    if (isMethod)
        logFunctions[name[0]] = std::move(outlet);
    else
        e("overrideLogMethod(" + name + ") failed to override method with name:", name);
    return isMethod;
}

} // namespace hollyfen
