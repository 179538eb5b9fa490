#pragma once

namespace hollyfen {

// Opens the window that asks for an urgent update, if an update is needed.
class StartDialogManagerMobile {
public:
    // Only does something at the first call that is made while the main menu is shown.
    static void startMainMenuWindows();
};

} // namespace hollyfen
