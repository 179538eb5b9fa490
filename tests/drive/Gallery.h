#pragma once

#include "drive/Driver.h"
#include "runtime/display/Sprite.h"

#include <span>
#include <string>

namespace drive {

// A page with widgets or effects of one kind, to look at and to try out. Parts of the game add their pages.
struct GalleryPage {
    const char* name;
    const char* shows;
    void (*open)(rt::Sprite& screen);
};
std::span<const GalleryPage> widgetPages();
std::span<const GalleryPage> effectPages();

// Starts the game if necessary and shows the page on top of it. With an empty name, returns the list of pages.
std::string openGallery(Driver& driver, const std::string& page);

} // namespace drive
