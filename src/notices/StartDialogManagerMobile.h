#pragma once

namespace hollyfen {

// What is checked once in a run, at the first call that finds the menu.
class StartDialogManagerMobile {
public:
    static void startMainMenuWindows();
};

} // namespace hollyfen
