#pragma once

namespace hollyfen {

// What is checked once when the menu first shows. Not built yet.
class StartDialogManagerMobile {
public:
    static void startMainMenuWindows() {}
};

} // namespace hollyfen
