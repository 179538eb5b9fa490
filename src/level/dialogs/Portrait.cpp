#include "level/dialogs/Portrait.h"

#include "app/Main.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "social/SocApiUser.h"
#include "toolkit/ImageLoaderA.h"

namespace hollyfen {

Portrait Portrait::ofPlayer() {
    const auto& profile = Main::player.socData;
    return {profile ? profile->photo : std::string(),
            UserBoosters::hasAmulet(std::to_string(ShopListItems::VIP_SUBSCRIPTION_NEW))};
}

void Portrait::showIn(const Container& window, const char* holder, const char* sticker) const {
    if (!photoUrl.empty()) ImageLoaderA::loadAva(photoUrl, window.getChild<rt::Sprite>(holder));
    window.getChild(sticker).setVisible(isVip);
}

} // namespace hollyfen
