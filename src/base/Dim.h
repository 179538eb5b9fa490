#pragma once

#include "runtime/display/Geometry.h"

#include <string>

namespace hollyfen {

// The size of the screen in three units:
// - Device pixels: `W`, `H`.
// - Interface units, used to lay out the screens: `W_S`, `H_S`. In portrait orientation, the screen is always 760 units wide.
// - Layout units, used by dialogs and panels: `guiRect`. One layout unit is `guiScale` interface units.
class Dim {
public:
    static inline double H2 = 650;     // height in device pixels
    static inline rt::Rect sizeLayout; // size of the layouts for this orientation
    static inline rt::Rect guiRect;    // the screen in layout units
    static inline double fitScale = 1; // aspect ratio divided by 3:2; below 1 on nearly square screens
    static constexpr int SOC_W = 760, SOC_H = 650;
    static inline int H_S = SOC_H, W_S = SOC_W;        // interface units, rounded down
    static inline rt::Rect screen{0, 0, SOC_W, SOC_H}; // interface units, not rounded; use it to cover every pixel
    static inline int H = SOC_H, W = SOC_W;
    static inline std::string orientation = "DimensionManager.LANDSCAPE"; // DimensionManager::LANDSCAPE or PORTRAIT
    static inline bool tablet = false;                                    // the short side is longer than 3 inches
    static inline bool HD = false; // true: pictures come from the folder "HD"; false: from "SD"
    static inline double DPI = 160;
    static inline double DPI_Scale = 1;
    static constexpr int MOB_GUI_WIDTH = 1920, MOB_GUI_HEIGHT = 1280;
    static inline double guiScale = 1; // interface units per layout unit
    static inline double mapScale = 0; // zoom of the map; 0: not computed yet
    static inline double minMapScale = 0, maxMapScale = 0;
    static inline bool autoOrient = false; // true if the game may rotate the screen; false during some animations

    static bool isPortrait() { return orientation == "DimensionManager.PORTRAIT"; }
    static double scale() { return isPortrait() ? double(W_S) / H_S : double(H_S) / W_S; } // short side divided by long side
};

} // namespace hollyfen
