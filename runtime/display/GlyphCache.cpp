#include "runtime/display/GlyphCache.h"

#include "runtime/gpu/Cairo.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace rt {

namespace {

constexpr std::size_t maxCacheBytes = std::size_t(8) << 20;

// A part of a letter, such as the dot of an "i". y grows downwards.
struct LetterPart {
    double top = HUGE_VAL, bottom = -HUGE_VAL; // before the part was moved
    std::vector<double*> yCoordinates;         // point into the letter's path, so that moveUp() changes the letter
    double gapBelow = 0;                       // distance to the lower parts; not positive if the part lies beside them
    bool isTallerThanLowerParts = false;
    double height() const { return bottom - top; }
    void moveUp(double distance) const {
        for (double* y : yCoordinates) *y -= distance;
    }
    void moveBottomUp(double distance) const { // the top stays, so the part becomes shorter
        for (double* y : yCoordinates) *y -= distance * (*y - top) / height();
    }
};

// Sets `gapBelow` and `isTallerThanLowerParts`. `parts` begins with the lowest part, which keeps the default values.
void compareWithLowerParts(std::vector<LetterPart>& parts) {
    double topOfLowerParts = HUGE_VAL, maxHeightOfLowerParts = 0;
    for (std::size_t i = 1; i < parts.size(); ++i) {
        topOfLowerParts = std::min(topOfLowerParts, parts[i - 1].top);
        maxHeightOfLowerParts = std::max(maxHeightOfLowerParts, parts[i - 1].height());
        LetterPart& part = parts[i];
        part.gapBelow = topOfLowerParts - part.bottom;
        part.isTallerThanLowerParts = part.height() > maxHeightOfLowerParts;
    }
}

// Returns the parts of a letter, starting with the lowest. The caller can move them to change the letter.
std::vector<LetterPart> partsFromBottomToTop(cairo_path_t& letter) {
    std::vector<LetterPart> parts;
    for (int i = 0; i < letter.num_data; i += letter.data[i].header.length) {
        if (letter.data[i].header.type == CAIRO_PATH_MOVE_TO) parts.emplace_back();
        for (int k = 1; k < letter.data[i].header.length; ++k) {
            double& y = letter.data[i + k].point.y;
            LetterPart& part = parts.back();
            part.top = std::min(part.top, y);
            part.bottom = std::max(part.bottom, y);
            part.yCoordinates.push_back(&y);
        }
    }
    std::ranges::sort(parts, std::greater(), &LetterPart::bottom);
    compareWithLowerParts(parts);
    return parts;
}

// Returns by how much a gap between two parts of a letter must grow, because the stroke that makes the letter bolder fills a part
// of the gap. Negative: the gap is wide enough.
double missingGap(double gap, double boldStroke) {
    const double maxGrowth = GlyphCache::maxLetterDotShift * boldStroke;
    const double minGap = boldStroke + maxGrowth; // the stroke fills the part `boldStroke` of the gap
    return std::min(minGap - gap, maxGrowth);
}

// Widens the gap between the stem and the dot of a letter, because the stroke that makes the letter bolder would fill it.
void widenGapAtDot(cairo_t* cr, double boldStroke) {
    const std::unique_ptr<cairo_path_t, ink::Release<cairo_path_destroy>> path(cairo_copy_path(cr));
    double shift = 0; // how far the current part moves up: at least as far as the parts below it
    for (const LetterPart& part : partsFromBottomToTop(*path)) {
        // The second dot of "ü" has no gap below it, because it lies beside the first dot. It moves as far as the first dot.
        const bool hasGapBelow = part.gapBelow > 0;
        if (hasGapBelow) shift = std::max(shift, missingGap(part.gapBelow, boldStroke));
        if (part.isTallerThanLowerParts)
            part.moveBottomUp(shift); // the stem of "!" becomes shorter, so that the letter keeps its height
        else
            part.moveUp(shift); // the dot of "i"
    }
    cairo_new_path(cr);
    cairo_append_path(cr, path.get());
}

// Must be called before a letter's outline is drawn with the width `strokeWidth`. A thick outline should completely cover narrow
// holes, such as those of an "8", but cairo would leave a gap in their middle. So this function fills them.
void fillNarrowHoles(cairo_t* cr, double strokeWidth) {
    const std::unique_ptr<cairo_path_t, ink::Release<cairo_path_destroy>> path(cairo_copy_path(cr));
    int start = 0;
    while (start < path->num_data) {
        int end = start + path->data[start].header.length; // the next contour begins with the next CAIRO_PATH_MOVE_TO
        while (end < path->num_data && path->data[end].header.type != CAIRO_PATH_MOVE_TO) end += path->data[end].header.length;
        const cairo_path_t contour{CAIRO_STATUS_SUCCESS, path->data + start, end - start};
        cairo_new_path(cr);
        cairo_append_path(cr, &contour);
        double left = 0, top = 0, right = 0, bottom = 0;
        cairo_path_extents(cr, &left, &top, &right, &bottom);
        const bool isNarrow = std::min(right - left, bottom - top) < strokeWidth;
        if (isNarrow) cairo_fill(cr); // this may also be the dot of an "i", which is filled anyway
        start = end;
    }
    cairo_new_path(cr);
    cairo_append_path(cr, path.get());
}

// Returns a context that draws on `surface` with a font. `scale` is a factor for the font's size.
ink::Context contextWithFont(cairo_surface_t* surface, cairo_scaled_font_t* font, double scale) {
    ink::Context cr(cairo_create(surface));
    cairo_matrix_t matrix;
    cairo_scaled_font_get_font_matrix(font, &matrix);
    cairo_matrix_scale(&matrix, scale, scale);
    cairo_set_font_face(cr.get(), cairo_scaled_font_get_font_face(font));
    cairo_set_font_matrix(cr.get(), &matrix);
    const std::unique_ptr<cairo_font_options_t, ink::Release<cairo_font_options_destroy>> options(cairo_font_options_create());
    cairo_scaled_font_get_font_options(font, options.get());
    cairo_set_font_options(cr.get(), options.get());
    return cr;
}

// Returns a mask with the position and size of a letter, but without its pixels.
// - strokeWidth: width of the line along the letter's edge
// - maxDotShift: the dot of an "i" may be drawn up to this far above its usual position
// - offsetX: the letter starts this far to the right of a whole pixel, from 0 to 1. Vertically, it starts at a whole pixel.
GlyphCache::Mask measureLetter(cairo_scaled_font_t* font, const cairo_glyph_t& letter, double scale, double strokeWidth,
                               double maxDotShift, double offsetX) {
    const ink::Surface unusedSurface(cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1)); // cairo needs it, but draws nothing
    cairo_text_extents_t extents;
    cairo_glyph_extents(contextWithFont(unusedSurface.get(), font, scale).get(), &letter, 1, &extents);
    const bool isVisible = extents.width > 0 && extents.height > 0;
    if (!isVisible) return {};
    const double margin = strokeWidth / 2 + 1; // half of the line lies outside the letter; 1 pixel for smooth edges
    const double left = extents.x_bearing + offsetX - margin, top = extents.y_bearing - margin - maxDotShift;
    const double right = extents.x_bearing + extents.width + offsetX + margin;
    const double bottom = extents.y_bearing + extents.height + margin;
    GlyphCache::Mask mask{.x = int(std::floor(left)), .y = int(std::floor(top))};
    mask.width = int(std::ceil(right)) - mask.x;
    mask.height = int(std::ceil(bottom)) - mask.y;
    return mask;
}

