#include "runtime/display/GlyphCache.h"

#include "runtime/gpu/Cairo.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace rt {

namespace {

constexpr std::size_t maxCacheBytes = std::size_t(8) << 20;

// Keeps the gap between the parts of a letter open when a stroke makes the letter bolder, so that "!" does not look like "I".
void keepPartsApart(cairo_t* cr, double weight) {
    struct Part {
        double top = HUGE_VAL, bottom = -HUGE_VAL;
        std::vector<double*> yCoordinates;
    };
    std::vector<Part> parts;
    const std::unique_ptr<cairo_path_t, ink::Release<cairo_path_destroy>> path(cairo_copy_path(cr));
    for (int i = 0; i < path->num_data; i += path->data[i].header.length) {
        if (path->data[i].header.type == CAIRO_PATH_MOVE_TO) parts.emplace_back();
        for (int k = 1; k < path->data[i].header.length; ++k) {
            double& y = path->data[i + k].point.y;
            Part& part = parts.back();
            part.top = std::min(part.top, y);
            part.bottom = std::max(part.bottom, y);
            part.yCoordinates.push_back(&y);
        }
    }
    std::ranges::sort(parts, std::greater(), &Part::bottom);
    const double apart = GlyphCache::maxLetterDotShift * weight;
    double top = HUGE_VAL, tallest = 0, lift = 0;
    for (const Part& part : parts) {
        if (part.bottom < top) lift = std::clamp(weight + apart - (top - part.bottom), lift, apart);
        top = std::min(top, part.top);
        const double height = part.bottom - part.top;
        for (double* y : part.yCoordinates) *y -= height > tallest ? lift * (*y - part.top) / height : lift;
        tallest = std::max(tallest, height);
    }
    cairo_new_path(cr);
    cairo_append_path(cr, path.get());
}

// Must be called before a letter's outline is drawn with the line width `stroke`. A thick outline should completely cover narrow
// contours, such as the holes of an "8", but cairo would leave a gap in their middle. So this function fills them.
void fillNarrowParts(cairo_t* cr, double stroke) {
    const std::unique_ptr<cairo_path_t, ink::Release<cairo_path_destroy>> path(cairo_copy_path(cr));
    for (int i = 0, next = 0; i < path->num_data; i = next) {
        do next += path->data[next].header.length;
        while (next < path->num_data && path->data[next].header.type != CAIRO_PATH_MOVE_TO);
        const cairo_path_t part{CAIRO_STATUS_SUCCESS, path->data + i, next - i};
        cairo_new_path(cr);
        cairo_append_path(cr, &part);
        double left = 0, top = 0, right = 0, bottom = 0;
        cairo_path_extents(cr, &left, &top, &right, &bottom);
        if (std::min(right - left, bottom - top) < stroke) cairo_fill(cr);
    }
    cairo_new_path(cr);
    cairo_append_path(cr, path.get());
}

GlyphCache::Mask rasteriseLetter(cairo_scaled_font_t* font, unsigned long letter, double scale, double weight, double stroke,
                                 int phase) {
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

    GlyphCache::Mask mask;
    if (!(area.width > 0) || !(area.height > 0)) return mask;
    const double shift = double(phase) / GlyphCache::subpixelPositions, rim = stroke / 2 + 1;
    mask.x = int(std::floor(area.x_bearing + shift - rim));
    mask.y = int(std::floor(area.y_bearing - rim - GlyphCache::maxLetterDotShift * weight));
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
        if (weight > 0) keepPartsApart(cr.get(), weight);
        if (stroke > 0) {
            fillNarrowParts(cr.get(), stroke);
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

const GlyphCache::Mask& GlyphCache::findOrRasterise(cairo_scaled_font_t* font, unsigned long letter, double scale, double weight,
                                                    double stroke, int phase) {
    const Key key{font, letter, float(scale), float(weight), float(stroke), phase};
    if (const auto known = cache_.find(key); known != cache_.end()) return known->second.mask;
    if (cachedBytes_ > maxCacheBytes) cache_.clear(), cachedBytes_ = 0;
    Entry& entry = cache_[key];
    entry.font.reset(cairo_scaled_font_reference(font));
    entry.mask = rasteriseLetter(font, letter, scale, weight, stroke, phase);
    cachedBytes_ += entry.mask.coverage.size() + sizeof(Entry);
    return entry.mask;
}

void CoverageMap::add(const GlyphCache::Mask& mask, int x, int y) {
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
