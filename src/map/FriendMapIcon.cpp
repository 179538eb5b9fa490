#include "map/FriendMapIcon.h"

#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "toolkit/ImageLoaderA.h"
#include "toolkit/TextFieldUni.h"
#include "toolkit/containers/VipSticker.h"

#include <numbers>

namespace hollyfen {
namespace {

constexpr double blinkPeriod = 5000; // the speech bubble appears or disappears every 5000 ms
constexpr double stickerSide = 27;
// Position of the speech bubble when it hangs upside down below the friend's picture and the level's button.
constexpr rt::Point bubblePositionBelowFriend{22, 102};

} // namespace

void FriendMapIcon::onCreated() {
    Container::onCreated();
    setName("friend_" + uid());
    spiderWeb_ = &getChild("web");
    speechBubble_ = &getChild("bubble");
    speechBubblePosition_ = speechBubble_->position();
    speechBubbleLeft_ = speechBubble_->bounds().left();
    helpCall_ = helpCallLayer_.add(rt::make<rt::Sprite>());
    helpCall_->setName("call_" + uid());
    helpCall_->add(speechBubble_->sharedPointer());
    helpCall_->on(TOUCH, this, &FriendMapIcon::onTouch);
    on(TOUCH, this, &FriendMapIcon::onTouch);
    getChild("map_avatar_border").setTouchable(false);
    ImageLoaderA::loadAva(friend_->photo, getChild<rt::Sprite>("image_holder"));
    if (friend_->vip) {
        const auto sticker = add(rt::make<VipSticker>());
        sticker->setName(uid());
        sticker->fitWidth(stickerSide);
        sticker->setPosition(-27, 2);
    }
    setState(NOT_JAMMED);
}

void FriendMapIcon::dispose() {
    if (helpCall_) helpCall_->dispose();
    Container::dispose();
}

void FriendMapIcon::setState(State state) {
    if (std::exchange(state_, state) == state) return;
    const bool jammed = state == JAMMED;
    setTouchable(jammed); // the picture of a friend who is not stuck must not block taps on the level's button behind it
    spiderWeb_->setVisible(jammed);
    rt::timers().cancel(blinkTimer_);
    off(FRAME, this, &FriendMapIcon::placeHelpCall);
    if (jammed) {
        if (helpTxt_) helpTxt_->dispose();
        helpTxt_ = helpCall_->add(rt::make<TextFieldUni>(100, 24));
        helpTxt_->setPivot(50, 12); // centre of the text, so that the text grows in all directions when it fades out
        helpTxt_->setFormat({.font = TextFieldUni::fontForCurrentLanguage(),
                             .size = 18,
                             .align = rt::Align::Center,
                             .verticalAlign = rt::Align::Center,
                             .wrap = false});
        helpTxt_->setFit(rt::TextFit::Shrink);
        placeHelpCall();
        on(FRAME, this, &FriendMapIcon::placeHelpCall);
        blinkTimer_ = rt::timers().everyMilliseconds(blinkPeriod, this, [this] { showHelpCall(!speechBubble_->isVisible()); });
    }
    showHelpCall(jammed);
}

// Places the speech bubble to the left of the friend's picture, or below the picture if the screen is too narrow.
void FriendMapIcon::placeHelpCall() {
    helpCall_->setMatrix(matrixTo(helpCallLayer_));
    const double middle = toGlobal(spiderWeb_->position()).x;
    helpCall_->setVisible(middle > 0 && middle < Dim::pixelWidth);
    const bool turned = isOnStage() && toGlobal({speechBubbleLeft_, 0}).x < 0;
    const rt::Point place = turned ? bubblePositionBelowFriend : speechBubblePosition_;
    speechBubble_->setPosition(place.x, place.y);
    speechBubble_->setRotation(turned ? std::numbers::pi : 0);
    helpTxt_->setPosition(place.x, place.y);
}

void FriendMapIcon::showHelpCall(bool on) {
    speechBubble_->setVisible(on);
    if (!helpTxt_) return;
    helpTxt_->setVisible(on);
    helpTxt_->setText(LangManager::get("jammed_help_me"));
}

std::vector<rt::DisplayPtr> FriendMapIcon::helpCallParts() const {
    return {spiderWeb_->sharedPointer(), speechBubble_->sharedPointer(), helpTxt_};
}

void FriendMapIcon::onTouch(rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;
    if (event.began()) pressPoint_ = touch.globalPosition;
    if (event.ended() && !touch.cancelled && (touch.globalPosition - pressPoint_).length() <= SCROLL_THRESHOLD)
        dispatch(TRIGGERED);
}

} // namespace hollyfen
