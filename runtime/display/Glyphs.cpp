#include "runtime/display/Glyphs.h"

#include "runtime/gpu/Cairo.h"

#include <algorithm>
#include <cmath>

namespace rt {

namespace {

constexpr std::size_t mostBytes = std::size_t(8) << 20;

Glyphs::Mask shape(cairo_scaled_font_t* font, unsigned long letter, double scale, double stroke, int phase) {
    const auto prepare = [&](cairo_surface_t* surface) {
        ink::Context cr(cairo_create(surface));
        cairo_matrix_t matrix;
        cairo_scaled_font_get_font_matrix(font, &matrix);
        cairo_matrix_scale(&matrix, scale, scale);
        cairo_set_font_face(cr.get(), cairo_scaled_font_get_font_face(font));
        cairo_set_font_matrix(cr.get(), &matrix);
        const std::unique_ptr<cairo_font_options_t, ink::Release<cairo_font_options_destroy>> options(
            cairo_font_options_create());
        cairo_scaled_font_get_font_options(font, options.get());
        cairo_set_font_options(cr.get(), options.get());
        return cr;
    };
    const cairo_glyph_t glyph{letter, 0, 0};
    const ink::Surface nothing(cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1));
    cairo_text_extents_t area;
    cairo_glyph_extents(prepare(nothing.get()).get(), &glyph, 1, &area);

    Glyphs::Mask mask;
    if (!(area.width > 0) || !(area.height > 0)) return mask;
    const double shift = double(phase) / Glyphs::phases, rim = stroke / 2 + 1;
    mask.x = int(std::floor(area.x_bearing + shift - rim));
    mask.y = int(std::floor(area.y_bearing - rim));
    mask.width = int(std::ceil(area.x_bearing + area.width + shift + rim)) - mask.x;
    mask.height = int(std::ceil(area.y_bearing + area.height + rim)) - mask.y;
    const int stride = cairo_format_stride_for_width(CAIRO_FORMAT_A8, mask.width);
    std::vector<std::uint8_t> rows(std::size_t(stride) * std::size_t(mask.height));
    {
        const ink::Surface surface(
            cairo_image_surface_create_for_data(rows.data(), CAIRO_FORMAT_A8, mask.width, mask.height, stride));
        const ink::Context cr = prepare(surface.get());
        cairo_translate(cr.get(), shift - mask.x, -mask.y);
        cairo_glyph_path(cr.get(), &glyph, 1);
        if (stroke > 0) {
            cairo_set_line_join(cr.get(), CAIRO_LINE_JOIN_ROUND);
            cairo_set_line_width(cr.get(), stroke);
            cairo_stroke_preserve(cr.get());
        }
        cairo_fill(cr.get());
    }
    mask.coverage.resize(std::size_t(mask.width) * std::size_t(mask.height));
    for (int y = 0; y < mask.height; ++y)
        std::copy_n(rows.begin() + std::ptrdiff_t(y) * stride, mask.width,
                    mask.coverage.begin() + std::ptrdiff_t(y) * mask.width);
    return mask;
}

} // namespace

const Glyphs::Mask& Glyphs::find(cairo_scaled_font_t* font, unsigned long letter, double scale, double stroke, int phase) {
    const Key key{font, letter, float(scale), float(stroke), phase};
    if (const auto known = known_.find(key); known != known_.end()) return known->second.mask;
    if (bytes_ > mostBytes) known_.clear(), bytes_ = 0;
    Entry& entry = known_[key];
    entry.font.reset(cairo_scaled_font_reference(font));
    entry.mask = shape(font, letter, scale, stroke, phase);
    bytes_ += entry.mask.coverage.size() + sizeof(Entry);
    return entry.mask;
}

void Coverage::add(const Glyphs::Mask& mask, int x, int y) {
    x += mask.x, y += mask.y;
    for (int row = std::max(0, -y); row < std::min(mask.height, height - y); ++row) {
        const std::uint8_t* from = mask.coverage.data() + std::ptrdiff_t(row) * mask.width;
        std::uint8_t* to = pixels.data() + std::ptrdiff_t(y + row) * width + x;
        for (int column = std::max(0, -x); column < std::min(mask.width, width - x); ++column) {
            const unsigned there = to[column], more = from[column];
            to[column] = std::uint8_t(there + more - (there * more + 127) / 255);
        }
    }
}

} // namespace rt
