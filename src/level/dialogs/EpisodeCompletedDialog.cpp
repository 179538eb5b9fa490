#include "level/dialogs/EpisodeCompletedDialog.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Textures.h"
#include "base/lang/TextKey.h"
#include "data/LocationList.h"
#include "level/dialogs/ItemPicture.h"
#include "level/dialogs/SocialButtons.h"
#include "level/dialogs/Wording.h"
#include "map/Map.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"

#include <algorithm>

namespace hollyfen {
namespace {

// Returns the location that the player has just completed. Main::player.level() may already be the first or second level of the
// next location, so this function looks up the level that is two levels lower.
int completedLocation() {
    const int levelInLocation = Main::player.level() - 2;
    // Despite its name, levelOfLocation() returns the location that contains the level.
    return std::max(1, LocationList::getInstance().levelOfLocation(levelInLocation));
}
std::string locationName() { return LangManager::get("location_name_" + std::to_string(completedLocation())); }
bool isLastLevel() { return Main::player.level() == Main::MAX_LVL_AVAILABLE; }

// Called when the player tells their friends about a completed location. Returns a random text, for example "I wonder what grows
// behind the next hill." It becomes the player's status in the social network. byGender() chooses the text for a man or for a
// woman.
std::string statusText() {
    return LangManager::get(
        LangManager::getRandomTagFrom({"posting_i_begin_explore", "posting_i_begin_explore_2", "posting_i_begin_explore_3",
                                       byGender("posting_i_begin_explore_man", "posting_i_begin_explore_woman"),
                                       byGender("posting_i_begin_explore_1_m", "posting_i_begin_explore_1_f")}));
}

} // namespace

// Fills the dialog that congratulates the player on completing a location of the map. An "episode" is such a location. Called
// before the dialog appears, and again when the screen was rotated.
void EpisodeCompletedDialog::fillLayout() {
    // With this button, the player tells their friends about the success. Its name "play_button" is misleading.
    if (hasChild("play_button"))
        SocialButtons::setUpShareButton(*this, "play_button", "button_share"_text, [this] { onShare(); });

    // Show the picture of the location and a title.
    showLocationPicture();
    setTextOf("header", LangManager::get(isLastLevel() ? "see_you_soon" : "congrats"));

    // Write for example "Location 3 completed!". "complex_filters_text_50" is an ordinary text field.
    getChild<Container>("completed_text")
        .setTextOf("complex_filters_text_50", LangManager::getText("message_episode_completed", completedLocation()));

    // Write a longer text below. It is different if the player has completed the last location of the game.
    const std::string congratulation = isLastLevel() ? LangManager::get("congratulation_text_last_level")
                                                     : LangManager::getText("congratulation_text_no_yellow", locationName());
    setTextOf("congratulation_text", congratulation);
    getChild("twitter_icon").setVisible(false); // never used
}

bool EpisodeCompletedDialog::canShowOnScreen() const { return Display::isMap(); }

void EpisodeCompletedDialog::showLocationPicture() {
    const std::string name = "map_loc" + std::to_string(completedLocation());
    rt::DisplayObject& holder = getChild("location_image");
    holder.setClip(holder.localBounds());
    showItemPicture(*this, textureOf(name, name), "location_image");
}

void EpisodeCompletedDialog::onShowCompleteHandler() {
    Dialog::onShowCompleteHandler();
    PellSocApi::fbAction(FBAction::COMPLETE_A_LOCATION, rt::Value::record({{"id", completedLocation()}}));
}

// Called when the player presses the button that tells their friends about the completed location. In the layout, this button has
// the misleading name "play_button".
void EpisodeCompletedDialog::onShare() {
    // A guest must log in to a social network first. In this case, ensureFriendsReachable() replaces the pressed button with a
    // connect button, and returns false.
    if (isClosingOrClosed() || !SocialButtons::ensureFriendsReachable(*this, "play_button")) return;

    // Change the player's status in the social network.
    PellSocApi::api->setUserStatus(statusText(), {});

    // Choose the picture and the text of the post. The text is different if the player has completed the last location of the
    // game.
    const WallPostImageType* const picture = WallPostImageType::ofCompletedLocation(completedLocation());
    const char* const messageKey = byGender("posting_i_complete_lockation_man"_text, "posting_i_complete_lockation_woman"_text);
    const std::string message =
        isLastLevel() ? LangManager::get("all_loc_complete_post") : LangManager::getText(messageKey, locationName());

    // Send the post and close the dialog. If the location has no picture, use the picture of the first location.
    SocialButtons::post(*this, {message, picture ? picture : &WallPostImageType::COMPLETE_LOCATION_1, "episodeComplete"});
}

void EpisodeCompletedDialog::onHideCompleteHandler() {
    Dialog::onHideCompleteHandler();
    const int level = Main::player.level();
    // When the player's picture arrives at an unlocked level, the map itself opens the dialog of this level.
    const bool doesMapOpenLevel = Map::playerAvaIsMoving || Map::getInstance().isCurrentLevelEnabled();
    if (Map::IS_LEVEL_INFO_SHOWN || doesMapOpenLevel) return;
    if (level != LocationList::maxLevel) Map::showLevelInfo(std::to_string(level));
}

} // namespace hollyfen
