#include "notices/RateDialog.h"

#include "app/Display.h"
#include "app/Email.h"
#include "base/lang/LangManager.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "notices/RateDialogManager.h"
#include "runtime/device/Device.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {

void RateDialog::fillLayout() {
    const auto mayAct = [this] { return !isClosingOrClosed() && NetworkChecker::getInstance().networkAvailable(); };
    setTextOf("header", LangManager::get("rate_title"));
    setTextOf("desc_text", LangManager::get("rate_desc"));
    onPress("btnRate", LangManager::get("rate_button"), [this, mayAct] {
        if (!mayAct()) return;
        RateDialogManager::neverAskAgain();
        rt::device().systemServices->openLink(Connection::STORE_LINK);
        hide();
    });
    Button& never = onPress("btnNever", LangManager::get("rate_never"), [this] {
        RateDialogManager::neverAskAgain();
        hide();
    });
    Button& write = onPress("btnWrite", LangManager::get("rate_write"), [this, mayAct] {
        if (!mayAct()) return;
        Email::sendFeedback("");
        onCloseTriggeredHandler();
    });
    if (!Connection::REPORT_EMAILS_LIST[LangManager::language].text().empty()) return;
    write.setVisible(false);
    never.setX(dialogBounds().centre().x - never.width() / 2);
}

// Returns false until the map and the window with the level's results are on the screen. So the rating window appears after them,
// although show() is called earlier, right after a win.
bool RateDialog::canShowOnScreen() const {
    return Display::isMap() && (!LevelCompletedResultsDialog::hasInstance() || LevelCompletedResultsDialog::isOnScreen());
}

void RateDialog::onCloseTriggeredHandler() {
    RateDialogManager::askAgainLater();
    SingleDialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
