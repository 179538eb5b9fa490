#pragma once

#include "runtime/device/Device.h"

// The device interfaces as implemented for desktop computers.
namespace rt::desktop {

std::shared_ptr<devices::Facts> facts();
std::shared_ptr<devices::Desk> desk();
std::shared_ptr<devices::WebView> webView();
std::shared_ptr<devices::WebView> ownWebView(); // null if the program hollyfen-web or a display is missing
std::shared_ptr<devices::Notifications> notifications();

unsigned long systemWindow(); // the X11 id of the game's window; 0: the game does not use X11
bool activateWindow();        // brings the game's window to the front, even if it is on another workspace; false: not on X11
// Makes the process end immediately when the X server closes the connection, as at a logout. If the server only rejects a
// request, the process goes on.
void endOnlyWithServer();
// The scale factor that the desktop wants for everything that the game shows. 1 if the game does not use X11, because then the
// desktop scales the window itself.
double scaleOfPoints();

// Both functions start a program of the system and do not wait for it to end. They return false if it cannot be started.
bool openInBrowser(const std::string& url); // http, https and mailto only
bool writeLetter(const std::string& to, const std::string& subject, const std::string& body,
                 const std::vector<std::string>& attachments);

} // namespace rt::desktop
