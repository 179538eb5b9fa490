#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Geometry.h"

namespace hollyfen {

// Writes the size of the screen to `Dim` and dispatches RESIZE one frame later. Until then, the last frame stays visible.
//
// Also rotates the screen. The system's own rotation is always refused, because it could interrupt an animation. Instead, the
// game rotates the screen when two checks in a row find the device in the same new orientation.
class DimensionManager {
public:
    static constexpr rt::Rect sizeHDlayoutLandscape{0, 0, 1920, 1280}, sizeHDlayoutPortrait{0, 0, 1280, 1920};
    static constexpr rt::Rect sizeNonHDlayoutLandscape{0, 0, 960, 640}, sizeNonHDlayoutPortrait{0, 0, 640, 960};
    static constexpr const char* RESIZE = "DimensionManager.resize";
    static constexpr const char* PORTRAIT = "DimensionManager.PORTRAIT";
    static constexpr const char* LANDSCAPE = "DimensionManager.LANDSCAPE";

    static inline bool ButtonsDisable = false; // true for a few frames after the screen was rotated

    static void init(); // must be called before the first screen is shown; a second call starts over
    static void onResize(const rt::Event* event = nullptr);
    // Called if only pictures of the other size are installed; must be called before any picture is loaded.
    static void setHD(bool on);
    static void turnOnAutoOrient();      // called when the loading screen has faded out
    static rt::Dispatcher& dispatcher(); // dispatches RESIZE
};

} // namespace hollyfen
