#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// The last resort when the server answers with an error: its message lies over everything and stays until the app ends. A further
// error only changes the message.
class ErrorDialog {
public:
    static inline rt::Value errorData; // record; `error_message` is shown
    static bool isShown();
    static void showError();
};

} // namespace hollyfen
