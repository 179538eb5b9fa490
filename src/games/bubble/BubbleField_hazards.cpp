#include "games/bubble/BubbleField.h"

// Swamp, cherry bombs and bugs. Not built yet.
namespace hollyfen {

void BubbleField::startSwampExpansion() {}
void BubbleField::addTimeToCherryBombs(int) {}
void BubbleField::explodeExpiredCherryBombs() {}
void BubbleField::initCherryBombsOnField() {}

} // namespace hollyfen
