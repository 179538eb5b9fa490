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

// Fills the window that asks the player to rate the game in the app store. It has three buttons: rate the game, never ask again,
// and write an email to the support.
void RateDialog::fillLayout() {
    const auto isOpenAndOnline = [this] { return !isClosingOrClosed() && NetworkChecker::getInstance().networkAvailable(); };
    setTextOf("header", LangManager::get("rate_title"));
    setTextOf("desc_text", LangManager::get("rate_desc"));

    // The player wants to rate the game. Open the app store, and never ask again.
    onPress("btnRate", LangManager::get("rate_button"), [this, isOpenAndOnline] {
        if (!isOpenAndOnline()) return;
        RateDialogManager::neverAskAgain();
        rt::device().systemServices->openLink(Connection::STORE_LINK);
        hide();
    });

    // The player does not want to be asked again.
    Button& neverButton = onPress("btnNever", LangManager::get("rate_never"), [this] {
        RateDialogManager::neverAskAgain();
        hide();
    });

    // The player wants to write to the support. Open an email, and close the window. The game will ask for a rating again later.
    Button& feedbackButton = onPress("btnWrite", LangManager::get("rate_write"), [this, isOpenAndOnline] {
        if (!isOpenAndOnline()) return;
        Email::sendFeedback("");
        onCloseTriggeredHandler();
    });

    // If the support has no email address for the player's language, hide this button, and move the "never" button to the middle.
    const bool hasFeedbackAddress = !Connection::REPORT_EMAILS_LIST[LangManager::language].text().empty();
    if (hasFeedbackAddress) return;
    feedbackButton.setVisible(false);
    neverButton.setX(dialogBounds().centre().x - neverButton.width() / 2);
}

// Returns false until the map and the window with the level's results are on the screen. So the rating window appears after them,
// although show() is called earlier, right after a win.
bool RateDialog::canShowOnScreen() const {
    const bool isResultsDialogPending = LevelCompletedResultsDialog::hasInstance() && !LevelCompletedResultsDialog::isOnScreen();
    return Display::isMap() && !isResultsDialogPending;
}

void RateDialog::onCloseTriggeredHandler() {
    RateDialogManager::askAgainLater();
    SingletonDialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
