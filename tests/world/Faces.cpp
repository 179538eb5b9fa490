#include "world/World.h"

#include <cairo.h>
#include <numbers>

// Draws the photos of the simulated people. Each photo shows a head on a coloured background. The same person always has the same
// photo.
namespace world {
namespace {

constexpr int pictureSize = 100; // pixels
constexpr unsigned backgroundColors[] = {0x8ecae6, 0xf4b6c2, 0xb7e4a7, 0xffd98a, 0xc9b6ea, 0x9be0d4, 0xf7b489};
constexpr unsigned skinColors[] = {0xffdcbd, 0xeab98e, 0xf7cfa8, 0xc58a5c, 0x92603c};
constexpr unsigned hairColors[] = {0x4a2c17, 0xd9a441, 0x1f1a1c, 0xa8431c, 0xc9c5c0, 0x7a4a24};
constexpr unsigned shirtColors[] = {0x2f6fb0, 0xc2403a, 0x3f8f4a, 0x7a4fa8};

Response drawFace(World&, const Request& request) {
    const unsigned long id = std::strtoul(request.name.c_str(), nullptr, 10); // the request's name is, for example, "100001.png"
    cairo_surface_t* const picture = cairo_image_surface_create(CAIRO_FORMAT_RGB24, pictureSize, pictureSize);
    cairo_t* const pen = cairo_create(picture);
    // Paints a circle, or the part of a circle between two angles. The angles are multiples of 180 degrees.
    const auto paint = [&](unsigned color, double x, double y, double radius, double fromAngle = 0, double toAngle = 2) {
        cairo_set_source_rgb(pen, (color >> 16) / 255.0, (color >> 8 & 255) / 255.0, (color & 255) / 255.0);
        cairo_arc(pen, x, y, radius, fromAngle * std::numbers::pi, toAngle * std::numbers::pi);
        cairo_fill(pen);
    };
    const unsigned hair = hairColors[id / 2 % std::size(hairColors)];
    paint(backgroundColors[id % std::size(backgroundColors)], 50, 50, pictureSize);
    if (request.query["female"] == "1")
        for (const double x : {34, 66}) paint(hair, x, 56, 20); // long hair on both sides
    paint(shirtColors[id % std::size(shirtColors)], 50, 114, 40);
    paint(hair, 50, 41, 29);
    paint(skinColors[id % std::size(skinColors)], 50, 51, 25); // the face, in front of the hair
    paint(hair, 50, 46, 26, 1.08, 1.92);                       // the fringe
    for (const double x : {41, 59}) paint(0x2b1a10, x, 51, 3); // the eyes
    paint(0x9c2f2a, 50, 60, 8, 0, 1);                          // the mouth

    Response png{.contentType = "image/png"};
    const auto write = [](void* into, const unsigned char* bytes, unsigned size) {
        static_cast<std::string*>(into)->append(reinterpret_cast<const char*>(bytes), size);
        return CAIRO_STATUS_SUCCESS;
    };
    cairo_surface_write_to_png_stream(picture, write, &png.body);
    cairo_destroy(pen);
    cairo_surface_destroy(picture);
    return png;
}

const Routes routes{{"pictures", "/pictures/faces/", drawFace}};

} // namespace
} // namespace world
