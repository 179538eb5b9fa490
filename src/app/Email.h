#pragma once

#include <string>

namespace hollyfen {

// Opens a new e-mail to the support team in the player's mail program. The e-mail contains the ids of the account and the device.
class Email {
public:
    static void sendFeedback(const std::string& text);
    // Called after the logs have been uploaded. The e-mail also contains the server's response to the upload.
    static void sendMail(const std::string& uploadResponse = {});
};

} // namespace hollyfen
