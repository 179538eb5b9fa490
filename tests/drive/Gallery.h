#pragma once

#include "drive/Driver.h"
#include "runtime/display/Sprite.h"

#include <span>
#include <string>

namespace drive {

// One screen full of things of one kind, to be looked at and tried. Parts of the game add their rows.
struct GalleryPage {
    const char* name;
    const char* shows;
    void (*open)(rt::Sprite& screen);
};
std::span<const GalleryPage> widgetPages();
std::span<const GalleryPage> effectPages();

// Starts the game's display without the game and opens a page on it; without a name it lists them.
std::string openGallery(Driver& driver, const std::string& page);

} // namespace drive
