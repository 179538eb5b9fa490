#include "games/bubble/balls/BaseBall.h"

// What a piece draws around its picture. Not built yet.
namespace hollyfen {

void BaseBall::destructor() {}
void BaseBall::addContusion() {}
void BaseBall::showHint() { hintOn_ = true; }
void BaseBall::hideHint() { hintOn_ = false; }
void BaseBall::addEffectPreciousCollect() {}
void BaseBall::cleanEffect() {}
void BaseBall::setExtraValue(int value) { extraValue_ = std::max(0, value); }
void BaseBall::setExtraValuePermanent(int value) { extraValuePermanent_ = std::max(0, value); }

} // namespace hollyfen
