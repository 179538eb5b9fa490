/*
 * Hands out one shared instance, built at first use, and answers from BubbleMain's state whether
 * the harvest is allowed or active.
 */
#include "games/bubble/mechanics/megaHarvest/MegaHarvest.h"

#include "games/bubble/BubbleMain.h"

// Not built yet.
namespace hollyfen {

MegaHarvest& MegaHarvest::getInstance() {
    static MegaHarvest harvest;
    return harvest;
}
bool MegaHarvest::isAllowed() const { return BubbleMain::getInstance()->gdata->level > 1; }
bool MegaHarvest::isActive() { return BubbleMain::megaHarvester; }
void MegaHarvest::act() {}

} // namespace hollyfen
