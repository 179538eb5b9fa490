#include "base/log/SimpleLogger.h"

#include <map>

namespace hollyfen {
namespace {

std::map<char, SimpleLogger::LogFunction> logFunctions{{'a', {}}, {'i', {}}, {'n', {}}, {'w', {}}, {'e', {}}};

} // namespace

void SimpleLogger::write(char outlet, const std::vector<std::string>& parts) {
    if (const LogFunction call = logFunctions[outlet]) call(parts);
}

bool SimpleLogger::overrideLogMethod(const std::string& name, LogFunction outlet) {
    if (name.size() == 1 && logFunctions.contains(name[0])) {
        logFunctions[name[0]] = std::move(outlet);
        return true;
    }
    e("overrideLogMethod(" + name + ") failed to override method with name:", name);
    return false;
}

} // namespace hollyfen
