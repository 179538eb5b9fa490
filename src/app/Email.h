#pragma once

#include <string>

namespace hollyfen {

// Letters to the support, opened in the player's mail program. They carry the ids by which account and device are found.
class Email {
public:
    static void sendFeedback(const std::string& text);
    static void sendMail(const std::string& answer = {}); // after a report, with the answer of its server
};

} // namespace hollyfen
