#pragma once

#include "data/Event.h"
#include "display/Geometry.h"

namespace hollyfen {

// Measures the screen into `Dim`, tells its new size one frame later, and turns the screen itself once the player has held the device
// in a new way for two checks.
class DimensionManager {
public:
    static constexpr rt::Rect sizeHDlayoutLandscape{0, 0, 1920, 1280}, sizeHDlayoutPortrait{0, 0, 1280, 1920};
    static constexpr rt::Rect sizeNonHDlayoutLandscape{0, 0, 960, 640}, sizeNonHDlayoutPortrait{0, 0, 640, 960};
    static constexpr const char* RESIZE = "DimensionManager.resize";
    static constexpr const char* PORTRAIT = "DimensionManager.PORTRAIT";
    static constexpr const char* LANDSCAPE = "DimensionManager.LANDSCAPE";

    static inline bool ButtonsDisable = false; // for some frames after the game has turned the screen

    static void init(); // once, before the first screen
    static void onResize();
    static void turnOnAutoOrient();
    static rt::Dispatcher& dispatcher(); // sends RESIZE
};

} // namespace hollyfen
