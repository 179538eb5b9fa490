#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Geometry.h"

namespace hollyfen {

// Measures the screen into `Dim` and tells its new size one frame later; until then the last picture stays. Turns the screen
// itself, once the player has held the device in a new way for two checks: the system's own turning is always refused, because it
// would cut what moves.
class DimensionManager {
public:
    static constexpr rt::Rect sizeHDlayoutLandscape{0, 0, 1920, 1280}, sizeHDlayoutPortrait{0, 0, 1280, 1920};
    static constexpr rt::Rect sizeNonHDlayoutLandscape{0, 0, 960, 640}, sizeNonHDlayoutPortrait{0, 0, 640, 960};
    static constexpr const char* RESIZE = "DimensionManager.resize";
    static constexpr const char* PORTRAIT = "DimensionManager.PORTRAIT";
    static constexpr const char* LANDSCAPE = "DimensionManager.LANDSCAPE";

    static inline bool ButtonsDisable = false; // for some frames after the game has turned the screen

    static void init(); // before the first screen; a second call starts over
    static void onResize(const rt::Event* event = nullptr);
    static void setHD(bool on);          // before any picture is loaded: when only those of the other size can be had
    static void turnOnAutoOrient();      // from the end of the loading screen on
    static rt::Dispatcher& dispatcher(); // sends RESIZE
};

} // namespace hollyfen
