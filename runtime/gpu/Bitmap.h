#pragma once

#include "runtime/display/Geometry.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

// A picture in memory. Each pixel is a 32-bit integer 0xAARRGGBB whose colours are premultiplied by alpha.
class Bitmap {
public:
    Bitmap(int width, int height); // all pixels are transparent at first
    int width() const { return width_; }
    int height() const { return height_; }
    std::uint32_t* pixels() { return pixels_.data(); }
    const std::uint32_t* pixels() const { return pixels_.data(); }

    void fill(Color color, double alpha = 1);
    void fillRect(const Rect& area, Color color, double alpha = 1);
    void fillCircle(Point centre, double radius, Color color, double alpha = 1);
    void fillRoundRect(const Rect& area, double radius, Color color, double alpha = 1);
    void erase(const Bitmap& shape, const Matrix& place = {}); // makes pixels transparent where `shape` is opaque
    void draw(const Bitmap& source, const Matrix& place = {});
    void drawUnsmoothed(const Bitmap& source, const Matrix& place); // sharp, but uneven if `place` changes the size
    void blur(double radiusX, double radiusY);
    void clear();
    bool isTransparent() const; // true if all pixels are fully transparent

    // The next two functions read and write the pixels of a rectangle, row by row. The colours are not premultiplied by alpha,
    // unlike in pixels().
    std::vector<std::uint32_t> readPixels(int x, int y, int width, int height) const;
    void writePixels(int x, int y, int width, int height, const std::vector<std::uint32_t>& straight);

    std::string png() const;

private:
    int width_, height_;
    std::vector<std::uint32_t> pixels_;
};

// Decodes a PNG or JPEG file. Returns no value if the data is damaged, or if a side is longer than `largestSide` pixels.
std::optional<Bitmap> decodePicture(std::string_view data, int largestSide = 4096);

} // namespace rt
