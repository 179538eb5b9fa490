#include "level/cells/SpiderWebCell.h"

#include "level/hud/CounterPanel.h"

// Not built yet.
namespace hollyfen {

void SpiderWebCell::collect(int) {
    CounterPanel::instance->addCollectedWeb(*this);
    dispose();
}

} // namespace hollyfen
