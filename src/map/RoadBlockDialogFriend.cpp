#include "map/RoadBlockDialogFriend.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "data/LocationList.h"
#include "map/Map.h"
#include "map/RoadBlockFriendItem.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"

namespace hollyfen {

void RoadBlockDialogFriend::fillLayout() {
    setTextOf("header", LangManager::get("obstacle_open"));
    setTextOf("title_text", LangManager::get("open_roadblock_title"));
    setTextOf("description_text", LangManager::get("open_roadblock_description"));
    onPress("share_button", LangManager::get("button_continue_2"), [this] { onShare(); });
    showFriend();
}

// Friends can help the player to open the next location on the map. This dialog says that the location is open. Shows the friend
// who has helped.
void RoadBlockDialogFriend::showFriend() {
    // Each `unlock` says which friend has helped, and after which level. Find the first one for the highest level that the player
    // has won.
    const int lastWonLevel = Main::player.level() - 1;
    for (const rt::Value& unlock : LocationList::getInstance().getUnlockersFriend().items()) {
        if (unlock["level_id"].integer() != lastWonLevel) continue;

        // Show this friend. If the player's list of friends does not contain the helper, `helper` is null. The dialog then shows
        // no friend.
        const FriendsManager::Hash& friends = FriendsManager::instance().allFriendsHash();
        const auto found = friends.find(unlock["who_unlock_user_id"].text());
        const SocApiUserPtr helper = found == friends.end() ? nullptr : found->second;
        RoadBlockFriendItem::addTo(getChild<rt::Sprite>("friends_holder"), *this, helper);
        return;
    }
}

void RoadBlockDialogFriend::onShare() {
    hide();
    const int location = Map::locationContaining(Main::player.level());
    const WallPostImageType* const picture = WallPostImageType::ofOpenedLocation(location);
    PellSocApi::api->sendNoticeOnWall(PellSocApi::network_user_id(), LangManager::get("posting_i_begin_explore"),
                                      picture ? picture : &WallPostImageType::OPEN_LOCATION_2);
}

} // namespace hollyfen
