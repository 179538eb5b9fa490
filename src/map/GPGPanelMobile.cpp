#include "map/GPGPanelMobile.h"

#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"

namespace hollyfen {
namespace {

GP& service() { return *MobileNetworkingManager::gameService; }

void showAwards() {
    if (service().authenticated) service().showAchievements();
}
void showGifts() { service().giftsShowInbox(); }
void showQuests() { service().questsShow(); }

} // namespace

// Makes the panel's buttons react to taps. Each button opens a screen of the device's game services, for example the list of
// achievements.
void GPGPanelMobile::addListenerFromBtn() {
    onPress("btn_awards", [this] { signInAndOpenScreen(showAwards); });
    onPress("btn_gifts", [this] { signInAndOpenScreen(showGifts); });
    onPress("btn_quests", [this] { signInAndOpenScreen(showQuests); });
}

// Called when the player taps a button on this panel. `screen` is a function that opens a screen of the device's game services,
// for example the list of achievements.
void GPGPanelMobile::signInAndOpenScreen(void (*screen)()) {
    // Open the screen. If the player is not signed in to the game services yet, sign the player in first. Without an internet
    // connection, networkAvailable() shows a message instead.
    if (MobileNetworkingManager::gameService && NetworkChecker::getInstance().networkAvailable()) {
        if (service().authenticated)
            screen();
        else
            service().signIn(screen); // calls `screen` even if the sign-in has failed
    }

    // Close this panel.
    hide();
}

} // namespace hollyfen
