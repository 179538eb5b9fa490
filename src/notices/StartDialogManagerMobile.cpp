#include "notices/StartDialogManagerMobile.h"

#include "app/Display.h"
#include "notices/UrgentUpdateDialog.h"

#include <utility>

namespace hollyfen {

void StartDialogManagerMobile::startMainMenuWindows() {
    static bool checked = false;
    if (!Display::isMenu() || std::exchange(checked, true)) return;
    if (UrgentUpdateDialog::needUpdate) UrgentUpdateDialog::getInstance().showDialog();
}

} // namespace hollyfen
