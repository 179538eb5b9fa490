#include "games/bubble/cells/SwampCell.h"

#include "ui/panels/CounterPanel.h"

// Not built yet.
namespace hollyfen {

void SwampCell::collect() {
    CounterPanel::instance->addCollectedSwamp(*this);
    dispose();
}

} // namespace hollyfen
