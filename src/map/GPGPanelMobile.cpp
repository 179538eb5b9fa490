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
    onPress("btn_awards", [this] { open(showAwards); });
    onPress("btn_gifts", [this] { open(showGifts); });
    onPress("btn_quests", [this] { open(showQuests); });
}

// Calls the function `screen`, which opens one screen of the device's game services. If the player is not signed in to the game
// services, starts the sign-in first. The function is then called when the sign-in has ended, even if it has failed.
void GPGPanelMobile::open(void (*screen)()) {
    if (MobileNetworkingManager::gameService && NetworkChecker::getInstance().networkAvailable()) {
        if (service().authenticated)
            screen();
        else
            service().init(screen);
    }
    hide();
}

} // namespace hollyfen
