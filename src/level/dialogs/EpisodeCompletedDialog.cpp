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

// Called when the player tells their friends about a completed location. Returns a random text, for example "New gardens of
// Hollyfen lie ahead!". It becomes the player's status in the social network. byGender() chooses the text for a man or for a
// woman.
std::string statusText() {
    return LangManager::get(
        LangManager::getRandomTagFrom({"posting_i_begin_explore", "posting_i_begin_explore_2", "posting_i_begin_explore_3",
                                       byGender("posting_i_begin_explore_man", "posting_i_begin_explore_woman"),
                                       byGender("posting_i_begin_explore_1_m", "posting_i_begin_explore_1_f")}));
}

} // namespace

void EpisodeCompletedDialog::fillLayout() {
    if (hasChild("play_button")) // despite its name in the layout, this button shares the success with friends
        SocialButtons::setUpShareButton(*this, "play_button", "button_share"_text, [this] { onShare(); });
    showLocationPicture();
    setTextOf("header", LangManager::get(isLastLevel() ? "see_you_soon" : "congrats"));
    // Despite their old names, "complex_filters_text_50" is an ordinary text field, and "congratulation_text_no_yellow" is the
    // text for all locations except the last one.
    getChild<Container>("completed_text")
        .setTextOf("complex_filters_text_50", LangManager::getText("message_episode_completed", completedLocation()));
    const std::string congratulation = isLastLevel() ? LangManager::get("congratulation_text_last_level")
                                                     : LangManager::getText("congratulation_text_no_yellow", locationName());
    setTextOf("congratulation_text", congratulation);
    getChild("twitter_icon").setVisible(false);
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

void EpisodeCompletedDialog::onShare() {
    if (isClosingOrClosed() || !SocialButtons::ensureFriendsReachable(*this, "play_button")) return;
    PellSocApi::api->setUserStatus(statusText(), {});
    const WallPostImageType* const picture = WallPostImageType::ofCompletedLocation(completedLocation());
    const char* const messageKey = byGender("posting_i_complete_lockation_man"_text, "posting_i_complete_lockation_woman"_text);
    const std::string message =
        isLastLevel() ? LangManager::get("all_loc_complete_post") : LangManager::getText(messageKey, locationName());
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
