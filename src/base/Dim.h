#pragma once

#include "runtime/display/Geometry.h"

#include <string>

namespace hollyfen {

// The measures of the screen, in three units. Device pixels: `W`, `H`. Interface units, in which the screens are laid out: `W_S`,
// `H_S`; the display root is scaled so that an upright screen is 760 of them wide. Layout units, of dialogs and panels:
// `guiRect`, `guiScale`.
class Dim {
public:
    static inline double H2 = 650;     // height by which the field is placed, in device pixels
    static inline rt::Rect sizeLayout; // the reference layout in use
    static inline rt::Rect guiRect;    // the screen in layout units
    static inline double fitScale = 1; // below 1 on screens squarer than 3:2
    static constexpr int SOC_W = 760, SOC_H = 650;
    static inline int H_S = SOC_H, W_S = SOC_W;        // whole units
    static inline rt::Rect screen{0, 0, SOC_W, SOC_H}; // the same uncut: for what has to reach the last row of pixels
    static inline int H = SOC_H, W = SOC_W;
    static inline std::string orientation = "DimensionManager.LANDSCAPE"; // LANDSCAPE or PORTRAIT of DimensionManager
    static inline bool tablet = false;                                    // the short side is longer than 3 inches
    static inline bool HD = false;                                        // the pictures come from the folder "HD", else "SD"
    static inline double DPI = 160;
    static inline double DPI_Scale = 1;
    static constexpr int MOB_GUI_WIDTH = 1920, MOB_GUI_HEIGHT = 1280;
    static inline double guiScale = 1; // of panels, from layout to interface units
    static inline double mapScale = 0; // zoom of the map; 0: not computed yet
    static inline double minMapScale = 0, maxMapScale = 0;
    static inline bool autoOrient = false; // the game may turn the screen; false while something moves that a turn would cut

    static bool isPortrait() { return orientation == "DimensionManager.PORTRAIT"; }
    static double scale() { return isPortrait() ? double(W_S) / H_S : double(H_S) / W_S; } // short side over long side
};

} // namespace hollyfen