// Draws a letter with a line along its edge. The line makes the letter bolder, and can also form an outline around it.
// `boldStroke`: the part of `strokeWidth` that makes the letter bolder.
void drawLetter(cairo_t* cr, const cairo_glyph_t& letter, double boldStroke, double strokeWidth) {
    cairo_glyph_path(cr, &letter, 1);
    if (boldStroke > 0) widenGapAtDot(cr, boldStroke); // otherwise, a bold "i" would look like an "l"
    if (strokeWidth > 0) {
        fillNarrowHoles(cr, strokeWidth); // a thick line must completely cover the holes of an "8"
        cairo_set_line_join(cr, CAIRO_LINE_JOIN_ROUND);
        cairo_set_line_width(cr, strokeWidth);
        cairo_stroke_preserve(cr);
    }
    cairo_fill(cr);
}

// Returns a mask with the position, size and pixels of a letter.
GlyphCache::Mask rasteriseLetter(cairo_scaled_font_t* font, unsigned long letter, double scale, double boldStroke,
                                 double strokeWidth, int subpixelPosition) {
    const cairo_glyph_t glyph{letter, 0, 0};
    const double offset = double(subpixelPosition) / GlyphCache::subpixelPositions;
    const double maxDotShift = GlyphCache::maxLetterDotShift * boldStroke; // in a bold letter, the dot of an "i" lies higher
    GlyphCache::Mask mask = measureLetter(font, glyph, scale, strokeWidth, maxDotShift, offset);
    if (mask.width == 0) return mask; // the letter is blank
    // Cairo needs more memory for each row than the mask.
    const int bytesPerRow = cairo_format_stride_for_width(CAIRO_FORMAT_A8, mask.width);
    std::vector<std::uint8_t> rows(std::size_t(bytesPerRow) * std::size_t(mask.height));
    {
        const ink::Surface surface(
            cairo_image_surface_create_for_data(rows.data(), CAIRO_FORMAT_A8, mask.width, mask.height, bytesPerRow));
        const ink::Context cr = contextWithFont(surface.get(), font, scale);
        cairo_translate(cr.get(), offset - mask.x, -mask.y);
        drawLetter(cr.get(), glyph, boldStroke, strokeWidth);
    }
    mask.coverage.resize(std::size_t(mask.width) * std::size_t(mask.height));
    for (int y = 0; y < mask.height; ++y)
        std::copy_n(rows.begin() + std::ptrdiff_t(y) * bytesPerRow, mask.width,
                    mask.coverage.begin() + std::ptrdiff_t(y) * mask.width);
    return mask;
}

} // namespace

