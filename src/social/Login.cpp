#include "social/Login.h"

#include "base/SharedManager.h"
#include "runtime/device/Device.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {

bool Login::isPossible() {
    return !PellSocApi::isNO() || (rt::device().socialNetwork->supported() && !Connection::SOCIAL_BACKEND_FB.empty());
}

bool Login::hasSucceededBefore() { return SharedManager::getSetting(SharedManager::KEY_COOKIES, "fb_login").boolean(); }

// Called when the player has tapped a button to log in to Facebook. Starts the login if there is an internet connection.
// `network`: whether to check the connection again, or to use the result of the last check.
void Login::logInToFacebook(NetworkCheck network) {
    // Show a spinner, a rotating wait symbol, while the connection is being checked. Other requests cannot hide this spinner.
    LevelLoadingPanel::getInstance().showSuperImmortalSpinner();

    // This function is called after the check.
    const auto onChecked = [](bool isOnline) {
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner(); // the login shows its own spinner
        if (isOnline) MobileNetworkingManager::connectTo(PellSocApi::FBMOBILE);
    };

    // Check the connection.
    constexpr bool showToast = true; // tells the player if there is no internet connection
    NetworkChecker::getInstance().checkNetwork(onChecked, showToast, network == NetworkCheck::CheckAgain);
}

} // namespace hollyfen
