#include "minesweeper/dialogs/MinerTopListWinner.h"

#include "app/Display.h"
#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/Dispatchers.h"
#include "base/NetworkEvent.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "level/dialogs/ItemPicture.h"
#include "level/dialogs/SocialButtons.h"
#include "runtime/data/Json.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"

namespace hollyfen {

void MinerTopListWinner::setPrize(const rt::Value& reward) {
    reward_ = reward;
    Log::add("MinerTopListWinner set prize", rt::json::write(reward));
}

void MinerTopListWinner::show() {
    const bool isGuest = PellSocApi::isNO();
    if (isGuest)
        destruct(); // guests do not see this window
    else
        SingletonDialog::show();
}
bool MinerTopListWinner::canShowOnScreen() const { return Display::isMap(); }

rt::TexturePtr MinerTopListWinner::prizeTexture(int booster) {
    if (!booster) return textureOf(Root3dAsset::ATLAS_ICONS, "gold");
    const ShopListItems::Item item = ShopListItems::getInstance().getBoosterById(booster);
    return item ? item->iconTexture() : nullptr;
}

// Fills the window that shows the player's place and prize after a minesweeper tournament. `reward_` contains both, as the server
// has sent them.
void MinerTopListWinner::fillLayout() {
    // The prize is either gold or some boosters of one kind.
    const int count = reward_["count"].integer();
    const int booster = reward_["type"].text() == "booster" ? reward_["id"].integer() : 0; // 0: the prize is gold

    // Show the place and the prize, for example "x 3" and the picture of a booster.
    setTextOf("header", LangManager::get("title_win_tur"));
    setTextOf("scoreCountText", LangManager::get("text_win_tur"));
    setTextOf("win_place_txt", LangManager::getText("text_place_win_tur", reward_["place"]));
    setTextOf("coins_counter", count > 1 ? "x " + std::to_string(count) : "");
    showItemPicture(*this, prizeTexture(booster), "prize_img");

    // With this button, the player tells their friends in the social network about the prize.
    onPress("ok_button", LangManager::get("button_share"), [this] { onShare(); });
}

void MinerTopListWinner::onShare() {
    if (isClosingOrClosed() || !SocialButtons::ensureFriendsReachable(*this, "ok_button")) return;
    SocialButtons::post(*this, {LangManager::getText("post_win_tur", reward_["place"]),
                                &WallPostImageType::WINESWEEPER_WIN_TOURNAMENT, "minerTop"});
}

void MinerTopListWinner::onHideCompleteHandler() {
    // All windows of this class share the static member `reward_`. Do not clear it if a newer window exists, because that window
    // needs it.
    if (existingInstance() == this) reward_ = {};
    Dispatchers::network().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER));
    Dialog::onHideCompleteHandler();
}

} // namespace hollyfen
