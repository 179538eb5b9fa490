#include "level/cells/SpiderWebCell.h"

#include "level/LevelTargets.h"

// Not built yet.
namespace hollyfen {

void SpiderWebCell::collect(int) {
    levelTargets().addCollectedWeb(*this);
    dispose();
}

} // namespace hollyfen
