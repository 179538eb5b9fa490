#pragma once

#include "runtime/gpu/Bitmap.h"

#include <cairo.h>
#include <memory>
#include <vector>

// Helpers for drawing on bitmaps with cairo. Use them only in the runtime's drawing code.
namespace rt::ink {

template <auto release>
struct Release {
    template <class T>
    void operator()(T* object) const {
        release(object);
    }
};
using CairoSurface = std::unique_ptr<cairo_surface_t, Release<cairo_surface_destroy>>;
using Context = std::unique_ptr<cairo_t, Release<cairo_destroy>>;
using Pattern = std::unique_ptr<cairo_pattern_t, Release<cairo_pattern_destroy>>;

// These functions return a cairo surface or context that uses the bitmap's pixels. Destroy the surface or context before you read
// the pixels.
CairoSurface surfaceOf(const Bitmap& bitmap);
Context contextOn(Bitmap& bitmap);

inline cairo_matrix_t cairoMatrix(const Matrix& m) { return {m.a, m.b, m.c, m.d, m.tx, m.ty}; }
inline void setColor(cairo_t* cr, Color color, double alpha = 1) {
    cairo_set_source_rgba(cr, double(color >> 16 & 255) / 255, double(color >> 8 & 255) / 255, double(color & 255) / 255, alpha);
}

constexpr double sigmaPerBlurPixel = 0.41; // converts `blurX` and `blurY` of blur() to the standard deviation of the blur
// Blurs a picture. `plane` contains `channels` values for each pixel. `blurX` and `blurY` are roughly the number of pixels by
// which a shape grows on each side.
void blur(std::vector<float>& plane, int width, int height, int channels, double blurX, double blurY);

} // namespace rt::ink
