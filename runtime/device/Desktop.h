#pragma once

#include "runtime/device/Device.h"

// The desktop's versions of the device interfaces.
namespace rt::desktop {

std::shared_ptr<devices::Facts> facts();
std::shared_ptr<devices::Desk> desk();
std::shared_ptr<devices::WebView> webView();
std::shared_ptr<devices::WebView> ownWebView(); // none without its program or a display
std::shared_ptr<devices::Notifications> notifications();

unsigned long systemWindow(); // the game's at the X server; 0: it has none there
bool activateWindow();        // brings that one to the front, from wherever it is; false: there is none
void endOnlyWithServer();     // at once when the X server goes, as it does at a logout; never for a request that it refuses
double scaleOfPoints();       // how many the desktop wants for one of the usual size; 1 where points grow by themselves

// Both start a program of the system and do not wait for it; false when there is none.
bool openInBrowser(const std::string& url); // http, https and mailto only
bool writeLetter(const std::string& to, const std::string& subject, const std::string& body,
                 const std::vector<std::string>& attachments);

} // namespace rt::desktop
