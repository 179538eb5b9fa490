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
// Called by Xlib, the library for the window system X11, when the X server has rejected a request. Logs the request and the
// reason. `server` is the connection to the X server. The return value has no meaning.
int logRefusedRequest(Display* server, XErrorEvent* error) {
    // Get readable texts for the request and the reason. Xlib does not allow this function to send requests to the server, but
    // these two functions send none.
    char request[128], reason[128];
    XGetErrorDatabaseText(server, "XRequest", std::to_string(error->request_code).c_str(), "a request to an extension", request,
                          sizeof request);
    XGetErrorText(server, error->error_code, reason, sizeof reason);
    const std::string text = fmt::format("{} ({}.{}): {}", request, error->request_code, error->minor_code, reason);

    // Xlib may call this function on any thread, but only the game's main thread may write the log. post() lets the main thread
    // do this later.
    rt::mailbox::post([text] {
        static std::set<std::string> loggedTexts; // the same request is often rejected many times, so log it only once
        const bool isNew = loggedTexts.insert(text).second;
        if (isNew) rt::log::warn("The display server refused {}", text);
    });
    return 0;
}

// Asks the desktop to do something, for example to activate a window. Such a request is a message with a type and a number. The
// standard for X11 desktops (EWMH) defines the types.
void sendMessageToDesktop(Display* server, const char* messageType, Window window, long value) {
    // Fill in the message.
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(server, messageType, False); // X11 uses a number for each name
    event.xclient.format = 32;                                            // the message consists of 32-bit numbers
    event.xclient.data.l[0] = value;

    // Send the message to the root window, where the desktop receives it.
    XSendEvent(server, DefaultRootWindow(server), False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
}

// Returns the number of the workspace on which a window is shown. Many desktops have several workspaces, and show one of them at
// a time. Returns nothing if the desktop has no workspaces.
std::optional<long> workspaceOf(Display* server, Window window) {
    // The desktop stores the workspace's number as a property of the window. Read this property. `count` is 0 if it does not
    // exist.
    Atom type = None;
    int format = 0;
    unsigned long count = 0, remainingBytes = 0;
    unsigned char* data = nullptr;
    XGetWindowProperty(server, window, XInternAtom(server, "_NET_WM_DESKTOP", False), 0, 1, False, XA_CARDINAL, &type, &format,
                       &count, &remainingBytes, &data);

    // Xlib returns the number as a `long`, in memory that must be freed.
    std::optional<long> workspace;
    if (count > 0) workspace = *reinterpret_cast<long*>(data);
    if (data) XFree(data);
    return workspace;
}
#endif

} // namespace

// Returns the id of the game window in the window system X11. With this id, other programs can find the window. Returns 0 if the
// game has no window or does not use X11.
unsigned long rt::desktop::x11WindowId() {
#ifdef SDL_VIDEO_DRIVER_X11
    SDL_SysWMinfo info{};
    SDL_VERSION(&info.version); // SDL_GetWindowWMInfo() needs the version

    // The game window is the only window in which the game draws with OpenGL.
    SDL_Window* const window = SDL_WasInit(SDL_INIT_VIDEO) ? SDL_GL_GetCurrentWindow() : nullptr;
    if (window && SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11) return info.info.x11.window;
#endif
    return 0;
}

// Brings the game window to the front, for example when the player has started the game a second time. Asks the desktop to do
// this, as a task bar does. After SDL_RaiseWindow(), many desktops would only let the game's button in the task bar blink.
// Returns false if the game does not use X11.
bool rt::desktop::activateWindow() {
#ifdef SDL_VIDEO_DRIVER_X11
    // Open a connection to the X server.
    const Window window = x11WindowId();
    Display* const server = window ? XOpenDisplay(nullptr) : nullptr;
    if (!server) return false;

    // The window may be on another workspace. So first switch to this workspace.
    const std::optional<long> workspace = workspaceOf(server, window);
    if (workspace) sendMessageToDesktop(server, "_NET_CURRENT_DESKTOP", DefaultRootWindow(server), *workspace);

    // Activate the window. Desktops often ignore this message if a normal program sends it. So say that it comes from a pager,
    // which is a part of the desktop.
    constexpr long sentByPager = 2;
    sendMessageToDesktop(server, "_NET_ACTIVE_WINDOW", window, sentByPager);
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

// Returns how much larger than normal the game window must be. The player can set this for all programs of the desktop. For
// example, returns 1.5 for 150 %. Returns at least 1.
double rt::desktop::desktopScale() {
    constexpr double defaultDpi = 96; // stands for 100 %
    double fontDpi = 0;               // 0: the player has not changed it
#ifdef SDL_VIDEO_DRIVER_X11
    // Without X11, the desktop itself makes the window larger.
    const char* const driver = SDL_GetCurrentVideoDriver();
    Display* const server = driver && std::strcmp(driver, "x11") == 0 ? XOpenDisplay(nullptr) : nullptr;
    if (!server) return 1;

    // On X11, each program scales its own window. The setting "Xft.dpi" contains the player's choice, for example 144 for 150 %.
    // Do not use the display's pixel density, which is often wrong or missing.
    if (const char* const text = XGetDefault(server, "Xft", "dpi")) fontDpi = std::atof(text);
    XCloseDisplay(server);
#endif
    return std::max(1.0, fontDpi / defaultDpi);
}
