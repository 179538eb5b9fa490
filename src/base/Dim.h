#pragma once

#include "runtime/display/Geometry.h"

#include <string>

namespace hollyfen {

// The size of the screen, or of the game window on a desktop computer, in three units:
// - `pixelWidth` and `pixelHeight`: device pixels
// - `W_S` and `H_S`: interface units, for the map and the levels
// - `guiRect`: layout units, for dialogs and panels
class Dim {
public:
    static inline rt::Rect sizeLayout; // size of a full-screen layout in the current orientation
    // Size of the screen in layout units, the unit for dialogs. To convert a length to interface units, the unit for the map and
    // the levels, multiply it by `guiScale`.
    static inline rt::Rect guiRect;
    // The screen's aspect ratio (long side to short side) divided by 3:2. Below 1 if the screen is closer to a square than 3:2.
    static inline double fitScale = 1;
    static constexpr int SOC_W = 760, SOC_H = 650; // a portrait screen is always SOC_W interface units wide
    static inline int H_S = SOC_H, W_S = SOC_W;    // size of the screen in interface units, rounded down
    // The exact size in interface units. Use it to cover the whole screen.
    static inline rt::Rect screen{0, 0, SOC_W, SOC_H};
    static inline int pixelHeight = SOC_H, pixelWidth = SOC_W;
    static inline int& H2 = pixelHeight;                                  // another name for `pixelHeight`
    static inline std::string orientation = "DimensionManager.LANDSCAPE"; // DimensionManager::LANDSCAPE or PORTRAIT
    static inline bool isTablet = false; // true if the screen's short side is longer than 3 inches
    static inline bool HD = false;       // true: load pictures from the folder "HD"; false: from "SD"
    static inline double DPI = 160;
    static inline double DPI_Scale = 1;
    static constexpr int MOB_GUI_WIDTH = 1920, MOB_GUI_HEIGHT = 1280;
    static inline double guiScale = 1; // the scale at which dialogs and some panels are drawn
    static inline double mapScale = 0; // zoom of the map; 0: not computed yet
    static inline double minMapScale = 0, maxMapScale = 0;
    static inline bool autoOrient = false; // true if the game may rotate the screen; false during some animations

    static bool isPortrait() { return orientation == "DimensionManager.PORTRAIT"; }
    // Returns the length of the screen's short side divided by the length of its long side.
    static double shortToLongSideRatio() { return isPortrait() ? double(W_S) / H_S : double(H_S) / W_S; }
};

} // namespace hollyfen
