#include "map/Chip3d.h"

#include "base/Dispatchers.h"
#include "base/log/Log.h"
#include "map/FriendMapIcon.h"
#include "map/MapLevel.h"
#include "social/FriendsHelper.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/StuckManager.h"

#include <algorithm>

namespace hollyfen {

Chip3d::Chip3d(const MapLevel& button, rt::Sprite& calls)
    : level_(button.numberLevel()), gameType_(button.typeLevel()), speechBubbleLayer_(calls) {
    setName("chip_" + button.name());
    setPosition(button.x(), button.y());
    Dispatchers::network().on(NetworkEvent::UNJAMMED_FRIEND, this, &Chip3d::onStuckFriendHelped);
}

Chip3d& Chip3d::initAva(const SocApiUserPtr& user) {
    if (friends_.size() < MAX_FRIENDS_ON_CHIP) friends_.push_back(user);
    return *this;
}

// Called when the level is near the screen. The friends' pictures are not created earlier, because the photos of distant friends
// would delay the photos that are visible.
void Chip3d::showFriends() {
    setVisible(true);
    while (std::size_t(childCount()) < friends_.size()) addFriendIcon(friends_[std::size_t(childCount())]);
}

void Chip3d::hideFriends() { setVisible(false); }

// Adds the picture of a friend who has reached this level. Up to three pictures lie one behind the other.
void Chip3d::addFriendIcon(const SocApiUserPtr& user) {
    // Put the new picture behind the others, slightly further down and to the left. It is also more transparent than the others.
    const int picturesInFront = childCount();
    const auto picture = rt::make<FriendMapIcon>(user, speechBubbleLayer_);
    picture->setScale(0.7);
    picture->setPosition(28 - 20 * picturesInFront, 28 + 20 * picturesInFront);
    picture->setAlpha(1 - 0.3 * picturesInFront);
    addAt(picture, 0);

    // If the friend is stuck on this level, the player can help. This is only possible on Facebook.
    if (user->isStuckOnLevel && PellSocApi::isFb()) letPlayerHelp(*picture);
}

// -- friends who are stuck on this level

// Shows that the friend is stuck, and sends help when the player taps the friend's picture.
void Chip3d::letPlayerHelp(FriendMapIcon& stuckFriend) {
    stuckFriend.setState(FriendMapIcon::JAMMED); // "jammed" means the same as "stuck"
    stuckFriends_.push_back(&stuckFriend);
    stuckFriend.on(FriendMapIcon::TRIGGERED, this, [this, &stuckFriend] {
        const std::vector<rt::DisplayObjectPtr> fadingObjects = stuckFriend.spiderWebAndSpeechBubble();
        StuckManager::instance().helpFriend(stuckFriend.uid(), gameType_, fadingObjects);
    });
}

// Called when the player has sent help to a stuck friend, either from the map or from a top list.
void Chip3d::onStuckFriendHelped(rt::Event& event) {
    const auto helped = std::ranges::find(stuckFriends_, event.data["id"].text(), &FriendMapIcon::uid);
    if (helped == stuckFriends_.end()) return;
    (*helped)->setState(FriendMapIcon::NOT_JAMMED);
    stuckFriends_.erase(helped);
}

// A friend who is stuck on a level ("jammed") asks the player for help in a speech bubble on the map. Called when the list of
// stuck friends has changed. Updates only the friends who were stuck when their pictures were created:
// - If the friend is still stuck, the friend asks for help again.
// - If the friend is no longer stuck, the speech bubble disappears.
void Chip3d::updateJammedFriends() {
    const SocApiUsers jammedFriends = FriendsHelper::getJammedFriends(FriendsManager::instance().appFriends());
    for (FriendMapIcon* const picture : stuckFriends_) {
        const bool isStillStuck =
            std::ranges::any_of(jammedFriends, [picture](const auto& user) { return user->network_id == picture->uid(); });
        if (isStillStuck) {
            picture->askForHelpAgain(); // shows the speech bubble again
            Log::add("[Chip3d] updateJammedFriends :: still stuck:", picture->uid());
        } else {
            picture->setState(FriendMapIcon::NOT_JAMMED); // hides the speech bubble
        }
    }
}

} // namespace hollyfen
