#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Shows an error from the server after which the game cannot continue. The message stays until the program exits.
class ErrorDialog {
public:
    static inline rt::Value errorData; // record from the server; its field `error_message` is shown
    static bool isShown();
    static void showError();
};

} // namespace hollyfen
