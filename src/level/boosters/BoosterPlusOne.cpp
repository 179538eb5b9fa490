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
constexpr double darkOverlayScale = 10, darkOverlayBlurRadius = 10, darkOverlayAlpha = 0.5, darkOverlayFadeSeconds = 1;
constexpr double darkOverlaySize = BubbleField::FIELD_SIZE * BubbleCell::CELL_SIZE / darkOverlayScale;

rt::Bitmap drawDarkOverlay() {
    constexpr int side = int(darkOverlaySize + 2 * darkOverlayBlurRadius);
    rt::Bitmap bitmap(side, side);
    bitmap.fillRect({darkOverlayBlurRadius, darkOverlayBlurRadius, darkOverlaySize, darkOverlaySize}, 0x000000);
    bitmap.blur(darkOverlayBlurRadius, darkOverlayBlurRadius);
    return bitmap;
}

} // namespace

// Called when the player has used the booster "plus one". It raises the value of these pieces, so that each of them counts as one
// piece more. This happens in four steps:
// - The field becomes dark, except for these pieces. A tambourine appears and begins to beat.
// - About half a second later, it begins to rain.
// - One raindrop after another falls on a piece, and raises the value of this piece.
// - After the last raindrop, the tambourine disappears. Then finish() ends the booster, and the player can continue.
void BoosterPlusOne::applyBooster(const std::vector<BallPtr>& pieces) {
    if (pieces.empty()) return shutDown(); // ends this booster
    Log::add("BoosterPlusOne.applyBooster");
    BubbleLog::write("event booster {} on {} pieces", ShopListItems::BOOST_PLUS_1, pieces.size());
    BubbleField& field = *BubbleField::getInstance();
    waitingPieces_.assign(pieces.begin(), pieces.end()); // each of them waits for its raindrop

    // Until finish() is called, the player cannot leave the level, touch the field or rotate the screen.
    markAnimationAsStarted();
    field.lockField();
    keepScreenFromRotating();

    // Darken the field, and create a layer for the raindrops.
    darkenField();
    raindrops_ = field.layerTop().add(rt::make<rt::Sprite>());
    raindrops_->setTouchable(false);

    // Show the tambourine above the middle of the field. When it has appeared, beatTambourine() lets it beat until the last
    // raindrop has fallen. This function also calls finish() at the end.
    tambourine_ = field.layerTop().add(rt::make<SkelBuben>());
    tambourine_->setX(BubbleFieldMask::returnFieldImage()->width() / 2);
    tambourine_->playState(SkelObject::SHOW, callbackWhileAlive([this] { beatTambourine(); }));

    // In about half a second, let the rain begin.
    rt::timers().afterMilliseconds(rainDelayMilliseconds, this, [this] { letRaindropsFall(); });
}

// Lets one raindrop after another fall.
void BoosterPlusOne::letRaindropsFall() {
    const int dropCount = int(waitingPieces_.size());
    rt::clock().everySeconds(
        rainSeconds / dropCount, this, [this] { raiseValueOfNextPiece(); }, dropCount);
}

// The booster "plus one" raises the value of some pieces (`waitingPieces_`). Called at its start. Darkens the field, except for
// these pieces.
void BoosterPlusOne::darkenField() {
    BubbleField& field = *BubbleField::getInstance();

    // Create a dark picture. The graphics card can lose it, for example when the computer sleeps. Then draw it again.
    const rt::TexturePtr texture = rt::Texture::fromBitmap(drawDarkOverlay());
    texture->onRestore([](const rt::Texture& lost) { lost.upload(drawDarkOverlay()); });

    // Put the picture in front of the field, and enlarge it to the size of the field. Its blurred edge lies outside the field.
    darkOverlay_ = field.add(rt::make<rt::Picture>(texture));
    darkOverlay_->setTouchable(false);
    darkOverlay_->setPivot(darkOverlayBlurRadius, darkOverlayBlurRadius);
    darkOverlay_->setScale(darkOverlayScale);

    // Let the picture appear slowly. It stays half transparent.
    darkOverlay_->setAlpha(0);
    rt::clock().tween(darkOverlay_.get(), darkOverlayFadeSeconds).alphaTo(darkOverlayAlpha);

    // Move the pieces in front of the dark picture.
    for (const BallPtr& piece : waitingPieces_) {
        field.add(piece);                                    // add() moves an object that is already in the field to the front
        field.getCellByPosition(*piece->pos()).updateView(); // moves leaves and webs in front of the pieces again
    }
}

void BoosterPlusOne::beatTambourine() {
    if (waitingPieces_.empty())
        tambourine_->playState(SkelObject::HIDE, callbackWhileAlive([this] { finish(); }), 1);
    else
        tambourine_->playState(SkelObject::ACTION, callbackWhileAlive([this] { beatTambourine(); }), beatsAtATime);
}

// The booster "plus one" lets rain fall on some pieces (`waitingPieces_`). letRaindropsFall() has started a timer, which calls
// this function once for each of them. A raindrop falls on the next piece. The piece then counts as one piece more when the
// player collects it.
void BoosterPlusOne::raiseValueOfNextPiece() {
    const BallPtr piece = std::move(waitingPieces_.front());
    waitingPieces_.pop_front();

    // Show the raindrop over the piece's cell.
    const auto drop = raindrops_->add(rt::make<SkelBubenItem>());
    const rt::Point place = BubbleField::getInstance()->getCellByPosition(*piece->pos()).getCenterPoint();
    drop->setPosition(place.x, place.y);
    drop->setScale(dropScale);
    playOnce(*drop, SkelObject::ACTION); // also removes the drop at the end

    // When the drop has landed, raise the piece's value.
    const auto raiseValue = [piece = piece.get()] { piece->setExtraValuePermanent(piece->extraValuePermanent() + 1); };
    TimeoutUtil::callAfterFrames(piece.get(), framesUntilLanding, raiseValue, TimeoutUtil::Cancellable::No);
    SoundManager::playSound(MSound::RAIN_DROP);

    // After the last piece, let the darkness over the field fade.
    if (!waitingPieces_.empty()) return;
    rt::clock().removeTweens(darkOverlay_.get());
    rt::clock().tween(darkOverlay_.get(), darkOverlayFadeSeconds).alphaTo(0);
}

// Called when the booster "plus one" has raised the value of all its pieces, and its tambourine has disappeared. Ends the
// booster, so that the player can continue.
void BoosterPlusOne::finish() {
    Log::add("BoosterPlusOne.destroy");

    // Remove everything that the booster has added to the field.
    tambourine_->dispose();
    raindrops_->dispose();
    darkOverlay_->dispose();

    // Let the player leave the level again, and continue the countdown of a timed level.
    markAnimationAsEnded();
    BubbleMain::getInstance()->startCountdown();

    shutDown(); // ends this object's timers; the object itself exists until the end of the game step
    BubbleField::getInstance()->unlockField(); // the player can make the next move
}

} // namespace hollyfen
