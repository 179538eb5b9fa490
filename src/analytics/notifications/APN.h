#pragma once

#include <functional>
#include <string>

namespace hollyfen {

// Requests the device's token for push notifications, and sends it to our servers.
// The token must never be written to the log.
class APN {
public:
    static inline std::string token;     // empty until the device has received the token
    static inline bool isInited = false; // true if our servers have received the token

    // Requests the push token. `onDone` is called once, when sendPushToken() sends the next request to our servers.
    static void subscribe(std::function<void()> onDone = {});
    // Sends the player's data to our servers, with the push token if it is known.
    static void sendPushToken();
};

} // namespace hollyfen
