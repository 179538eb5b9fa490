#include "runtime/gpu/Bitmap.h"

#include "runtime/data/Log.h"
#include "runtime/gpu/Cairo.h"

#include <algorithm>
#include <cmath>
#include <gdk-pixbuf/gdk-pixbuf.h>
#include <numbers>
#include <stdexcept>

namespace rt {

namespace {

constexpr int largestCairoSide = 32767;

std::uint32_t premultiplied(std::uint32_t straight) {
    const std::uint32_t a = straight >> 24;
    if (a == 255) return straight;
    const auto part = [&](int shift) { return ((straight >> shift & 255) * a + 127) / 255 << shift; };
    return a << 24 | part(16) | part(8) | part(0);
}

std::uint32_t unpremultiplied(std::uint32_t pixel) {
    const std::uint32_t a = pixel >> 24;
    if (a == 255 || a == 0) return a ? pixel : 0;
    const auto part = [&](int shift) { return std::min(255U, ((pixel >> shift & 255) * 255 + a / 2) / a) << shift; };
    return a << 24 | part(16) | part(8) | part(0);
}

} // namespace

ink::Surface ink::surfaceOf(const Bitmap& bitmap) {
    // Cairo requires a non-const pointer, even if it only reads the pixels.
    auto* pixels = reinterpret_cast<unsigned char*>(const_cast<std::uint32_t*>(bitmap.pixels()));
    return Surface(
        cairo_image_surface_create_for_data(pixels, CAIRO_FORMAT_ARGB32, bitmap.width(), bitmap.height(), bitmap.width() * 4));
}

ink::Context ink::contextOn(Bitmap& bitmap) {
    const Surface surface = surfaceOf(bitmap);
    return Context(cairo_create(surface.get())); // the context keeps the surface alive
}

Bitmap::Bitmap(int width, int height)
    : width_(std::clamp(width, 0, largestCairoSide)), height_(std::clamp(height, 0, largestCairoSide)),
      pixels_(std::size_t(width_) * std::size_t(height_)) {}

void Bitmap::fill(Color color, double alpha) {
    const auto a = std::uint32_t(std::lround(std::clamp(alpha, 0.0, 1.0) * 255));
    std::fill(pixels_.begin(), pixels_.end(), premultiplied(a << 24 | (color & 0xffffff)));
}

void Bitmap::fillRect(const Rect& area, Color color, double alpha) {
    const auto cr = ink::contextOn(*this);
    ink::setColor(cr.get(), color, alpha);
    cairo_rectangle(cr.get(), area.x, area.y, area.width, area.height);
    cairo_fill(cr.get());
}

void Bitmap::fillCircle(Point centre, double radius, Color color, double alpha) {
    const auto cr = ink::contextOn(*this);
    ink::setColor(cr.get(), color, alpha);
    cairo_arc(cr.get(), centre.x, centre.y, radius, 0, 2 * std::numbers::pi);
    cairo_fill(cr.get());
}

void Bitmap::fillRoundRect(const Rect& area, double radius, Color color, double alpha) {
    constexpr double quarter = std::numbers::pi / 2;
    const double r = std::clamp(radius, 0.0, std::min(area.width, area.height) / 2);
    const auto cr = ink::contextOn(*this);
    ink::setColor(cr.get(), color, alpha);
    cairo_arc(cr.get(), area.right() - r, area.top() + r, r, -quarter, 0);
    cairo_arc(cr.get(), area.right() - r, area.bottom() - r, r, 0, quarter);
    cairo_arc(cr.get(), area.left() + r, area.bottom() - r, r, quarter, 2 * quarter);
    cairo_arc(cr.get(), area.left() + r, area.top() + r, r, 2 * quarter, 3 * quarter);
    cairo_close_path(cr.get());
    cairo_fill(cr.get());
}

namespace {

void paintOn(Bitmap& target, const Bitmap& source, const Matrix& place, bool smooth, double alpha, cairo_operator_t mode) {
    const auto cr = ink::contextOn(target);
    const auto surface = ink::surfaceOf(source);
    const cairo_matrix_t matrix = ink::cairoMatrix(place);
    if (place.a * place.d - place.b * place.c == 0) return; // the scale is 0: nothing is visible, and cairo would report an error
    cairo_transform(cr.get(), &matrix);
    cairo_set_source_surface(cr.get(), surface.get(), 0, 0);
    cairo_pattern_set_filter(cairo_get_source(cr.get()), smooth ? CAIRO_FILTER_GOOD : CAIRO_FILTER_NEAREST);
    cairo_set_operator(cr.get(), mode);
    cairo_paint_with_alpha(cr.get(), alpha);
}

} // namespace

void Bitmap::draw(const Bitmap& source, const Matrix& place, bool smooth, double alpha) {
    if (&source == this) return draw(Bitmap(source), place, smooth, alpha);
    paintOn(*this, source, place, smooth, alpha, CAIRO_OPERATOR_OVER);
}

void Bitmap::erase(const Bitmap& shape, const Matrix& place) {
    if (&shape == this) return clear();
    paintOn(*this, shape, place, true, 1, CAIRO_OPERATOR_DEST_OUT);
}

void Bitmap::clear() { std::fill(pixels_.begin(), pixels_.end(), 0); }

bool Bitmap::isTransparent() const {
    return std::all_of(pixels_.begin(), pixels_.end(), [](std::uint32_t pixel) { return pixel == 0; });
}

std::vector<std::uint32_t> Bitmap::readPixels(int x, int y, int width, int height) const {
    std::vector<std::uint32_t> straight(std::size_t(std::max(width, 0)) * std::size_t(std::max(height, 0)));
    for (int row = std::max(0, -y); row < std::min(height, height_ - y); ++row)
        for (int column = std::max(0, -x); column < std::min(width, width_ - x); ++column)
            straight[std::size_t(row) * width + column] = unpremultiplied(pixels_[std::size_t(y + row) * width_ + x + column]);
    return straight;
}

void Bitmap::writePixels(int x, int y, int width, int height, const std::vector<std::uint32_t>& straight) {
    if (width <= 0 || std::size_t(width) * std::size_t(std::max(height, 0)) > straight.size()) return;
    for (int row = std::max(0, -y); row < std::min(height, height_ - y); ++row)
        for (int column = std::max(0, -x); column < std::min(width, width_ - x); ++column)
            pixels_[std::size_t(y + row) * width_ + x + column] = premultiplied(straight[std::size_t(row) * width + column]);
}

std::string Bitmap::png() const {
    std::string bytes;
    const auto append = [](void* into, const unsigned char* data, unsigned length) {
        static_cast<std::string*>(into)->append(reinterpret_cast<const char*>(data), length);
        return CAIRO_STATUS_SUCCESS;
    };
    const auto surface = ink::surfaceOf(*this);
    cairo_surface_write_to_png_stream(surface.get(), append, &bytes);
    return bytes;
}

namespace {

// A moving average over `wholeRadius` pixels on each side. `edgeWeight` is the rest of the radius, for example 0.3 if the radius
// is 2.3. It is the weight of one more pixel on each side, so that an animated blur changes smoothly.
struct AverageWindow {
    explicit AverageWindow(double radius)
        : wholeRadius(int(radius)), edgeWeight(float(radius - wholeRadius)), weight(1 / float(2 * radius + 1)) {}
    int wholeRadius;
    float edgeWeight, weight;
};

void averageHorizontally(float* line, int count, int step, const AverageWindow& window, std::vector<float>& buffer) {
    const int margin = window.wholeRadius + 1;
    buffer.assign(std::size_t(count + 2 * margin), 0);
    float* here = buffer.data() + margin;
    for (int i = 0; i < count; ++i) here[i] = line[i * step];
    float sum = 0;
    for (int i = 0; i < window.wholeRadius; ++i) sum += here[std::min(i, count)];
    for (int i = 0; i < count; ++i, ++here, line += step) {
        sum += here[window.wholeRadius];
        *line = (sum + window.edgeWeight * (here[-margin] + here[margin])) * window.weight;
        sum -= here[-window.wholeRadius];
    }
}

// Averages each pixel with the pixels above and below it. Works row by row, because the pixels are stored in rows.
void averageVertically(float* plane, int rows, std::ptrdiff_t row, const AverageWindow& window, std::vector<float>& buffer) {
    const std::ptrdiff_t margin = (window.wholeRadius + 1) * row, near = window.wholeRadius * row;
    buffer.assign(std::size_t(row * (rows + 1) + 2 * margin), 0);
    float* const sum = buffer.data();
    float* here = sum + row + margin;
    std::copy_n(plane, row * rows, here);
    for (int y = 0; y < std::min(window.wholeRadius, rows); ++y)
        for (std::ptrdiff_t x = 0; x < row; ++x) sum[x] += here[y * row + x];
    for (int y = 0; y < rows; ++y, here += row, plane += row)
        for (std::ptrdiff_t x = 0; x < row; ++x) {
            const float all = sum[x] + here[x + near];
            plane[x] = (all + window.edgeWeight * (here[x - margin] + here[x + margin])) * window.weight;
            sum[x] = all - here[x - near];
        }
}

} // namespace

void ink::blur(std::vector<float>& plane, int width, int height, int channels, double blurX, double blurY) {
    if (width <= 0 || height <= 0) return;
    // Applying a moving average three times gives nearly the same result as a Gaussian blur, but takes the same time for every
    // radius.
    const auto radius = [](double blur) {
        const double sigma = blur * blurToSigma;
        return (std::sqrt(1 + 4 * sigma * sigma) - 1) / 2;
    };
    const AverageWindow across(radius(blurX)), down(radius(blurY));
    const std::ptrdiff_t row = std::ptrdiff_t(width) * channels;
    std::vector<float> buffer;
    for (int pass = 0; pass < 3; ++pass) {
        for (int y = 0; y < height && blurX > 0; ++y)
            for (int channel = 0; channel < channels; ++channel)
                averageHorizontally(plane.data() + y * row + channel, width, channels, across, buffer);
        if (blurY > 0) averageVertically(plane.data(), height, row, down, buffer);
    }
}

void Bitmap::blur(double radiusX, double radiusY) {
    std::vector<float> plane(pixels_.size() * 4);
    for (std::size_t i = 0; i < plane.size(); ++i) plane[i] = float(pixels_[i / 4] >> i % 4 * 8 & 255);
    ink::blur(plane, width_, height_, 4, radiusX, radiusY);
    for (std::size_t i = 0; i < pixels_.size(); ++i) {
        const auto part = [&](std::size_t k) { return std::uint32_t(std::min(plane[i * 4 + k] + 0.5F, 255.0F)) << k * 8; };
        pixels_[i] = part(0) | part(1) | part(2) | part(3);
    }
}

namespace {

struct DecodeError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Must be called before the pixels are decompressed. Otherwise a small file could make the decoder allocate gigabytes of memory.
void throwIfTooLarge(std::uint32_t width, std::uint32_t height, int largestSide) {
    if (width > std::uint32_t(largestSide) || height > std::uint32_t(largestSide))
        throw DecodeError(fmt::format("a side is longer than {} pixels", largestSide));
}

Bitmap decodePng(std::string_view data, int largestSide) {
    constexpr std::size_t sizeAt = 16;
    if (data.size() < sizeAt + 8) throw DecodeError("it is truncated");
    if (data.substr(sizeAt - 4, 4) != "IHDR") throw DecodeError("it does not begin with the IHDR chunk");
    const auto number = [&](std::size_t at) {
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < 4; ++i) value = value << 8 | std::uint8_t(data[at + i]);
        return value;
    };
    throwIfTooLarge(number(sizeAt), number(sizeAt + 4), largestSide);

