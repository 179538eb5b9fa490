#include "runtime/app/Process.h"
#include "runtime/data/Log.h"
#include "runtime/data/Mailbox.h"
#include "runtime/device/Desktop.h"

#include <SDL.h>
#include <SDL_syswm.h> // includes Xlib, which defines common words as macros; so only this file includes the header
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <set>
#include <string>

namespace {

#ifdef SDL_VIDEO_DRIVER_X11
// Logs a request that the X server has rejected. Xlib may call this function on any thread, so the warning is passed to the
// game's main thread, which writes the log.
int logRefusedRequest(Display* server, XErrorEvent* error) {
    // Xlib does not allow this function to send requests to the server.
    char request[128], reason[128];
    XGetErrorDatabaseText(server, "XRequest", std::to_string(error->request_code).c_str(), "a request to an extension", request,
                          sizeof request);
    XGetErrorText(server, error->error_code, reason, sizeof reason);
    const std::string text = fmt::format("{} ({}.{}): {}", request, error->request_code, error->minor_code, reason);
    rt::mailbox::post([text] {
        static std::set<std::string> loggedTexts; // the same request is often rejected many times
        const bool isNew = loggedTexts.insert(text).second;
        if (isNew) rt::log::warn("The display server refused {}", text);
    });
    return 0;
}

// Sends a message to the desktop, as defined by the standard for X11 desktops (EWMH).
void sendToDesktop(Display* server, const char* messageType, Window window, long value) {
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(server, messageType, False);
    event.xclient.format = 32; // the message consists of 32-bit numbers
    event.xclient.data.l[0] = value;
    XSendEvent(server, DefaultRootWindow(server), False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
}

// Returns the number of the workspace on which a window is shown; none: the desktop has no workspaces.
std::optional<long> workspaceOf(Display* server, Window window) {
    Atom type = None;
    int format = 0;
    unsigned long count = 0, remainingBytes = 0;
    unsigned char* data = nullptr;
    XGetWindowProperty(server, window, XInternAtom(server, "_NET_WM_DESKTOP", False), 0, 1, False, XA_CARDINAL, &type, &format,
                       &count, &remainingBytes, &data);
    std::optional<long> workspace;
    if (count > 0) workspace = *reinterpret_cast<long*>(data);
    if (data) XFree(data);
    return workspace;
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
    const std::optional<long> workspace = workspaceOf(server, window);
    if (workspace) sendToDesktop(server, "_NET_CURRENT_DESKTOP", DefaultRootWindow(server), *workspace);
    constexpr long sentByPager = 2; // desktops often ignore this message if a normal program sends it
    sendToDesktop(server, "_NET_ACTIVE_WINDOW", window, sentByPager);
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
    constexpr double defaultDpi = 96;
    double fontDpi = 0; // 0: the player has not changed it
#ifdef SDL_VIDEO_DRIVER_X11
    const char* const driver = SDL_GetCurrentVideoDriver();
    Display* const server = driver && std::strcmp(driver, "x11") == 0 ? XOpenDisplay(nullptr) : nullptr;
    if (!server) return 1;
    if (const char* const text = XGetDefault(server, "Xft", "dpi")) fontDpi = std::atof(text);
    XCloseDisplay(server);
#endif
    return std::max(1.0, fontDpi / defaultDpi);
}
