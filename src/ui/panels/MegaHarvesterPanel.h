#pragma once

#include "games/bubble/BubbleMain.h"
#include "games/bubble/mechanics/megaHarvest/MegaHarvest.h"

namespace hollyfen {

// Announces the "hero mode", then starts it. Not built yet.
class MegaHarvesterPanel {
public:
    static inline bool PanelOnScreen = false;
    static MegaHarvesterPanel& getInstance() {
        static MegaHarvesterPanel panel;
        return panel;
    }
    void show() {
        PanelOnScreen = true;
        rt::timers().after(2300, BubbleMain::getInstance(), [] {
            PanelOnScreen = false;
            BubbleMain::megaHarvester = true;
            MegaHarvest::getInstance().act();
        });
    }
};

} // namespace hollyfen
