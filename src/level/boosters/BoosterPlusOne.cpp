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

constexpr int startDelay = 450, timeWithoutRain = 500; // milliseconds
constexpr int framesUntilLanding = 18;
constexpr int beatsAtATime = 2;
constexpr double dropScale = 0.5;

// The veil is a dark, half-transparent picture that covers the field. It is drawn small and then enlarged, which makes its
// blurred edge wide and soft.
constexpr double veilScale = 10, veilBlur = 10, veilAlpha = 0.5, veilSeconds = 1;
constexpr double veilSide = BubbleField::FIELD_SIZE * BubbleCell::CELL_SIZE / veilScale;

rt::Bitmap drawVeil() {
    constexpr int side = int(veilSide + 2 * veilBlur);
    rt::Bitmap bitmap(side, side);
    bitmap.fillRect({veilBlur, veilBlur, veilSide, veilSide}, 0x000000);
    bitmap.blur(veilBlur, veilBlur);
    return bitmap;
}

} // namespace

void BoosterPlusOne::applyBooster(const std::vector<BallPtr>& pieces) {
    if (pieces.empty()) return endPart();
    Log::add("BoosterPlusOne.applyBooster");
    BubbleLog::write("event booster {} on {} pieces", ShopListItems::BOOST_PLUS_1, pieces.size());
    BubbleField& field = *BubbleField::getInstance();
    waitingPieces_.assign(pieces.begin(), pieces.end());
    beginPlay();
    field.lockField();
    lockOrientation();
    showVeil();
    drops_ = field.layerTop().add(rt::make<rt::Sprite>());
    drops_->setTouchable(false);

    tambourine_ = field.layerTop().add(rt::make<SkelBuben>());
    tambourine_->setX(BubbleFieldMask::returnFieldImage()->width() / 2);
    tambourine_->playState(SkelObject::SHOW, unlessEnded([this] { beatTambourine(); }));
    rt::timers().after(startDelay, this, [this] {
        const int count = int(waitingPieces_.size());
        rt::clock().every((TIME_SHOW - timeWithoutRain) / 1000.0 / count, this, [this] { raiseValueOfNextPiece(); }, count);
    });
}

// Darkens the field, except for the pieces whose value the booster will raise.
void BoosterPlusOne::showVeil() {
    BubbleField& field = *BubbleField::getInstance();
    const rt::TexturePtr texture = rt::Texture::fromBitmap(drawVeil());
    texture->onRestore([](const rt::Texture& lost) { lost.upload(drawVeil()); });
    veil_ = field.add(rt::make<rt::Picture>(texture));
    veil_->setTouchable(false);
    veil_->setPivot(veilBlur, veilBlur);
    veil_->setScale(veilScale);
    veil_->setAlpha(0);
    rt::clock().tween(veil_.get(), veilSeconds).alphaTo(veilAlpha);
    for (const BallPtr& piece : waitingPieces_) {
        field.add(piece);
        field.getCellByPosition(*piece->pos()).updateView();
    }
}

void BoosterPlusOne::beatTambourine() {
    if (waitingPieces_.empty())
        tambourine_->playState(SkelObject::HIDE, unlessEnded([this] { destroy(); }), 1);
    else
        tambourine_->playState(SkelObject::ACTION, unlessEnded([this] { beatTambourine(); }), beatsAtATime);
}

void BoosterPlusOne::raiseValueOfNextPiece() {
    const BallPtr piece = std::move(waitingPieces_.front());
    waitingPieces_.pop_front();
    const auto drop = drops_->add(rt::make<SkelBubenItem>());
    const rt::Point place = BubbleField::getInstance()->getCellByPosition(*piece->pos()).getCenterPoint();
    drop->setPosition(place.x, place.y);
    drop->setScale(dropScale);
    playOnce(*drop, SkelObject::ACTION);
    const auto grow = [piece = piece.get()] { piece->setExtraValuePermanent(piece->extraValuePermanent() + 1); };
    TimeoutUtil::timeout(piece.get(), framesUntilLanding, grow, TimeoutUtil::OnClear::Keep);
    SoundManager::playSound(MSound::RAIN_DROP);
    if (!waitingPieces_.empty()) return;
    rt::clock().removeTweens(veil_.get());
    rt::clock().tween(veil_.get(), veilSeconds).alphaTo(0);
}

void BoosterPlusOne::destroy() {
    Log::add("BoosterPlusOne.destroy");
    tambourine_->dispose();
    drops_->dispose();
    veil_->dispose();
    endPlay();
    BubbleMain::getInstance()->startCountdown();
    endPart();
    BubbleField::getInstance()->unlockField();
}

} // namespace hollyfen
