#pragma once

#include <string>

namespace hollyfen {

// Push notifications. Not built yet.
class APN {
public:
    static inline bool isInited = false; // the token has been sent
    static void subscribe() {}
    static void sendPushToken(const std::string& = {}) {}
};

} // namespace hollyfen
