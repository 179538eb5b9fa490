#pragma once

#include "drive/Driver.h"
#include "runtime/display/Sprite.h"

#include <span>
#include <string>

namespace drive {

// A page that the command `gallery` can open. Each page shows one kind of widgets or effects, so that a developer can try them
// out.
struct GalleryPage {
    const char* name;
    const char* description;
    void (*open)(rt::Sprite& screen);
};
std::span<const GalleryPage> widgetPages();
std::span<const GalleryPage> effectPages();

// Shows this page in front of the game. Starts the game first if necessary. If `page` is empty, only returns a list of all pages.
std::string openGallery(Driver& driver, const std::string& page);

} // namespace drive
