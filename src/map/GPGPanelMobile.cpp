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

// Opens a screen of the game services. Players who are not signed in are asked to sign in first; `screen` is called even if that
// fails.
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
