#include "level/dialogs/BeatFriendOnLevelDialog.h"

#include "app/Main.h"
#include "base/lang/TextKey.h"
#include "level/BubbleMain.h"
#include "level/dialogs/Portrait.h"
#include "level/dialogs/SocialButtons.h"
#include "level/dialogs/Wording.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"

#include <algorithm>

namespace hollyfen {

namespace {
constexpr int minLevel = 11, minScore = 10;
}

// Called when the player has won a level with a higher score than all their friends. Opens a dialog that congratulates the
// player. `record` describes the won level.
void BeatFriendOnLevelDialog::showBeat(const std::shared_ptr<Game>& record) {
    // The two friends with the highest scores on this level.
    const std::shared_ptr<FriendData>& topFriend = BubbleMain::friendMaxScoreOnCurrentLevel;
    const std::shared_ptr<FriendData>& runnerUp = BubbleMain::friendBeforeTheTopCurrentLevel;

    // Open no dialog on the first levels, or if the friend's score is so low that beating it is no success.
    if (record->level < minLevel || !topFriend) return;
    if (topFriend->currentLevelScore < minScore) return;

    // Open the dialog. If such a dialog is still open, create another one, which appears after it.
    BeatFriendOnLevelDialog& window = isOpen() ? createAnother() : getInstance();
    window.level_ = record->level;
    window.score_ = record->score;
    window.beatenFriend_ = *topFriend;
    window.runnerUp_ = runnerUp ? *runnerUp : FriendData{};
    window.show();
}

// Fills the dialog, which compares the player with the friends whom they have beaten on a level. Called before the dialog
// appears, and again when the screen was rotated.
void BeatFriendOnLevelDialog::fillLayout() {
    // Write the title, for example "Level 12". With the button, the player can tell their friends about the success.
    setTextOf("header", levelTitle(level_));
    setTextOf("title", LangManager::get("beat_friend_on_level"));
    SocialButtons::setUpShareButton(*this, "share_button", "button_share"_text, [this] { onShare(); });

    // Show the player as the winner.
    setTextOf("winner_name", playersFirstName());
    setTextOf("winner_score", pointsText(playersBestScore()));
    Portrait::ofPlayer().showIn(*this, "winner_avatar", "winner_vip_sticker");

    // Show the friend who had the highest score until now. The layout calls this friend "looser".
    setTextOf("looser_name", beatenFriend_.firstName);
    setTextOf("looser_score", pointsText(beatenFriend_.currentLevelScore));
    Portrait{beatenFriend_.photoUrl, beatenFriend_.vip}.showIn(*this, "looser_avatar", "looser_vip_sticker");

    // Also show the photo of the friend with the second highest score, if there is one. Otherwise, hide the frame for this photo.
    const bool showsRunnerUp = runnerUp_.currentLevelScore >= minScore && runnerUp_.network_id != beatenFriend_.network_id;
    for (const char* const name : {"looser_frame_2", "looser_avatar_2", "looser_vip_sticker_2"})
        getChild(name).setVisible(showsRunnerUp);
    if (showsRunnerUp) Portrait{runnerUp_.photoUrl, runnerUp_.vip}.showIn(*this, "looser_avatar_2", "looser_vip_sticker_2");
}

// Returns the player's new score, or an earlier score if that one is higher.
int BeatFriendOnLevelDialog::playersBestScore() const {
    int best = score_;
    for (const rt::Value& entry : Main::instance->getTopScoresByLevel(level_).items())
        if (entry["user_id"].text() == Main::player.user_id) best = std::max(best, entry["score"].integer());
    return best;
}

void BeatFriendOnLevelDialog::beforeShow() { SocialButtons::addConnectButtonForGuest(*this, "share_button"); }

void BeatFriendOnLevelDialog::onShowCompleteHandler() {
    TopFriendsDialog::onShowCompleteHandler();
    PellSocApi::fbAction(FBAction::BEAT_A_FRIENDS_RECORD,
                         rt::Value::record({{"level", level_}, {"friend_name", beatenFriend_.firstName}}));
}

void BeatFriendOnLevelDialog::onShare() {
    if (isClosingOrClosed() || !SocialButtons::ensureFriendsReachable(*this, "share_button")) return;
    const std::string message = LangManager::getText(byGender("posting_i_beat_man", "posting_i_beat_woman"),
                                                     beatenFriend_.firstName + " " + beatenFriend_.secondName);
    SocialButtons::post(*this, {message, &WallPostImageType::STEEPER_FRIEND, "beatOnLevel", level_});
}

} // namespace hollyfen
