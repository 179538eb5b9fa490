/*
 * Fills in the farewell text and ties the quit button to Main::close before the dialog is shown.
 */
#include "ui/dialogs/SeeYouDialog.h"

#include "Main.h"
#include "display/Text.h"
#include "lang/LangManager.h"
#include "ui/HelperHF.h"
#include "ui/buttons/Button.h"

namespace hollyfen {

void SeeYouDialog::show() {
    // While a HelperHF instance exists, the dialog is torn down instead of shown.
    if (HelperHF::hasInstance()) return destruct();
    getChild<rt::Text>("pause").setText(LangManager::get("see_you"));
    Button& leave = getChild<Button>("closebtn");
    leave.setLabel(LangManager::get("button_quit"));
    leave.on(Button::TRIGGERED, Main::instance, &Main::close);
    Dialog::show();
}

} // namespace hollyfen
