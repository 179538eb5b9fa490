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
    : level_(button.numberLevel()), gameType_(button.typeLevel()), helpCallLayer_(calls) {
    setName("chip_" + button.name());
    setPosition(button.x(), button.y());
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

void Chip3d::addFriendIcon(const SocApiUserPtr& user) {
    const int before = childCount();
    const auto avatar = rt::make<FriendMapIcon>(user, helpCallLayer_);
    avatar->setScale(0.7);
    avatar->setPosition(28 - 20 * before, 28 + 20 * before);
    avatar->setAlpha(1 - 0.3 * before);
    addAt(avatar, 0);
    if (!user->isStuck || !PellSocApi::isFb()) return;
    avatar->setState(FriendMapIcon::JAMMED);
    avatar->on(FriendMapIcon::TRIGGERED, this, [this, &stuck = *avatar] {
        const auto setFree = [&stuck] { stuck.setState(FriendMapIcon::NOT_JAMMED); };
        StuckManager::instance().helpFriend(stuck.uid(), gameType_, stuck.helpCallParts(), {this, setFree});
    });
    stuckFriends_.push_back(avatar.get());
    Dispatchers::network().on(NetworkEvent::UNJAMMED_FRIEND, this, &Chip3d::onStuckFriendHelped);
}

// -- stuck friends

// Called when the player has sent help to a stuck friend, either from the map or from a top list.
void Chip3d::onStuckFriendHelped(rt::Event& event) {
    const auto helped = std::ranges::find(stuckFriends_, event.data["id"].text(), &FriendMapIcon::uid);
    if (helped == stuckFriends_.end()) return;
    (*helped)->setState(FriendMapIcon::NOT_JAMMED);
    stuckFriends_.erase(helped);
}

void Chip3d::updateJammedFriends() {
    const SocApiUsers jammed = FriendsHelper::getJammedFriends(FriendsManager::instance().appFriends());
    for (FriendMapIcon* const avatar : stuckFriends_) {
        avatar->setState(FriendMapIcon::NOT_JAMMED);
        if (std::ranges::none_of(jammed, [avatar](const auto& user) { return user->network_id == avatar->uid(); })) continue;
        avatar->setState(FriendMapIcon::JAMMED);
        Log::add("[Chip3d] updateJammedFriends :: still stuck:", avatar->uid());
    }
}

} // namespace hollyfen
