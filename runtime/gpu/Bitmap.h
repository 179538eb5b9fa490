#pragma once

#include "runtime/display/Geometry.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

// Pixels in memory: 32 bits each, 0xAARRGGBB in native order, alpha premultiplied.
class Bitmap {
public:
    Bitmap(int width, int height); // starts fully transparent
    int width() const { return width_; }
    int height() const { return height_; }
    std::uint32_t* pixels() { return pixels_.data(); }
    const std::uint32_t* pixels() const { return pixels_.data(); }

    void fill(Color color, double alpha = 1);
    void fillRect(const Rect& area, Color color, double alpha = 1);
    void fillCircle(Point centre, double radius, Color color, double alpha = 1);
    void fillRoundRect(const Rect& area, double radius, Color color, double alpha = 1);
    void erase(const Bitmap& shape, const Matrix& place = {}); // makes pixels transparent where `shape` is opaque
    void draw(const Bitmap& source, const Matrix& place = {}, bool smooth = true, double alpha = 1);
    void blur(double radiusX, double radiusY);
    void clear();
    bool transparent() const; // true if all pixels are fully transparent

    // Pixels as 0xAARRGGBB with straight (not premultiplied) alpha, row by row.
    std::vector<std::uint32_t> read(int x, int y, int width, int height) const;
    void write(int x, int y, int width, int height, const std::vector<std::uint32_t>& straight);

    std::string png() const;

private:
    int width_, height_;
    std::vector<std::uint32_t> pixels_;
};

// Decodes a PNG or JPEG file. Empty if the data is damaged or a side of the picture is longer than `largestSide` pixels.
std::optional<Bitmap> decodePicture(std::string_view data, int largestSide = 4096);

} // namespace rt
