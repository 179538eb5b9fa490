#pragma once

#include <functional>
#include <string>

namespace hollyfen {

// Push notifications: registers the device and sends its push token to our servers, together with the player's ids. The token
// must never be logged.
class APN {
public:
    static inline std::string token;     // empty until the device has received its token
    static inline bool isInited = false; // true if the servers have received the token

    static void subscribe(std::function<void()> onDone = {}); // `onDone`: called once, at the next sendPushToken()
    static void sendPushToken();
};

} // namespace hollyfen
