#pragma once

#include <functional>
#include <string>

namespace hollyfen {

// Not built yet.
class VKConnect {
public:
    static inline std::string auth_key;
    static void connect(std::function<void(bool)> completed) { completed(false); }
};

} // namespace hollyfen
