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
constexpr rt::Point turnedBubblePosition{22, 102};

} // namespace

void FriendMapIcon::onCreated() {
    Container::onCreated();
    setName("friend_" + uid());
    web_ = &getChild("web");
    bubble_ = &getChild("bubble");
    bubblePosition_ = bubble_->position();
    bubbleLeft_ = bubble_->bounds().left();
    call_ = helpCallLayer_.add(rt::make<rt::Sprite>());
    call_->setName("call_" + uid());
    call_->add(bubble_->sharedPointer());
    call_->on(TOUCH, this, &FriendMapIcon::onTouch);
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
    if (call_) call_->dispose();
    Container::dispose();
}

void FriendMapIcon::setState(State state) {
    if (std::exchange(state_, state) == state) return;
    const bool jammed = state == JAMMED;
    setTouchable(jammed); // the picture of a friend who is not stuck must not block taps on the level's button behind it
    web_->setVisible(jammed);
    rt::timers().cancel(blinkTimer_);
    off(FRAME, this, &FriendMapIcon::placeHelpCall);
    if (jammed) {
        if (helpTxt_) helpTxt_->dispose();
        helpTxt_ = call_->add(rt::make<TextFieldUni>(100, 24));
        helpTxt_->setPivot(50, 12); // centre of the text, so that the text grows in all directions when it fades out
        helpTxt_->setFormat({.font = TextFieldUni::fontForCurrentLanguage(),
                             .size = 18,
                             .align = rt::Align::Center,
                             .verticalAlign = rt::Align::Center,
                             .wrap = false});
        helpTxt_->setFit(rt::TextFit::Shrink);
        placeHelpCall();
        on(FRAME, this, &FriendMapIcon::placeHelpCall);
        blinkTimer_ = rt::timers().every(blinkPeriod, this, [this] { showHelpCall(!bubble_->visible()); });
    }
    showHelpCall(jammed);
}

// Places the speech bubble to the left of the friend's picture, or below the picture if the screen is too narrow.
void FriendMapIcon::placeHelpCall() {
    call_->setMatrix(matrixTo(helpCallLayer_));
    const double middle = toGlobal(web_->position()).x;
    call_->setVisible(middle > 0 && middle < Dim::W);
    const bool turned = isOnStage() && toGlobal({bubbleLeft_, 0}).x < 0;
    const rt::Point place = turned ? turnedBubblePosition : bubblePosition_;
    bubble_->setPosition(place.x, place.y);
    bubble_->setRotation(turned ? std::numbers::pi : 0);
    helpTxt_->setPosition(place.x, place.y);
}

void FriendMapIcon::showHelpCall(bool on) {
    bubble_->setVisible(on);
    if (!helpTxt_) return;
    helpTxt_->setVisible(on);
    helpTxt_->setText(LangManager::get("jammed_help_me"));
}

std::vector<rt::DisplayPtr> FriendMapIcon::helpCallParts() const {
    return {web_->sharedPointer(), bubble_->sharedPointer(), helpTxt_};
}

void FriendMapIcon::onTouch(rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;
    if (event.began()) pressedAt_ = touch.globalPosition;
    if (event.ended() && !touch.cancelled && (touch.globalPosition - pressedAt_).length() <= SCROLL_THRESHOLD)
        dispatch(TRIGGERED);
}

} // namespace hollyfen
