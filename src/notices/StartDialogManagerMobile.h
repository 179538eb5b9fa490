#pragma once

namespace hollyfen {

// Opens the window that asks for an urgent update, if an update is needed.
class StartDialogManagerMobile {
public:
    // Only the first call that is made while the main menu is shown has an effect.
    static void startMainMenuWindows();
};

} // namespace hollyfen
