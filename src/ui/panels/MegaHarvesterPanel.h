#pragma once

namespace hollyfen {

// Announces the "hero mode". Not built yet.
class MegaHarvesterPanel {
public:
    static inline bool PanelOnScreen = false;
};

} // namespace hollyfen
