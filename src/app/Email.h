#pragma once

#include <string>

namespace hollyfen {

// Opens e-mails to the support team in the player's mail program. They contain the ids of the account and the device.
class Email {
public:
    static void sendFeedback(const std::string& text);
    // Called after the logs were uploaded; `answer` is the server's response.
    static void sendMail(const std::string& answer = {});
};

} // namespace hollyfen
