#pragma once

#include <string>

namespace hollyfen {

// Requests the device's token for push notifications, and sends it to our servers.
// The token must never be written to the log.
class APN {
public:
    static inline std::string token;     // empty until the device has received the token
    static inline bool isInited = false; // true if our servers have received the token

    // Requests the push token. When the token arrives, sendPushToken() sends it to our servers.
    static void subscribe();
    // Sends the player's data to our servers, together with the push token if the device has already received it.
    static void sendPushToken();
};

} // namespace hollyfen
