#include "notices/SeeYouDialog.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {

void SeeYouDialog::show() {
    if (HelperHF::hasInstance()) return destruct();
    Dialog::show();
}

void SeeYouDialog::fillLayout() {
    setTextOf("pause", LangManager::get("see_you"));
    onPress("closebtn", LangManager::get("button_quit"), [] { Main::instance->close(); });
}

} // namespace hollyfen
