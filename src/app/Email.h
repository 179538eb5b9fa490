#pragma once

#include <string>

namespace hollyfen {

// Opens an e-mail to the support team in the player's mail program.
class Email {
public:
    static void sendFeedback(const std::string& text);
    // Called after an upload of the logs. `answer` is the server's response.
    static void sendMail(const std::string& answer = {});
};

} // namespace hollyfen
