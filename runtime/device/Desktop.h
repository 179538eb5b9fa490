#pragma once

#include "runtime/device/Device.h"

// The implementations of the device interfaces for desktop computers.
namespace rt::desktop {

std::shared_ptr<devices::Facts> facts();
std::shared_ptr<devices::SystemServices> systemServices();
std::shared_ptr<devices::WebView> webView();
// Shows web pages over the game with the program hollyfen-web; null: not installed, or no display.
std::shared_ptr<devices::WebView> embeddedWebView();
std::shared_ptr<devices::Notifications> notifications();

unsigned long systemWindow(); // X11 id of the game window; 0: the game does not use X11
// Brings the game window to the front, even from another workspace. Returns false without X11.
bool activateWindow();
// If the X connection breaks, the process ends at once. After a rejected request, the process continues.
void installXErrorHandlers();
// Returns the player's scale factor for all programs. Returns 1 without X11: the desktop then scales the window.
double scaleOfPoints();

// These functions do not wait until the started program ends. They return false if it cannot be started.
bool openInBrowser(const std::string& url); // http, https and mailto only
bool openMailProgram(const std::string& to, const std::string& subject, const std::string& body,
                     const std::vector<std::string>& attachments);

} // namespace rt::desktop