const GlyphCache::Mask& GlyphCache::findOrRasterise(cairo_scaled_font_t* font, unsigned long letter, double scale,
                                                    const LetterStroke& stroke, int subpixelPosition) {
    const Key key{font, letter, float(scale), float(stroke.boldWidth), float(stroke.width), subpixelPosition};
    if (const auto cached = cache_.find(key); cached != cache_.end()) return cached->second.mask;
    if (cachedBytes_ > maxCacheBytes) {
        cache_.clear();
        cachedBytes_ = 0;
    }
    Entry& entry = cache_[key];
    entry.font.reset(cairo_scaled_font_reference(font));
    entry.mask = rasteriseLetter(font, letter, scale, stroke.boldWidth, stroke.width, subpixelPosition);
    cachedBytes_ += entry.mask.coverage.size() + sizeof(Entry);
    return entry.mask;
}

void CoverageMap::add(const GlyphCache::Mask& mask, int x, int y) {
    const int left = x + mask.x, top = y + mask.y;
    for (int row = std::max(0, -top); row < std::min(mask.height, height - top); ++row) {
        const std::uint8_t* maskRow = mask.coverage.data() + std::ptrdiff_t(row) * mask.width;
        std::uint8_t* mapRow = pixels.data() + std::ptrdiff_t(top + row) * width + left;
        for (int column = std::max(0, -left); column < std::min(mask.width, width - left); ++column) {
            // Where two letters overlap, the second letter covers its share of the part that is still free.
            const unsigned covered = mapRow[column], added = maskRow[column];
            mapRow[column] = std::uint8_t(covered + added - (covered * added + 127) / 255);
        }
    }
}

} // namespace rt
