#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Shows an error message from the server after which the game cannot continue. The message covers the whole screen and stays
// until the program exits. If there is another error, only the text of the message changes.
class ErrorDialog {
public:
    static inline rt::Value errorData; // record from the server; its field `error_message` is shown
    static bool isShown();
    static void showError();
};

} // namespace hollyfen
