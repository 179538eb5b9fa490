#include "notices/StartDialogManagerMobile.h"

#include "app/Display.h"
#include "notices/UrgentUpdateDialog.h"

namespace hollyfen {

void StartDialogManagerMobile::startMainMenuWindows() {
    static bool wasCalledInMenu = false;
    if (!Display::isMenu() || wasCalledInMenu) return;
    wasCalledInMenu = true;
    if (UrgentUpdateDialog::needUpdate) UrgentUpdateDialog::getInstance().showDialog();
}

} // namespace hollyfen
