#include "games/bubble/cells/SpiderWebCell.h"

#include "ui/panels/CounterPanel.h"

// Not built yet.
namespace hollyfen {

void SpiderWebCell::collect(int) {
    CounterPanel::instance->addCollectedWeb(*this);
    dispose();
}

} // namespace hollyfen
