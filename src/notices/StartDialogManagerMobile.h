#pragma once

namespace hollyfen {

// Opens the urgent update window if it is needed. This is checked once per run, at the first call while the main menu is shown.
class StartDialogManagerMobile {
public:
    static void startMainMenuWindows();
};

} // namespace hollyfen
