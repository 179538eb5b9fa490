#include "runtime/app/Process.h"
#include "runtime/data/Log.h"
#include "runtime/data/Mailbox.h"
#include "runtime/device/Desktop.h"

#include <SDL.h>
#include <SDL_syswm.h> // includes Xlib, which defines common words as macros; so only this file includes the header
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <set>
#include <string>

namespace {

#ifdef SDL_VIDEO_DRIVER_X11
// Logs a request that the X server has rejected. Xlib may call this function on any thread, so the warning is passed to the
// game's main thread, which writes the log.
int logRefusedRequest(Display* server, XErrorEvent* refusal) {
    // Xlib does not allow this function to send requests to the server.
    char request[128], reason[128];
    XGetErrorDatabaseText(server, "XRequest", std::to_string(refusal->request_code).c_str(), "a request to an extension", request,
                          sizeof request);
    XGetErrorText(server, refusal->error_code, reason, sizeof reason);
    rt::mailbox::post([what = fmt::format("{} ({}.{}): {}", request, refusal->request_code, refusal->minor_code, reason)] {
        static std::set<std::string> told; // log each message only once, because the same request is often rejected many times
        if (told.insert(what).second) rt::log::warn("The display server refused {}", what);
    });
    return 0;
}
#endif

} // namespace

unsigned long rt::desktop::x11WindowId() {
#ifdef SDL_VIDEO_DRIVER_X11
    SDL_SysWMinfo info{};
    SDL_VERSION(&info.version);
    SDL_Window* const window = SDL_WasInit(SDL_INIT_VIDEO) ? SDL_GL_GetCurrentWindow() : nullptr;
    if (window && SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11) return info.info.x11.window;
#endif
    return 0;
}

// Asks the desktop to activate the game window, as a task bar does. After SDL_RaiseWindow(), many desktops would only let the
// game's button in the task bar blink.
bool rt::desktop::activateWindow() {
#ifdef SDL_VIDEO_DRIVER_X11
    const Window window = x11WindowId();
    Display* const server = window ? XOpenDisplay(nullptr) : nullptr;
    if (!server) return false;
    const auto ask = [server](const char* wish, Window about, long value) {
        XEvent message{};
        message.xclient.type = ClientMessage;
        message.xclient.window = about;
        message.xclient.message_type = XInternAtom(server, wish, False);
        message.xclient.format = 32;
        message.xclient.data.l[0] = value;
        XSendEvent(server, DefaultRootWindow(server), False, SubstructureRedirectMask | SubstructureNotifyMask, &message);
    };
    Atom type = None;
    int format = 0;
    unsigned long count = 0, rest = 0;
    unsigned char* workSpace = nullptr;
    XGetWindowProperty(server, window, XInternAtom(server, "_NET_WM_DESKTOP", False), 0, 1, False, XA_CARDINAL, &type, &format,
                       &count, &rest, &workSpace);
    if (count > 0) ask("_NET_CURRENT_DESKTOP", DefaultRootWindow(server), *reinterpret_cast<long*>(workSpace));
    if (workSpace) XFree(workSpace);
    constexpr long forPlayer = 2;
    ask("_NET_ACTIVE_WINDOW", window, forPlayer);
    XCloseDisplay(server);
    return true;
#else
    return false;
#endif
}

void rt::desktop::installXErrorHandlers() {
#ifdef SDL_VIDEO_DRIVER_X11
    // By default, Xlib calls exit() if the connection to the X server breaks. This would destroy static objects in an unsafe
    // order.
    XSetIOErrorHandler([](Display*) -> int { endProcess(1); });
    XSetErrorHandler(logRefusedRequest); // by default, Xlib ends the process if the server rejects a request
#endif
}

// On X11, each program scales its own window by the desktop's font DPI. Do not use the display's DPI, which is often wrong or
// missing.
double rt::desktop::desktopScale() {
    constexpr double usualDensity = 96;
    double density = 0;
#ifdef SDL_VIDEO_DRIVER_X11
    const char* const driver = SDL_GetCurrentVideoDriver();
    Display* const server = driver && std::strcmp(driver, "x11") == 0 ? XOpenDisplay(nullptr) : nullptr;
    if (!server) return 1;
    if (const char* const text = XGetDefault(server, "Xft", "dpi")) density = std::atof(text);
    XCloseDisplay(server);
#endif
    return std::max(1.0, density / usualDensity);
}
