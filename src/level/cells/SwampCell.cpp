#include "level/cells/SwampCell.h"

#include "level/hud/CounterPanel.h"

// Not built yet.
namespace hollyfen {

void SwampCell::collect() {
    CounterPanel::instance->addCollectedSwamp(*this);
    dispose();
}

} // namespace hollyfen
