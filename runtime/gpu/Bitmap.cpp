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
    const std::uint32_t alpha = straight >> 24;
    if (alpha == 255) return straight;
    const auto channel = [&](int shift) { return ((straight >> shift & 255) * alpha + 127) / 255 << shift; };
    return alpha << 24 | channel(16) | channel(8) | channel(0);
}

std::uint32_t unpremultiplied(std::uint32_t pixel) {
    const std::uint32_t alpha = pixel >> 24;
    if (alpha == 255) return pixel;
    if (alpha == 0) return 0;
    const auto channel = [&](int shift) { return std::min(255U, ((pixel >> shift & 255) * 255 + alpha / 2) / alpha) << shift; };
    return alpha << 24 | channel(16) | channel(8) | channel(0);
}

} // namespace

ink::CairoSurface ink::surfaceOf(const Bitmap& bitmap) {
    // Cairo requires a non-const pointer, even if it only reads the pixels.
    auto* pixels = reinterpret_cast<unsigned char*>(const_cast<std::uint32_t*>(bitmap.pixels()));
    return CairoSurface(
        cairo_image_surface_create_for_data(pixels, CAIRO_FORMAT_ARGB32, bitmap.width(), bitmap.height(), bitmap.width() * 4));
}

ink::Context ink::contextOn(Bitmap& bitmap) {
    const CairoSurface surface = surfaceOf(bitmap);
    return Context(cairo_create(surface.get())); // the context keeps the surface alive
}

Bitmap::Bitmap(int width, int height)
    : width_(std::clamp(width, 0, largestCairoSide)), height_(std::clamp(height, 0, largestCairoSide)),
      pixels_(std::size_t(width_) * std::size_t(height_)) {}

