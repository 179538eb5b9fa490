#include "level/cells/SwampCell.h"

#include "level/LevelTargets.h"

// Not built yet.
namespace hollyfen {

void SwampCell::collect() {
    levelTargets().addCollectedSwamp(*this);
    dispose();
}

} // namespace hollyfen
