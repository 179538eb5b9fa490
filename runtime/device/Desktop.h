#pragma once

#include "runtime/device/Device.h"

// The implementations of the device interfaces for desktop computers.
namespace rt::desktop {

std::shared_ptr<devices::DeviceInfo> deviceInfo();
std::shared_ptr<devices::SystemServices> systemServices();
std::shared_ptr<devices::WebView> webView();
// Returns a view that shows web pages over the game with the separate program hollyfen-web; null: hollyfen-web is not installed,
// or there is no display.
std::shared_ptr<devices::WebView> embeddedWebView();
std::shared_ptr<devices::Notifications> notifications();

unsigned long x11WindowId(); // 0: the game does not use X11
// Brings the game window to the front, even if it is on another workspace. Returns false if the game does not use X11.
bool activateWindow();
// Sets error handlers for the X server. If the connection breaks, the process ends immediately. If the server rejects a request,
// the process continues.
void installXErrorHandlers();
// Returns the scale factor that the player has set for all programs. Returns 1 without X11, because then the desktop scales the
// window.
double desktopScale();

// The following functions start the player's browser or mail program and do not wait until it ends. They return false if the
// program cannot be started.
bool openInBrowser(const std::string& url); // http, https and mailto only
bool openMailProgram(const std::string& to, const std::string& subject, const std::string& body,
                     const std::vector<std::string>& attachments);

} // namespace rt::desktop
