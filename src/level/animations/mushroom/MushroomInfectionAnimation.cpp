#include "level/animations/mushroom/MushroomInfectionAnimation.h"

#include "level/animations/mushroom/MushroomBlast.h"
#include "level/animations/mushroom/MushroomSpurtSpores.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <cmath>
#include <numbers>

namespace hollyfen {

namespace {

// `index`: position of the blast in the field's list of display objects.
template <class Blast>
void playBlast(BubbleField& field, const BubbleCell& cell, int index) {
    const auto blast = rt::make<Blast>();
    blast->setPosition(cell.getCenterPoint().x, cell.getCenterPoint().y);
    blast->setRotation(rt::visualRandom().between(0, 2 * std::numbers::pi));
    field.addAt(blast, index);
    blast->start();
}

// Creates a new mushroom in the cell.
void infect(BubbleField& field, BubbleCell& cell) {
    cell.changeCellType(CellType::MUSHROOM_1);
    cell.isReserved = false;
    playBlast<MushroomBlastSpores>(field, cell, field.childCount());
}

} // namespace

// Called when a mushroom is ripe. The mushroom bursts and shoots spores at up to three other cells. A new mushroom grows in each
// of these cells.
void MushroomInfectionAnimation::start() {
    // Show that the mushroom bursts.
    playBlast<MushroomBlastCloud>(fieldContainer_, epicentre_, 0);                             // behind the pieces
    playBlast<MushroomBlastSpores>(fieldContainer_, epicentre_, fieldContainer_.childCount()); // in front of the pieces

    // Shoot a jet of spores at each cell. The jets have different pictures, with the numbers 1 to 3.
    int spurtID = 1;
    for (const BubblePosition& position : *affectedCells_) {
        shootSpores(spurtID, fieldContainer_.getCellByPosition(position));
        ++spurtID;
    }

    // When the spores have arrived, end this animation.
    rt::timers().afterMilliseconds(FLY_TIME * 1000, this, [this] { reportCompletionAndShutDown(); });
}

// Shoots a jet of spores from a ripe mushroom at another cell. When the jet has arrived, a new mushroom grows there. `spurtID`:
// number of the jet's picture.
void MushroomInfectionAnimation::shootSpores(int spurtID, BubbleCell& target) {
    target.isReserved = true; // keeps other effects away until infect() is called

    // Create the jet at the mushroom, and turn it towards the cell.
    const rt::Point from = epicentre_.getCenterPoint(), way = target.getCenterPoint() - from;
    const auto jet = fieldContainer_.add(rt::make<MushroomSpurtSpores>(spurtID, way.length()));
    jet->setPosition(from.x, from.y);
    jet->setRotation(std::atan2(way.y, way.x));

    // When the jet has arrived, create the new mushroom. The level must not end before that.
    jet->on(MushroomSpurtSpores::COMPLETE, &target, [&field = fieldContainer_, &target, &jet = *jet] {
        infect(field, target);
        field.removePendingWork(jet);
    });
    fieldContainer_.addPendingWork(*jet); // the level waits for the jet until removePendingWork() is called

    jet->start();
}

} // namespace hollyfen
