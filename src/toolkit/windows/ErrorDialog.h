#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Shows an error message from the server after which the game cannot continue. The message covers everything and stays until the
// app ends. Another error only replaces the text.
class ErrorDialog {
public:
    static inline rt::Value errorData; // record; its field `error_message` is shown
    static bool isShown();
    static void showError();
};

} // namespace hollyfen
