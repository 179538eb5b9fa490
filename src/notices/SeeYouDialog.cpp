#include "notices/SeeYouDialog.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "runtime/display/Text.h"
#include "toolkit/buttons/Button.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {

void SeeYouDialog::show() {
    if (HelperHF::hasInstance()) return destruct();
    getChild<rt::Text>("pause").setText(LangManager::get("see_you"));
    Button& leave = getChild<Button>("closebtn");
    leave.setLabel(LangManager::get("button_quit"));
    leave.on(Button::TRIGGERED, Main::instance, &Main::close);
    Dialog::show();
}

} // namespace hollyfen
