/*
 * Picks the affected items just as the base class does, and gives the neighbours no push.
 */
#include "games/bubble/animations/ExplodeAnimation.h"

#include "games/bubble/balls/BaseBall.h"

// Not built yet.
namespace hollyfen {

void ExplodeAnimation::defineVulnerableItems() { SuperPowerAnimation::defineVulnerableItems(); }
void ExplodeAnimation::blastNeighboursFromEpicentre(rt::Point, double, std::string_view) {}

} // namespace hollyfen
