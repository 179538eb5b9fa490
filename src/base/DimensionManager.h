#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Geometry.h"

namespace hollyfen {

// Stores the size of the screen in the class `Dim` whenever this size changes. Rotates the screen when the player turns the
// device.
class DimensionManager {
public:
    static constexpr rt::Rect sizeHDlayoutLandscape{0, 0, 1920, 1280}, sizeHDlayoutPortrait{0, 0, 1280, 1920};
    static constexpr rt::Rect sizeNonHDlayoutLandscape{0, 0, 960, 640}, sizeNonHDlayoutPortrait{0, 0, 640, 960};
    static constexpr const char* RESIZE = "DimensionManager.resize";
    static constexpr const char* PORTRAIT = "DimensionManager.PORTRAIT";
    static constexpr const char* LANDSCAPE = "DimensionManager.LANDSCAPE";

    static inline bool ButtonsDisable = false; // true for a few frames after a rotation of the screen

    static void init(); // must be called before other code reads the size of the screen from `Dim`
    static void onResize(const rt::Event* event = nullptr);
    // Sets Dim::HD. init() chooses HD or SD pictures for the device. If the chosen pictures are not installed, call this function
    // before any picture is loaded.
    static void setHD(bool on);
    static void turnOnAutoOrient();           // called after the startup screen has faded out
    static rt::EventDispatcher& dispatcher(); // dispatches RESIZE
};

} // namespace hollyfen
