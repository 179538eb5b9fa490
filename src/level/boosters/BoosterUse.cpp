#include "level/boosters/BoosterUse.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "base/sound/SoundManager.h"
#include "data/Booster.h"
#include "level/BubbleMain.h"
#include "level/boosters/BoosterPlusOne.h"
#include "level/field/BubbleField.h"
#include "toolkit/windows/CustomPopup.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {

namespace {
constexpr int extraMoveCount = 5;
}

bool BoosterUse::isFieldReady() {
    const BubbleField* const field = BubbleField::getInstance();
    return field && field->isEnableMove() && !BubbleMain::getInstance()->isPaused();
}

bool BoosterUse::canUse(const Booster& item) { return isFieldReady() && Main::player.level() >= item.requiredLevel(); }

bool BoosterUse::canUsePieceValueBooster() {
    if (!BubbleField::getInstance()->getBallsThoseWhoNeedExtraValue().empty()) return true;
    CustomPopup::getInstance().showMessage(LangManager::get("hint_no_use_boost"));
    return false;
}

void BoosterUse::raisePieceValues() {
    SoundManager::playSound(MSound::BOOSTER_EXTRA);
    makeLevelPart<BoosterPlusOne>()->applyBooster(BubbleField::getInstance()->getBallsThoseWhoNeedExtraValue());
    if (HelperHF::onScreen) HelperHF::animateHide();
}

void BoosterUse::giveFiveMoves() {
    SoundManager::playSound(MSound::BOOSTER_MOVES);
    BubbleMain::getInstance()->dispatcher.dispatch(BubbleEvent(BubbleEvent::ADD_MOVES, rt::Value(extraMoveCount)));
}

void BoosterUse::hideTutorialGuide() {
    if (!HelperHF::onScreen) return;
    HelperHF::hideBigArrow();
    HelperHF::hideCat();
}

} // namespace hollyfen
