#include "level/boosters/BoosterPlusOne.h"

#include "base/TimeoutUtil.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/balls/BaseBall.h"
#include "level/boosters/SkelBuben.h"
#include "level/boosters/SkelBubenItem.h"
#include "level/field/BubbleField.h"
#include "level/field/BubbleFieldMask.h"
#include "runtime/gpu/Bitmap.h"

namespace hollyfen {

namespace {

constexpr int rainDelayMilliseconds = 450; // from the moment when the tambourine appears
constexpr int millisecondsWithoutRain = 500;
constexpr double rainSeconds = (BoosterPlusOne::TIME_SHOW - millisecondsWithoutRain) / 1000.0;
constexpr int framesUntilLanding = 18;
constexpr int beatsAtATime = 2; // the tambourine animation is played this many times before the next check for waiting pieces
constexpr double dropScale = 0.5;

// The dark overlay is a half-transparent picture that covers the field. It is drawn small and then enlarged, which makes its
// blurred edge wide and soft.
constexpr double darkOverlayScale = 10, darkOverlayBlur = 10, darkOverlayAlpha = 0.5, darkOverlayFadeSeconds = 1;
constexpr double darkOverlaySize = BubbleField::FIELD_SIZE * BubbleCell::CELL_SIZE / darkOverlayScale;

rt::Bitmap drawDarkOverlay() {
    constexpr int side = int(darkOverlaySize + 2 * darkOverlayBlur);
    rt::Bitmap bitmap(side, side);
    bitmap.fillRect({darkOverlayBlur, darkOverlayBlur, darkOverlaySize, darkOverlaySize}, 0x000000);
    bitmap.blur(darkOverlayBlur, darkOverlayBlur);
    return bitmap;
}

} // namespace

// A tambourine appears and beats until it has rained on all pieces. Each raindrop raises the value of one piece.
void BoosterPlusOne::applyBooster(const std::vector<BallPtr>& pieces) {
    if (pieces.empty()) return stopAndRelease();
    Log::add("BoosterPlusOne.applyBooster");
    BubbleLog::write("event booster {} on {} pieces", ShopListItems::BOOST_PLUS_1, pieces.size());
    BubbleField& field = *BubbleField::getInstance();
    waitingPieces_.assign(pieces.begin(), pieces.end()); // each of them waits for its raindrop
    // Until the tambourine has disappeared, the player cannot leave the level, touch the field or rotate the screen.
    beginPlay();
    field.lockField();
    keepScreenFromRotating();

    darkenField();
    raindrops_ = field.layerTop().add(rt::make<rt::Sprite>());
    raindrops_->setTouchable(false);

    tambourine_ = field.layerTop().add(rt::make<SkelBuben>());
    tambourine_->setX(BubbleFieldMask::returnFieldImage()->width() / 2);
    tambourine_->playState(SkelObject::SHOW, callUnlessEnded([this] { beatTambourine(); }));
    rt::timers().afterMilliseconds(rainDelayMilliseconds, this, [this] { startRain(); });
}

// Lets one raindrop after another fall.
void BoosterPlusOne::startRain() {
    const int dropCount = int(waitingPieces_.size());
    rt::clock().everySeconds(
        rainSeconds / dropCount, this, [this] { raiseValueOfNextPiece(); }, dropCount);
}

// Darkens the field, except for the pieces whose value the booster will raise.
void BoosterPlusOne::darkenField() {
    BubbleField& field = *BubbleField::getInstance();
    const rt::TexturePtr texture = rt::Texture::fromBitmap(drawDarkOverlay());
    texture->onRestore([](const rt::Texture& lost) { lost.upload(drawDarkOverlay()); });
    darkOverlay_ = field.add(rt::make<rt::Picture>(texture));
    darkOverlay_->setTouchable(false);
    darkOverlay_->setPivot(darkOverlayBlur, darkOverlayBlur); // the blurred edge lies outside the field
    darkOverlay_->setScale(darkOverlayScale);                 // enlarges the picture to the size of the field
    darkOverlay_->setAlpha(0);
    rt::clock().tween(darkOverlay_.get(), darkOverlayFadeSeconds).alphaTo(darkOverlayAlpha);
    for (const BallPtr& piece : waitingPieces_) {
        field.add(piece);                                    // moves the piece in front of the dark overlay
        field.getCellByPosition(*piece->pos()).updateView(); // moves leaves and webs in front of the pieces again
    }
}

void BoosterPlusOne::beatTambourine() {
    if (waitingPieces_.empty())
        tambourine_->playState(SkelObject::HIDE, callUnlessEnded([this] { finish(); }), 1);
    else
        tambourine_->playState(SkelObject::ACTION, callUnlessEnded([this] { beatTambourine(); }), beatsAtATime);
}

void BoosterPlusOne::raiseValueOfNextPiece() {
    const BallPtr piece = std::move(waitingPieces_.front());
    waitingPieces_.pop_front();
    const auto drop = raindrops_->add(rt::make<SkelBubenItem>());
    const rt::Point place = BubbleField::getInstance()->getCellByPosition(*piece->pos()).getCenterPoint();
    drop->setPosition(place.x, place.y);
    drop->setScale(dropScale);
    playOnce(*drop, SkelObject::ACTION);
    const auto raiseValue = [piece = piece.get()] { piece->setExtraValuePermanent(piece->extraValuePermanent() + 1); };
    TimeoutUtil::callAfterFrames(piece.get(), framesUntilLanding, raiseValue, TimeoutUtil::OnClear::Keep);
    SoundManager::playSound(MSound::RAIN_DROP);
    if (!waitingPieces_.empty()) return;
    // This was the last piece. Let the dark overlay fade.
    rt::clock().removeTweens(darkOverlay_.get());
    rt::clock().tween(darkOverlay_.get(), darkOverlayFadeSeconds).alphaTo(0);
}

void BoosterPlusOne::finish() {
    Log::add("BoosterPlusOne.destroy");
    tambourine_->dispose();
    raindrops_->dispose();
    darkOverlay_->dispose();
    endPlay(); // from now on, the player can leave the level again
    BubbleMain::getInstance()->startCountdown();
    stopAndRelease(); // ends this object's timers; the object itself exists until the end of the game step
    BubbleField::getInstance()->unlockField();
}

} // namespace hollyfen
