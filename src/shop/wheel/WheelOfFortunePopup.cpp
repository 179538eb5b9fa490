#include "shop/wheel/WheelOfFortunePopup.h"

#include "base/lang/LangManager.h"
#include "base/sound/SoundManager.h"
#include "data/Booster.h"
#include "notices/RateDialogManager.h"
#include "runtime/data/Utf8.h"
#include "server/Connection.h"
#include "shop/ShopParts.h"
#include "shop/wheel/FortuneWheel.h"
#include "social/mail/GiftContentItemView.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <numbers>

namespace hollyfen {
namespace {

constexpr double raysTurnSeconds = 16; // duration of one turn of the light rays behind the prize

} // namespace

void WheelOfFortunePopup::showPrize(const WheelOfFortuneManager::Prize& prize) {
    prize_ = prize;
    show();
}

// Fills this pop-up, which shows the prize that the player has won at the wheel of fortune.
void WheelOfFortunePopup::fillLayout() {
    // Show the name, the amount and the picture of the prize. A prize is a booster, gold ("seeds") or lives.
    const auto item = GiftContentItemView::findBooster(prize_.name); // null: the prize is gold or lives
    setTextOf("header", rt::utf8::upper(LangManager::get("text_prize")));
    setTextOf("title", LangManager::get(item ? "booster_name_" + item->id : prize_.isGold() ? "seeds" : "wheel_prize_lives"));
    setTextOf("amount", FortuneWheel::amountText(prize_));
    showPictureIn(*this, "picture", FortuneWheel::prizeTexture(prize_));

    // The button closes the pop-up.
    onPress("btnOk", LangManager::get("button_ok"), [this] { hide(); });

    // Let the light behind the prize turn. Also add the light rays that other windows have behind their content.
    rt::clock().tween(&getChild("glow"), raysTurnSeconds).rotateTo(2 * std::numbers::pi).repeatForever();
    if (!magicRays_) addMagicRays();
}

void WheelOfFortunePopup::onShow() {
    SingletonDialog::onShow();
    SoundManager::playSound(MSound::WHEEL_PRIZE);
}

void WheelOfFortunePopup::onShowCompleteHandler() {
    SingletonDialog::onShowCompleteHandler();
    const rt::Point middle = getChild("picture").bounds().centre();
    ParticleManager::createParticles(*this, ParticlesPreset::PRAISE_WORD_STARS, middle.x, middle.y);
}

void WheelOfFortunePopup::onHideCompleteHandler() {
    Connection::syncPlayerData();
    RateDialogManager::onWheelWin();
    SingletonDialog::onHideCompleteHandler();
}

} // namespace hollyfen
