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

void TopListItem::setData(const FriendData& data) {
    friendData_ = data;
    setName("top_" + data.network_id);
    setTextOf("txt_name", data.firstName);
    setTextOf("txt_score", data.currentLevelScore > 0 ? std::to_string(data.currentLevelScore * scoreMultiplier) : "");
    showVipSticker();
    ImageLoaderA::loadAva(data.photoUrl, getChild<rt::Sprite>("image_holder"));

    heart_ = &getChild<Container>("heart");
    heart_->setVisible(!data.isPlayer);
    heart_->on(TOUCH, this, &TopListItem::onHeartTouch);
    // Move the pivot of the heart's picture to its centre, because onHeartTouch() scales the picture.
    const rt::Point middle = heart_->bg->localBounds().centre();
    heart_->bg->setPivot(middle.x, middle.y);
    heart_->bg->setPosition(heart_->bg->x() + middle.x, heart_->bg->y() + middle.y);
    Display::GLOBAL_DISPATCHER().on(GuiEvent::UI_UPDATE_FRIENDS, this, &TopListItem::checkSentAndUpdate);
    checkSentAndUpdate();

    rt::DisplayObject& web = getChild("web"); // a spider's web over the picture of a friend who is stuck on a level
    web.setVisible(PellSocApi::isFb() && data.isStuck);
    web.on(TOUCH, this, &TopListItem::onSpiderWebTouch);
}

void TopListItem::showVipSticker() {
    const bool isVip =
        friendData_.isPlayer ? UserBoosters::hasAmulet(std::to_string(ShopListItems::VIP_SUBSCRIPTION_NEW)) : friendData_.vip;
    if (!isVip) return;
    auto& frame = getChild<rt::Sprite>("frame");
    const rt::Rect bounds = frame.localBounds();
    const auto sticker = frame.add(rt::make<VipSticker>());
    sticker->fitWidth(stickerSide);
    // Place the VIP sticker over the top right corner of the photo's border.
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

// Must be called for each event of a touch. Returns true if the touch has just ended and the finger has hardly moved. Compares
// positions on the screen, because the card moves with the finger.
bool TopListItem::completesTap(const rt::TouchEvent& event) {
    if (event.touch.phase == rt::TouchPhase::Hover) return false;
    const rt::Point finger = event.touch.positionIn(*Root3d::instance);
    if (event.began()) pressPoint_ = finger;
    const bool hasMovedTooFar = pressPoint_ && (finger - *pressPoint_).length() > PagedList::MAX_TAP_MOVEMENT;
    if (event.touch.cancelled || hasMovedTooFar) pressPoint_.reset();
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
    const rt::DisplayPtr web = getChild("web").sharedPointer();
    stuck.helpFriend(friendData_.network_id, stuck.getLevelType(friendData_.network_id), {web},
                     {this, [this] { getChild("web").setVisible(false); }});
}

} // namespace hollyfen
