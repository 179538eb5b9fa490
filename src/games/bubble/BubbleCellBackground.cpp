/*
 * Both closing animations dispose of the background at once, so nothing is played first.
 */
#include "games/bubble/BubbleCellBackground.h"

// Not built yet.
namespace hollyfen {

void BubbleCellBackground::destructor() {}
void BubbleCellBackground::created() {}
void BubbleCellBackground::animateDestroy() { dispose(); }
void BubbleCellBackground::animateUpgradeLeaves() { dispose(); }

} // namespace hollyfen
