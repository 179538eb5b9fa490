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

void GPGPanelMobile::addListenerFromBtn() {
    onPress("btn_awards", [this] { signInAndOpenScreen(showAwards); });
    onPress("btn_gifts", [this] { signInAndOpenScreen(showGifts); });
    onPress("btn_quests", [this] { signInAndOpenScreen(showQuests); });
}

// Calls `screen`, which opens a screen of the device's game services. If necessary, signs the player in first.
void GPGPanelMobile::signInAndOpenScreen(void (*screen)()) {
    if (MobileNetworkingManager::gameService && NetworkChecker::getInstance().networkAvailable()) {
        if (service().authenticated)
            screen();
        else
            service().signIn(screen); // calls `screen` even if the sign-in has failed
    }
    hide();
}

} // namespace hollyfen
