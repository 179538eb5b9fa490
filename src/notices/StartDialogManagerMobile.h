#pragma once

namespace hollyfen {

// Opens the window that asks for an urgent update, if an update is needed.
class StartDialogManagerMobile {
public:
    // Does nothing outside the main menu. In the main menu, only the first call has an effect.
    static void startMainMenuWindows();
};

} // namespace hollyfen
