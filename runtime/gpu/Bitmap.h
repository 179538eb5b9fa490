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
    Bitmap(int width, int height); // transparent
    int width() const { return width_; }
    int height() const { return height_; }
    std::uint32_t* pixels() { return pixels_.data(); }
    const std::uint32_t* pixels() const { return pixels_.data(); }

    void fill(Color color, double alpha = 1);
    void fillRect(const Rect& area, Color color, double alpha = 1);
    void fillCircle(Point centre, double radius, Color color, double alpha = 1);
    void fillRoundRect(const Rect& area, double radius, Color color, double alpha = 1);
    void erase(const Bitmap& shape, const Matrix& place = {}); // takes away where the shape is
    void draw(const Bitmap& source, const Matrix& place = {}, bool smooth = true, double alpha = 1);
    void blur(double radiusX, double radiusY);
    void clear();
    bool transparent() const; // no pixel differs from fully transparent

    // Straight alpha, 0xAARRGGBB, row by row; the form in which pictures are stored.
    std::vector<std::uint32_t> read(int x, int y, int width, int height) const;
    void write(int x, int y, int width, int height, const std::vector<std::uint32_t>& straight);

    std::string png() const;

private:
    int width_, height_;
    std::vector<std::uint32_t> pixels_;
};

// PNG or JPEG; none for damaged data and for pictures with a side above the limit.
std::optional<Bitmap> decodePicture(std::string_view data, int largestSide = 4096);

} // namespace rt