void Bitmap::fill(Color color, double alpha) {
    const auto alphaByte = std::uint32_t(std::lround(std::clamp(alpha, 0.0, 1.0) * 255));
    std::fill(pixels_.begin(), pixels_.end(), premultiplied(alphaByte << 24 | (color & 0xffffff)));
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

// Fills a rectangle with round corners. `radius` is the radius of the corners.
void Bitmap::fillRoundRect(const Rect& area, double radius, Color color, double alpha) {
    constexpr double quarter = std::numbers::pi / 2;
    const double r = std::clamp(radius, 0.0, std::min(area.width, area.height) / 2); // at most half of the shorter side
    const auto cr = ink::contextOn(*this);
    ink::setColor(cr.get(), color, alpha);

    // Draw a quarter of a circle at each corner, clockwise from the upper right corner. Cairo connects them with straight lines.
    // The angles are clockwise too, and 0 points to the right.
    cairo_arc(cr.get(), area.right() - r, area.top() + r, r, -quarter, 0);
    cairo_arc(cr.get(), area.right() - r, area.bottom() - r, r, 0, quarter);
    cairo_arc(cr.get(), area.left() + r, area.bottom() - r, r, quarter, 2 * quarter);
    cairo_arc(cr.get(), area.left() + r, area.top() + r, r, 2 * quarter, 3 * quarter);

    cairo_close_path(cr.get());
    cairo_fill(cr.get());
}

namespace {

// Draws the bitmap `source` on the bitmap `target`.
// - place: the position, scale and rotation of `source` on `target`
// - filter: how cairo calculates the pixels if the size changes
// - mode: how cairo combines the new pixels with the old pixels
void paintOn(Bitmap& target, const Bitmap& source, const Matrix& place, cairo_filter_t filter, cairo_operator_t mode) {
    if (place.isSingular()) return; // the scale is 0: nothing is visible, and cairo would report an error
    const auto cr = ink::contextOn(target);
    const auto surface = ink::surfaceOf(source);
    const cairo_matrix_t matrix = ink::cairoMatrix(place);
    cairo_transform(cr.get(), &matrix);
    cairo_set_source_surface(cr.get(), surface.get(), 0, 0);
    cairo_pattern_set_filter(cairo_get_source(cr.get()), filter);
    cairo_set_operator(cr.get(), mode);
    cairo_paint(cr.get());
}

} // namespace

void Bitmap::draw(const Bitmap& source, const Matrix& place) {
    if (&source == this) return draw(Bitmap(source), place); // a copy, because cairo cannot read and write the same pixels
    paintOn(*this, source, place, CAIRO_FILTER_GOOD, CAIRO_OPERATOR_OVER);
}

void Bitmap::drawUnsmoothed(const Bitmap& source, const Matrix& place) {
    paintOn(*this, source, place, CAIRO_FILTER_NEAREST, CAIRO_OPERATOR_OVER);
}

void Bitmap::erase(const Bitmap& shape, const Matrix& place) {
    if (&shape == this) return clear();
    paintOn(*this, shape, place, CAIRO_FILTER_GOOD, CAIRO_OPERATOR_DEST_OUT);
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

// Returns the picture as the content of a PNG file.
std::string Bitmap::png() const {
    std::string bytes;

    // Cairo calls this function for each finished piece of the file. `output` is the pointer to `bytes` that is passed to cairo
    // below.
    const auto append = [](void* output, const unsigned char* data, unsigned length) {
        static_cast<std::string*>(output)->append(reinterpret_cast<const char*>(data), length);
        return CAIRO_STATUS_SUCCESS;
    };

    const auto surface = ink::surfaceOf(*this);
    cairo_surface_write_to_png_stream(surface.get(), append, &bytes);
    return bytes;
}

namespace {

// Calculates the average of a value and its neighbours, `radiusInWholePixels` neighbours on each side. `edgeWeight` is the rest
// of the radius, for example 0.3 if the radius is 2.3. It is the weight of one more neighbour on each side, so that an animated
// blur changes smoothly.
struct AverageWindow {
    explicit AverageWindow(double radius)
        : radiusInWholePixels(int(radius)), edgeWeight(float(radius - radiusInWholePixels)), weight(1 / float(2 * radius + 1)) {}
    // `sum` is the sum of the value and its neighbours. `before` and `after` are the two values next to these neighbours.
    float average(float sum, float before, float after) const { return (sum + edgeWeight * (before + after)) * weight; }
    int radiusInWholePixels;
    float edgeWeight, weight;
};

// Memory for the following two functions. Using it again for each row saves time.
struct BlurBuffers {
    std::vector<float> pixelValues, columnSums;
};

// Blurs one row of a picture: replaces each of its `count` values by the average of this value and its neighbours on the left and
// right. `step` is the distance between two values in memory.
//
// The values that belong to an average are called the window. For example, with a radius of 2, the window for value 10 contains
// the values 8 to 12.
void averageHorizontally(float* row, int count, int step, const AverageWindow& window, BlurBuffers& buffers) {
    // Read the values from a copy, because `row` is overwritten. The copy has zeros on both sides, because the window extends
    // beyond the ends of the row. So `values[-1]` is allowed and is 0.
    const int radius = window.radiusInWholePixels, margin = radius + 1;
    buffers.pixelValues.assign(std::size_t(count + 2 * margin), 0);
    float* const values = buffers.pixelValues.data() + margin;
    for (int i = 0; i < count; ++i) values[i] = row[i * step];

    // Begin with the sum of the window for value 0. The values on its left are 0.
    float sum = 0;
    for (int i = 0; i <= radius; ++i) sum += values[i];

    // Go through the row. After each value, the window moves to the right: the first value leaves it, and the next value enters.
    for (int i = 0; i < count; ++i) {
        const float first = values[i - radius], previous = values[i - radius - 1], next = values[i + radius + 1];
        row[i * step] = window.average(sum, previous, next); // `previous` and `next` have the weight `window.edgeWeight`
        sum = sum - first + next;
    }
}

// Blurs a picture vertically: replaces each value by the average of this value and its neighbours above and below. All columns
// are handled at the same time, row by row, because this is faster than column by column.
//
// To be fast, this function keeps the sum of each column, and only updates it from row to row. For example, with a radius of 2,
// the sum for row 10 contains the rows 8 to 12. For row 11, it subtracts row 8 and adds row 13.
void averageVertically(float* plane, int rowCount, std::ptrdiff_t rowLength, const AverageWindow& window, BlurBuffers& buffers) {
    // Read the values from a copy, because `plane` is overwritten. The copy has empty rows above and below, because the first and
    // the last rows of the picture need neighbours too.
    const int radius = window.radiusInWholePixels, emptyRows = radius + 1;
    buffers.pixelValues.assign(std::size_t(rowLength * (rowCount + 2 * emptyRows)), 0);
    float* const row0 = buffers.pixelValues.data() + emptyRows * rowLength;
    std::copy_n(plane, rowLength * rowCount, row0);
    const auto rowAt = [&](int y) -> const float* { return row0 + y * rowLength; }; // `y` may be negative

    // Calculate the sums for row 0. The rows above it are empty.
    buffers.columnSums.assign(std::size_t(rowLength), 0);
    float* const sums = buffers.columnSums.data();
    for (int y = 0; y <= radius; ++y)
        for (std::ptrdiff_t x = 0; x < rowLength; ++x) sums[x] += rowAt(y)[x];

    for (int y = 0; y < rowCount; ++y) {
        // `sums` contains the rows from `first` to the row before `next`. The radius can lie between two whole numbers, for
        // example 2.3. Then the average also contains a part of the rows `previous` and `next`.
        const float* const previous = rowAt(y - radius - 1);
        const float* const first = rowAt(y - radius);
        const float* const next = rowAt(y + radius + 1);
        float* const averages = plane + y * rowLength;
        for (std::ptrdiff_t x = 0; x < rowLength; ++x) {
            const float sum = sums[x];
            averages[x] = window.average(sum, previous[x], next[x]);
            sums[x] = sum - first[x] + next[x]; // the sum for the next row
        }
    }
}

// Returns the radius for which three moving averages look nearly the same as a Gaussian blur.
double radiusForBlur(double blur) {
    const double sigma = blur * ink::sigmaPerBlurPixel; // the standard deviation of the Gaussian blur
    // Three moving averages with the radius r have the standard deviation sqrt(r * r + r). This is the r for `sigma`.
    return (std::sqrt(1 + 4 * sigma * sigma) - 1) / 2;
}

} // namespace

// Blurs a picture, for example to make a shadow. `plane` contains `channels` values for each pixel. `blurX` and `blurY` are
// roughly the number of pixels by which a shape grows on each side.
void ink::blur(std::vector<float>& plane, int width, int height, int channels, double blurX, double blurY) {
    if (width <= 0 || height <= 0) return;
    const AverageWindow windowX(radiusForBlur(blurX)),
        windowY(radiusForBlur(blurY)); // how many neighbours have an influence
    const std::ptrdiff_t rowLength = std::ptrdiff_t(width) * channels;
    BlurBuffers buffers;

    // Replace each value by the average of its neighbours, first in its row, and then in its column. Do this three times. This
    // looks nearly the same as the usual method, a Gaussian blur, but is also fast for a strong blur.
    for (int pass = 0; pass < 3; ++pass) {
        for (int y = 0; y < height && blurX > 0; ++y)
            for (int channel = 0; channel < channels; ++channel)
                averageHorizontally(plane.data() + y * rowLength + channel, width, channels, windowX, buffers);
        if (blurY > 0) averageVertically(plane.data(), height, rowLength, windowY, buffers);
    }
}

// Blurs the picture, for example to give the tutorial's dark overlay soft edges. The larger a radius (in pixels), the stronger
// the blur in this direction.
void Bitmap::blur(double radiusX, double radiusY) {
    // Split each pixel into blue, green, red and alpha, because these four channels are blurred separately.
    constexpr std::size_t channels = 4; // channel 0 is in the lowest 8 bits of a pixel
    std::vector<float> plane(pixels_.size() * channels);
    for (std::size_t i = 0; i < pixels_.size(); ++i)
        for (std::size_t channel = 0; channel < channels; ++channel)
            plane[i * channels + channel] = float(pixels_[i] >> channel * 8 & 255);

    ink::blur(plane, width_, height_, channels, radiusX, radiusY);

    // Put the channels of each pixel together again. "+ 0.5" rounds them to whole numbers.
    for (std::size_t i = 0; i < pixels_.size(); ++i) {
        const auto blurred = [&](std::size_t channel) {
            return std::uint32_t(std::min(plane[i * channels + channel] + 0.5F, 255.0F)) << channel * 8;
        };
        pixels_[i] = blurred(0) | blurred(1) | blurred(2) | blurred(3);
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

// Decodes a PNG file. Throws a DecodeError if the file is damaged, or if a side of the picture is longer than `largestSide`
// pixels.
Bitmap decodePng(std::string_view data, int largestSide) {
    // Read the size of the picture, and check it before the pixels are decoded. These constants are positions in the file.
    constexpr std::size_t chunkName = 12, widthPosition = 16, heightPosition = 20, headerEnd = 24;
    if (data.size() < headerEnd) throw DecodeError("it is truncated");
    if (data.substr(chunkName, 4) != "IHDR") throw DecodeError("it does not begin with the IHDR chunk");
    const auto numberAt = [&](std::size_t position) { // 4 bytes, the highest first
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < 4; ++i) value = value << 8 | std::uint8_t(data[position + i]);
        return value;
    };
    throwIfTooLarge(numberAt(widthPosition), numberAt(heightPosition), largestSide);

    // Let cairo decode the file. Cairo calls the function `read` whenever it needs the next bytes. `input` is the pointer to
    // `data` that is passed to cairo below.
    const auto read = [](void* input, unsigned char* output, unsigned length) {
        auto& unreadData = *static_cast<std::string_view*>(input);
        if (unreadData.size() < length) return CAIRO_STATUS_READ_ERROR;
        std::copy_n(unreadData.begin(), length, output);
        unreadData.remove_prefix(length);
        return CAIRO_STATUS_SUCCESS;
    };
    const ink::CairoSurface surface(cairo_image_surface_create_from_png_stream(read, &data));
    if (const auto status = cairo_surface_status(surface.get())) throw DecodeError(cairo_status_to_string(status));

    // Copy the picture to a Bitmap. Cairo may use another format for the pixels, and drawing converts them.
    Bitmap bitmap(cairo_image_surface_get_width(surface.get()), cairo_image_surface_get_height(surface.get()));
    const ink::Context cr = ink::contextOn(bitmap);
    cairo_set_source_surface(cr.get(), surface.get(), 0, 0);
    cairo_set_operator(cr.get(), CAIRO_OPERATOR_SOURCE); // copies the pixels without blending
    cairo_paint(cr.get());
    return bitmap;
}

// Converts a decoded JPEG picture to a Bitmap. GdkPixbuf is the library that decodes JPEG files.
Bitmap bitmapOf(const GdkPixbuf* pixbuf) {
    Bitmap bitmap(gdk_pixbuf_get_width(pixbuf), gdk_pixbuf_get_height(pixbuf));
    const int channels = gdk_pixbuf_get_n_channels(pixbuf), bytesPerRow = gdk_pixbuf_get_rowstride(pixbuf);
    const guchar* bytes = gdk_pixbuf_read_pixels(pixbuf);

    // Go through all pixels, row by row. Red, green and blue have one byte each. JPEG pictures are always opaque.
    std::uint32_t* pixel = bitmap.pixels();
    for (int y = 0; y < bitmap.height(); ++y)
        for (int x = 0; x < bitmap.width(); ++x) {
            const guchar* rgb = bytes + std::ptrdiff_t(y) * bytesPerRow + std::ptrdiff_t(x) * channels;
            *pixel++ = 0xff000000 | std::uint32_t(rgb[0]) << 16 | std::uint32_t(rgb[1]) << 8 | rgb[2];
        }
    return bitmap;
}

struct JpegSize {
    int maxSide, width, height;
};

// The JPEG loader calls this function before it decompresses the pixels.
void onJpegSizeKnown(GdkPixbufLoader* loader, int width, int height, JpegSize* size) {
    size->width = width;
    size->height = height;
    const bool isTooLarge = std::max(width, height) > size->maxSide;
    if (isTooLarge) gdk_pixbuf_loader_set_size(loader, 0, 0); // a size of 0 makes the loader stop
}

// Decodes a JPEG file. Throws a DecodeError if the file is damaged, or if a side of the picture is longer than `largestSide`
// pixels.
Bitmap decodeJpeg(std::string_view data, int largestSide) {
    // Check that the file is complete, because the JPEG loader accepts truncated files. In a complete file, an end marker follows
    // the last pixel data. An embedded thumbnail has its own end marker, but this comes earlier.
    constexpr std::string_view pixelDataMarker = "\xff\xda", endMarker = "\xff\xd9";
    const std::size_t lastPixelData = data.rfind(pixelDataMarker);
    if (data.find(endMarker, lastPixelData) == data.npos) throw DecodeError("it is truncated");

    // Create the loader. If a function of the loader fails, it stores the reason in `error`.
    g_autoptr(GError) error = nullptr; // g_autoptr frees the error at the end
    const std::unique_ptr<GdkPixbufLoader, ink::Release<g_object_unref>> loader(gdk_pixbuf_loader_new_with_type("jpeg", &error));
    if (!loader) throw DecodeError(error->message);

    // Decode the file. As soon as the loader knows the size of the picture, it calls onJpegSizeKnown(). This function stores the
    // size in `jpegSize`, and stops the loader if the picture is too large.
    JpegSize jpegSize{largestSide, 0, 0};
    g_signal_connect(loader.get(), "size-prepared", G_CALLBACK(onJpegSizeKnown), &jpegSize);
    const auto* bytes = reinterpret_cast<const guchar*>(data.data());
    const bool isDecoded = gdk_pixbuf_loader_write(loader.get(), bytes, data.size(), &error) && // closes the loader if it fails
                           gdk_pixbuf_loader_close(loader.get(), &error);

    // Throw an error if the picture is too large or damaged.
    throwIfTooLarge(std::uint32_t(jpegSize.width), std::uint32_t(jpegSize.height), largestSide);
    const GdkPixbuf* picture = isDecoded ? gdk_pixbuf_loader_get_pixbuf(loader.get()) : nullptr;
    if (!picture) throw DecodeError(error ? error->message : "it contains no pixels");
    return bitmapOf(picture);
}

} // namespace

// Decodes a PNG or JPEG file, for example the photo of a friend. Returns no value if the file is damaged, or if a side of the
// picture is longer than `largestSide` pixels.
std::optional<Bitmap> decodePicture(std::string_view data, int largestSide) {
    try {
        // The first bytes of the file show its format.
        if (data.starts_with("\x89PNG")) return decodePng(data, largestSide);
        if (data.starts_with("\xff\xd8")) return decodeJpeg(data, largestSide);
        throw DecodeError("neither PNG nor JPEG");
    } catch (const DecodeError& error) {
        log::warn("A picture could not be decoded: {}", error.what());
        return {};
    }
}

} // namespace rt
