#pragma once

#include "data/Value.h"

namespace hollyfen {

// Ends the game with a message. Not built yet.
class ErrorDialog {
public:
    static inline rt::Value errorData; // the "error" of a server answer
    static void showError() {}
};

} // namespace hollyfen
