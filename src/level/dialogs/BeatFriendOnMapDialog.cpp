#include "level/dialogs/BeatFriendOnMapDialog.h"

#include "app/Main.h"
#include "base/lang/TextKey.h"
#include "base/lang/Translit.h"
#include "level/dialogs/Portrait.h"
#include "level/dialogs/SocialButtons.h"
#include "level/dialogs/Wording.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {

namespace {
int passedLevel() { return Main::player.level() - 1; }
} // namespace

// Called when the player has reached a new level and has passed a friend on the map. Opens a dialog that congratulates the
// player. `passed` is this friend.
void BeatFriendOnMapDialog::showBeat(const SocApiUserPtr& passed) {
    // Do not disturb the tutorial.
    const bool isTutorialVisible = HelperHF::onScreen;
    if (isTutorialVisible || !passed) return;

    // Open the dialog. If such a dialog is still open, create another one, which appears after it.
    BeatFriendOnMapDialog& window = isOpen() ? createAnother() : getInstance();
    window.friend_ = passed;
    window.show();
}

// Fills the window that appears when the player has passed a friend on the map. Called before the window appears, and again when
// the screen was rotated.
void BeatFriendOnMapDialog::fillLayout() {
    // The title is the player's new level, for example "Level 7".
    setTextOf("header", levelTitle(Main::player.level()));
    setTextOf("title_text", LangManager::get("you_ahead_of_friend"));
    // With this button, the player can tell friends about the success.
    SocialButtons::setUpShareButton(*this, "btnShare", "button_share"_text, [this] { onShare(); });

    // Show the name and the photo of the player, who is the winner.
    setTextOf("winner_name", playersFirstName());
    Portrait::ofPlayer().showIn(*this, "winner_avatar", "winner_vip_sticker");

    // Show the name and the photo of the friend. The layout calls the friend "looser".
    setTextOf("looser_name", Translit::convertFromRu(friend_->first_name)); // in Latin letters
    Portrait{friend_->photo, friend_->vip}.showIn(*this, "looser_avatar", "vip_sticker");
    getChild<Container>("looser_frame").hint = friend_->nameSurname();
}

void BeatFriendOnMapDialog::beforeShow() { SocialButtons::addConnectButtonForGuest(*this, "btnShare"); }

// Called when the dialog has appeared. If the player uses Facebook, publishes there that they have passed a friend on the map.
void BeatFriendOnMapDialog::onShowCompleteHandler() {
    Dialog::onShowCompleteHandler();
    const int level = passedLevel();
    const std::string friendName = Translit::convertFromRu(friend_->first_name); // in Latin letters

    // Facebook shows a web page about this success. The page reads only "level" and "friend_name".
    PellSocApi::fbAction(FBAction::OVERTAKE_A_FRIEND,
                         rt::Value::record({{"id", level}, {"level", level}, {"friend_name", friendName}}));
}

void BeatFriendOnMapDialog::onShare() {
    if (isClosingOrClosed() || !SocialButtons::ensureFriendsReachable(*this, "btnShare")) return;
    const std::string message = LangManager::get(byGender("posting_i_beat_on_map_man", "posting_i_beat_on_map_woman")) + " " +
                                LangManager::getText("posting_i_beat_on_map_end", passedLevel());
    SocialButtons::post(*this, {message, &WallPostImageType::FRIEND_PASSED, "beatOnMap"});
}

} // namespace hollyfen