    const auto read = [](void* from, unsigned char* to, unsigned length) {
        auto& rest = *static_cast<std::string_view*>(from);
        if (rest.size() < length) return CAIRO_STATUS_READ_ERROR;
        std::copy_n(rest.begin(), length, to);
        rest.remove_prefix(length);
        return CAIRO_STATUS_SUCCESS;
    };
    const ink::Surface surface(cairo_image_surface_create_from_png_stream(read, &data));
    if (const auto status = cairo_surface_status(surface.get())) throw DecodeError(cairo_status_to_string(status));
    Bitmap bitmap(cairo_image_surface_get_width(surface.get()), cairo_image_surface_get_height(surface.get()));
    const ink::Context cr = ink::contextOn(bitmap); // drawing the picture converts its pixels to the format of Bitmap
    cairo_set_source_surface(cr.get(), surface.get(), 0, 0);
    cairo_set_operator(cr.get(), CAIRO_OPERATOR_SOURCE);
    cairo_paint(cr.get());
    return bitmap;
}

Bitmap decodeJpeg(std::string_view data, int largestSide) {
    // Look for the end marker, because the JPEG loader accepts a truncated file and fills the missing part of the picture with
    // grey. Start at the last pixel data, because an embedded thumbnail has an end marker of its own.
    if (data.find("\xff\xd9", data.rfind("\xff\xda")) == std::string_view::npos) throw DecodeError("it is truncated");
    GError* error = nullptr;
    const std::unique_ptr<GdkPixbufLoader, ink::Release<g_object_unref>> loader(gdk_pixbuf_loader_new_with_type("jpeg", &error));
    struct Limit {
        int maxSide, foundSide;
    } limit{largestSide, 0};
    const auto sizeKnown = +[](GdkPixbufLoader* from, int width, int height, Limit* sides) {
        sides->foundSide = std::max(width, height);
        if (sides->foundSide > sides->maxSide) gdk_pixbuf_loader_set_size(from, 0, 0); // a size of 0 makes the loader stop
    };
    bool read = bool(loader);
    if (loader) {
        g_signal_connect(loader.get(), "size-prepared", G_CALLBACK(sizeKnown), &limit);
        read = gdk_pixbuf_loader_write(loader.get(), reinterpret_cast<const guchar*>(data.data()), data.size(), &error);
        read = gdk_pixbuf_loader_close(loader.get(), read ? &error : nullptr) && read;
    }
    const std::string reason = error ? error->message : "it contains no pixels";
    g_clear_error(&error);
    const GdkPixbuf* pixbuf = read ? gdk_pixbuf_loader_get_pixbuf(loader.get()) : nullptr;
    throwIfTooLarge(std::uint32_t(limit.foundSide), 0, largestSide);
    if (!pixbuf) throw DecodeError(reason);

    Bitmap bitmap(gdk_pixbuf_get_width(pixbuf), gdk_pixbuf_get_height(pixbuf));
    const int channels = gdk_pixbuf_get_n_channels(pixbuf), stride = gdk_pixbuf_get_rowstride(pixbuf);
    const guchar* rows = gdk_pixbuf_read_pixels(pixbuf);
    std::uint32_t* pixel = bitmap.pixels();
    for (int y = 0; y < bitmap.height(); ++y)
        for (int x = 0; x < bitmap.width(); ++x) {
            const guchar* p = rows + std::ptrdiff_t(y) * stride + std::ptrdiff_t(x) * channels;
            *pixel++ = 0xff000000 | std::uint32_t(p[0]) << 16 | std::uint32_t(p[1]) << 8 | p[2];
        }
    return bitmap;
}

} // namespace

std::optional<Bitmap> decodePicture(std::string_view data, int largestSide) {
    try {
        if (data.starts_with("\x89PNG")) return decodePng(data, largestSide);
        if (data.starts_with("\xff\xd8")) return decodeJpeg(data, largestSide);
        throw DecodeError("neither PNG nor JPEG");
    } catch (const DecodeError& refusal) {
        log::warn("A picture could not be decoded: {}", refusal.what());
        return {};
    }
}

} // namespace rt
