#include "runtime/device/Desktop.h"

#include <SDL.h>
#include <SDL_syswm.h> // brings the names of Xlib, which is why this has a file of its own

unsigned long rt::desktop::systemWindow() {
#ifdef SDL_VIDEO_DRIVER_X11
    SDL_SysWMinfo info{};
    SDL_VERSION(&info.version);
    SDL_Window* const window = SDL_WasInit(SDL_INIT_VIDEO) ? SDL_GL_GetCurrentWindow() : nullptr;
    if (window && SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11) return info.info.x11.window;
#endif
    return 0;
}
