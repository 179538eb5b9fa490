#include "base/log/SimpleLogger.h"

#include <map>

namespace hollyfen {
namespace {

std::map<char, SimpleLogger::Outlet> outlets{{'a', {}}, {'i', {}}, {'n', {}}, {'w', {}}, {'e', {}}};

} // namespace

void SimpleLogger::write(char outlet, const std::vector<std::string>& parts) {
    if (const Outlet call = outlets[outlet]) call(parts);
}

bool SimpleLogger::overrideLogMethod(const std::string& name, Outlet outlet) {
    if (name.size() == 1 && outlets.contains(name[0])) {
        outlets[name[0]] = std::move(outlet);
        return true;
    }
    e("overrideLogMethod(" + name + ") failed to override method with name:", name);
    return false;
}

} // namespace hollyfen
