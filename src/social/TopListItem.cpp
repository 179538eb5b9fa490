#include "social/TopListItem.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/lang/LangManager.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "runtime/anim/Clock.h"
#include "server/Connection.h"
#include "social/FriendsLock.h"
#include "social/PellSocApi.h"
#include "social/StuckManager.h"
#include "social/mail/UserIdSelector.h"
#include "toolkit/ImageLoaderA.h"
#include "toolkit/Root3d.h"
#include "toolkit/containers/PagedList.h"
#include "toolkit/containers/VipSticker.h"
#include "toolkit/windows/NotificationToaster.h"

namespace hollyfen {
namespace {

constexpr std::int64_t scoreMultiplier = 1000; // the game displays every score multiplied by this number
constexpr double stickerSide = 84;
constexpr double pressedHeartScale = 0.8, pressSeconds = 0.1;

} // namespace

std::shared_ptr<TopListItem> TopListItem::create(const FriendData& data) {
    auto row = rt::make<TopListItem>();
    row->setData(data);
    return row;
}

// Fills this card, which shows one person in the list of the best scores on a level. This person is the player or a friend.
void TopListItem::setData(const FriendData& data) {
    // Show the person's name, score and photo.
    friendData_ = data;
    setName("top_" + data.network_id);
    setTextOf("txt_name", data.firstName);
    setTextOf("txt_score", data.currentLevelScore > 0 ? std::to_string(data.currentLevelScore * scoreMultiplier) : "");
    showVipSticker();
    ImageLoaderA::loadAva(data.photoUrl, getChild<rt::Sprite>("image_holder"));

    // A friend's card has a heart. The player taps it to send the friend a life.
    heart_ = &getChild<Container>("heart");
    heart_->setVisible(!data.isPlayer);
    heart_->on(TOUCH, this, &TopListItem::onHeartTouch);

    // The heart gets smaller while the player presses it. Move its pivot to its centre, so that the centre stays in place.
    const rt::Point middle = heart_->bg->localBounds().centre();
    heart_->bg->setPivot(middle.x, middle.y);
    heart_->bg->setPosition(heart_->bg->x() + middle.x, heart_->bg->y() + middle.y);

    // Disable the heart if the player has already sent this friend a life. Check this again whenever the player sends something.
    Display::GLOBAL_DISPATCHER().on(GuiEvent::UI_UPDATE_FRIENDS, this, &TopListItem::checkSentAndUpdate);
    checkSentAndUpdate();

    // A spider's web covers the photo of a friend who is stuck on a level. The player taps it to help the friend.
    rt::DisplayObject& web = getChild("web");
    web.setVisible(PellSocApi::isFb() && data.isStuckOnLevel);
    web.on(TOUCH, this, &TopListItem::onSpiderWebTouch);
}

// If this person has a VIP subscription, adds a badge to their photo.
void TopListItem::showVipSticker() {
    // For the player, look into the list of their own items. For a friend, the game server has sent this information.
    const bool isVip =
        friendData_.isPlayer ? UserBoosters::hasAmulet(std::to_string(ShopListItems::VIP_SUBSCRIPTION_NEW)) : friendData_.vip;
    if (!isVip) return;

    // Put the badge over the top right corner of the photo's border.
    auto& frame = getChild<rt::Sprite>("frame");
    const rt::Rect bounds = frame.localBounds();
    const auto sticker = frame.add(rt::make<VipSticker>());
    sticker->fitWidth(stickerSide);
    sticker->setPosition(bounds.right() - 0.75 * stickerSide, bounds.top() - 0.25 * stickerSide);
}

// Enables the heart if the player can send a life to this friend.
void TopListItem::checkSentAndUpdate() {
    const bool wasLifeSent = FriendsLock::instance().isLocked(friendData_.network_id, Connection::FRIEND_REQUEST_SEND_LIFE);
    setEnabled(!friendData_.isPlayer && !wasLifeSent);
}

void TopListItem::setEnabled(bool on) {
    enabled_ = on;
    UserIdSelector::instance().unSelectOnly(friendData_.network_id);
    heart_->setAlpha(on ? 1 : 0.6);
    heart_->setFrame(UNSELECTED);
}

// Must be called for each event of a touch: when the finger touches the screen, moves, and leaves the screen. Returns true if the
// touch has just ended as a tap. In a tap, the finger hardly moves.
bool TopListItem::completesTap(const rt::TouchEvent& event) {
    if (event.touch.phase == rt::TouchPhase::Hover) return false; // a mouse moves over the card, without a pressed button

    // Remember where the touch has begun. Use the position on the screen, because the card moves with the finger.
    const rt::Point finger = event.touch.positionIn(*Root3d::instance);
    if (event.began()) pressPoint_ = finger;

    // If the finger has moved too far, this touch is no tap. Forget where it has begun.
    const bool hasMovedTooFar = pressPoint_ && (finger - *pressPoint_).length() > PagedList::MAX_TAP_MOVEMENT;
    if (event.touch.cancelled || hasMovedTooFar) pressPoint_.reset();

    // At the end of the touch, it is a tap if `pressPoint_` still has a value.
    if (!event.ended()) return false;
    const bool isTap = pressPoint_.has_value();
    pressPoint_.reset();
    return isTap;
}

// The list of friends shows a heart beside each friend. The player taps it to send the friend a life. Called for each event of a
// touch on the heart.
void TopListItem::onHeartTouch(rt::TouchEvent& event) {
    // The heart is smaller while the player presses it.
    if (event.began() && enabled_) rt::clock().tween(heart_->bg.get(), pressSeconds).scaleTo(pressedHeartScale);
    if (event.ended()) rt::clock().tween(heart_->bg.get(), pressSeconds).scaleTo(1);

    // Continue only after a tap: the player has lifted the finger, and has hardly moved it.
    if (!completesTap(event)) return;

    // The heart is disabled if the player has already sent this friend a life.
    if (!enabled_)
        return NotificationToaster::getInstance().show(LangManager::get("life_already_sent"), NotificationToaster::CROSS_MARK);

    SoundManager::playSound(MSound::CLICK);
    dispatch(TRIGGERED); // tells the list of friends to send the life
}

void TopListItem::onSpiderWebTouch(rt::TouchEvent& event) {
    if (!completesTap(event)) return;
    StuckManager& stuck = StuckManager::instance();
    const rt::DisplayObjectPtr web = getChild("web").sharedPointer();
    stuck.helpFriend(friendData_.network_id, stuck.getLevelType(friendData_.network_id), {web},
                     {this, [this] { getChild("web").setVisible(false); }});
}

} // namespace hollyfen
