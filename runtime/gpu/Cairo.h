#pragma once

#include "runtime/gpu/Bitmap.h"

#include <cairo.h>
#include <memory>
#include <vector>

// Cairo on our bitmaps; for the drawing code of the runtime only.
namespace rt::ink {

template <auto release>
struct Release {
    template <class T>
    void operator()(T* object) const {
        release(object);
    }
};
using Surface = std::unique_ptr<cairo_surface_t, Release<cairo_surface_destroy>>;
using Context = std::unique_ptr<cairo_t, Release<cairo_destroy>>;
using Pattern = std::unique_ptr<cairo_pattern_t, Release<cairo_pattern_destroy>>;

// A surface on the bitmap's own pixels. It must go before the bitmap does, and before its pixels are read.
Surface surfaceOf(const Bitmap& bitmap);
// Draws on the bitmap; empty when its size is beyond cairo.
Context contextOn(Bitmap& bitmap);

inline cairo_matrix_t cairoMatrix(const Matrix& m) { return {m.a, m.b, m.c, m.d, m.tx, m.ty}; }
inline void setColor(cairo_t* cr, Color color, double alpha = 1) {
    cairo_set_source_rgba(cr, double(color >> 16 & 255) / 255, double(color >> 8 & 255) / 255, double(color & 255) / 255, alpha);
}

// Softens `channels` interleaved numbers for each pixel. Blurs are given as designers give them for glows: the letters spread by
// about this much to each side.
constexpr double blurToSigma = 0.41;
void blur(std::vector<float>& plane, int width, int height, int channels, double blurX, double blurY);

} // namespace rt::ink
