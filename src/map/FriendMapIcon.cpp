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
constexpr double vipStickerWidth = 27;
constexpr rt::Point vipStickerPosition{-27, 2};
// Position of the speech bubble when it hangs upside down below the friend's picture and the level's button.
constexpr rt::Point bubblePositionBelowFriend{22, 102};

} // namespace

// Called when the picture of a friend is created on the map. A friend who is stuck on a level hangs in a spider's web and asks
// for help in a speech bubble.
void FriendMapIcon::onCreated() {
    Container::onCreated(); // creates all parts that the layout contains
    setName("friend_" + uid());
    spiderWeb_ = &getChild("web");

    // Remember the place of the speech bubble in this picture.
    speechBubble_ = &getChild("bubble");
    speechBubblePosition_ = speechBubble_->position();
    speechBubbleLeft_ = speechBubble_->bounds().left();

    // The speech bubble must lie in front of all friends' pictures. So take it out of this picture, and put it into a holder in
    // the map's layer for speech bubbles.
    speechBubbleHolder_ = speechBubbleLayer_.add(rt::make<rt::Sprite>());
    speechBubbleHolder_->setName("call_" + uid());
    speechBubbleHolder_->add(speechBubble_->sharedPointer());

    // The player can tap the speech bubble or the picture to help the friend.
    speechBubbleHolder_->on(TOUCH, this, &FriendMapIcon::onTouch);
    on(TOUCH, this, &FriendMapIcon::onTouch);
    getChild("map_avatar_border").setTouchable(false);

    // Load the friend's photo. Add a badge if the friend has a VIP subscription.
    ImageLoaderA::loadAva(friend_->photo, getChild<rt::Sprite>("image_holder"));
    if (friend_->vip) {
        const auto sticker = add(rt::make<VipSticker>());
        sticker->setName(uid());
        sticker->fitWidth(vipStickerWidth);
        sticker->setPosition(vipStickerPosition.x, vipStickerPosition.y);
    }

    // At first, show the friend as not stuck ("jammed"). This hides the spider's web and the speech bubble.
    setState(NOT_JAMMED);
}

void FriendMapIcon::dispose() {
    if (speechBubbleHolder_) speechBubbleHolder_->dispose();
    Container::dispose();
}

// Shows whether the friend is stuck on a level ("jammed"). A stuck friend hangs in a spider's web and asks for help in a speech
// bubble.
void FriendMapIcon::setState(State state) {
    if (state == state_) return;
    state_ = state;
    const bool isStuck = state == JAMMED;
    setTouchable(isStuck); // the picture of a friend who is not stuck must not block taps on the level's button behind it
    spiderWeb_->setVisible(isStuck);

    // Stop the speech bubble of the previous state.
    rt::timers().cancel(blinkTimer_);
    off(FRAME, this, &FriendMapIcon::placeSpeechBubble);

    if (isStuck) {
        createHelpText();

        // The speech bubble is not a child of this picture. So place it again in each frame, because the map can move.
        placeSpeechBubble();
        on(FRAME, this, &FriendMapIcon::placeSpeechBubble);

        // Every five seconds, show the speech bubble or hide it again.
        blinkTimer_ =
            rt::timers().everyMilliseconds(blinkPeriod, this, [this] { setSpeechBubbleVisible(!speechBubble_->isVisible()); });
    }
    setSpeechBubbleVisible(isStuck);
}

// A friend who is stuck on a level asks for help in a speech bubble on the map. Creates the text field in this bubble.
// setSpeechBubbleVisible() later writes the text into it.
void FriendMapIcon::createHelpText() {
    if (helpTxt_) helpTxt_->dispose(); // from the friend's previous call for help
    helpTxt_ = speechBubbleHolder_->add(rt::make<TextFieldUni>(100, 24));
    helpTxt_->setPivot(50, 12); // centre of the text, so that the text grows in all directions when it fades out
    helpTxt_->setFormat({.font = TextFieldUni::fontForCurrentLanguage(),
                         .size = 18,
                         .align = rt::Align::Center,
                         .verticalAlign = rt::Align::Center,
                         .wrap = false});
    helpTxt_->setFit(rt::TextFit::Shrink); // a long text gets smaller letters
}

// A friend who is stuck on a level asks for help in a speech bubble. Called in each frame, because the bubble must follow the
// friend's picture when the map moves.
void FriendMapIcon::placeSpeechBubble() {
    alignSpeechBubbleHolder(); // moves the speech bubble and its text together with the friend's picture

    // Hide the speech bubble if the friend's picture is not on the screen.
    const double pictureXOnScreen = toGlobal(spiderWeb_->position()).x; // the spider's web is in the middle of the picture
    speechBubbleHolder_->setVisible(pictureXOnScreen > 0 && pictureXOnScreen < Dim::pixelWidth);

    // Usually, the speech bubble lies to the left of the picture. If there is no room for it on the screen, it hangs upside down
    // below the picture.
    const bool isCutOffByScreen = isOnStage() && toGlobal({speechBubbleLeft_, 0}).x < 0;
    if (isCutOffByScreen)
        moveSpeechBubble(bubblePositionBelowFriend, /*rotation=*/std::numbers::pi);
    else
        moveSpeechBubble(speechBubblePosition_, /*rotation=*/0);
}

// The speech bubble and its text are not in this picture, but in a holder in front of all pictures. Puts the holder exactly over
// this picture. After this, a position in the holder is the same place as this position in the picture.
void FriendMapIcon::alignSpeechBubbleHolder() { speechBubbleHolder_->setMatrix(matrixTo(speechBubbleLayer_)); }

void FriendMapIcon::moveSpeechBubble(rt::Point place, double rotation) {
    speechBubble_->setPosition(place.x, place.y);
    speechBubble_->setRotation(rotation);
    helpTxt_->setPosition(place.x, place.y); // the text is never upside down
}

void FriendMapIcon::setSpeechBubbleVisible(bool isVisible) {
    speechBubble_->setVisible(isVisible);
    if (!helpTxt_) return;
    helpTxt_->setVisible(isVisible);
    helpTxt_->setText(LangManager::get("jammed_help_me"));
}

std::vector<rt::DisplayObjectPtr> FriendMapIcon::spiderWebAndSpeechBubble() const {
    return {spiderWeb_->sharedPointer(), speechBubble_->sharedPointer(), helpTxt_};
}

void FriendMapIcon::onTouch(rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;
    if (event.began()) pressPoint_ = touch.globalPosition;
    const bool hasScrolled = (touch.globalPosition - pressPoint_).length() > SCROLL_THRESHOLD;
    if (event.ended() && !touch.cancelled && !hasScrolled) dispatch(TRIGGERED);
}

} // namespace hollyfen
