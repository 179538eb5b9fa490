#include "DimensionManager.h"

#include "Dim.h"

namespace hollyfen {

rt::Dispatcher& DimensionManager::dispatcher() {
    static rt::Dispatcher dispatcher;
    return dispatcher;
}

// Not built yet.
void DimensionManager::init() {}
void DimensionManager::onResize() {}
void DimensionManager::turnOnAutoOrient() { Dim::autoOrient = true; }

} // namespace hollyfen
