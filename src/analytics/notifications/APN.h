#pragma once

#include <functional>
#include <string>

namespace hollyfen {

// Push notifications: enrols the device, and tells our servers under which token they reach this player. The token never goes to
// the log.
class APN {
public:
    static inline std::string token;     // empty until the device has one
    static inline bool isInited = false; // the servers have it

    static void subscribe(std::function<void()> onDone = {}); // called once, when the next report goes out
    static void sendPushToken();
};

} // namespace hollyfen
