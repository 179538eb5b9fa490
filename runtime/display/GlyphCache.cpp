#include "runtime/display/GlyphCache.h"

#include "runtime/gpu/Cairo.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <span>

namespace rt {

namespace {

constexpr std::size_t maxCacheBytes = std::size_t(8) << 20;

// A part of a letter, such as the dot of an "i". y grows downwards.
struct LetterPart {
    double top = HUGE_VAL, bottom = -HUGE_VAL; // before the part was moved
    std::vector<double*> yCoordinates;         // point into the letter's path, so that moveUp() changes the letter
    double height() const { return bottom - top; }
    void addPoint(cairo_path_data_t& pathData) {
        double& y = pathData.point.y;
        top = std::min(top, y);
        bottom = std::max(bottom, y);
        yCoordinates.push_back(&y);
    }
    void moveUp(double distance) const {
        for (double* y : yCoordinates) *y -= distance;
    }
    void shortenFromBelow(double distance) const { // moves the bottom up; the top stays
        for (double* y : yCoordinates) *y -= distance * (*y - top) / height();
    }
};

// Splits a letter into its parts, such as the stem and the dot of an "i". A hole, as in an "e", is a part of its own. Returns the
// parts, starting with the lowest. Each part contains pointers to the y coordinates of its points in `letter`. The caller uses
// them to move the part, which changes `letter`.
std::vector<LetterPart> partsFromBottomToTop(cairo_path_t& letter) {
    std::vector<LetterPart> parts;

    // Collect the points of each part. `letter.data` is a list of drawing commands. Each command consists of a header and its
    // points. `header.length` is the number of points plus 1 for the header.
    for (int i = 0; i < letter.num_data; i += letter.data[i].header.length) {
        cairo_path_data_t* const command = &letter.data[i];
        const bool beginsNewPart = command->header.type == CAIRO_PATH_MOVE_TO;
        if (beginsNewPart) parts.emplace_back();

        // Add the points of the command to the current part. addPoint() stores the pointers to their y coordinates.
        for (int k = 1; k < command->header.length; ++k) parts.back().addPoint(command[k]);
    }

    // Sort the parts. y grows downwards, so the lowest part has the largest y.
    std::ranges::sort(parts, std::greater(), &LetterPart::bottom);
    return parts;
}

// Returns the height of the gap between a part of a letter and all lower parts. Not positive if the part lies beside one of them.
double gapBelow(const LetterPart& part, std::span<const LetterPart> lowerParts) {
    return std::ranges::min_element(lowerParts, {}, &LetterPart::top)->top - part.bottom;
}

bool isTallerThanAll(const LetterPart& part, std::span<const LetterPart> others) {
    return std::ranges::all_of(others, [&](const LetterPart& other) { return part.height() > other.height(); });
}

// Returns how far a part of a letter must move up, because the stroke that makes the letter bolder would fill the gap below this
// part. Not positive if the part can stay.
double shiftToKeepGap(const LetterPart& part, std::span<const LetterPart> lowerParts, double boldStroke) {
    const double gap = gapBelow(part, lowerParts);
    if (gap <= 0) return 0; // there is no gap: the part lies beside another part, like the second dot of an "ü"

    const double maxGrowth = GlyphCache::dotShiftFactor * boldStroke;
    const double minGap = boldStroke + maxGrowth; // the stroke fills the part `boldStroke` of the gap
    return std::min(minGap - gap, maxGrowth);
}

// Moves a part of a letter up, to widen the gap below it. For example, the part is the dot of an "i". In a "!", the part is the
// stem above the dot. Then only the lower end of the stem moves, so that the letter does not become taller.
void moveAwayFromLowerParts(const LetterPart& part, std::span<const LetterPart> lowerParts, double distance) {
    const bool isStem = isTallerThanAll(part, lowerParts);
    if (isStem)
        part.shortenFromBelow(distance);
    else
        part.moveUp(distance);
}

// Called before a letter is made bolder by a line along its edges. `boldStroke` is the width of this line. The line would fill
// the narrow gap between the stem and the dot of an "i". So this function first moves the dot up.
void widenGapBelowLetterDot(cairo_t* cr, double boldStroke) {
    // Get a copy of the letter's shape, and split it into parts, such as the stem and the dot. Moving a part changes the copy.
    const std::unique_ptr<cairo_path_t, ink::Release<cairo_path_destroy>> path(cairo_copy_path(cr));
    const std::vector<LetterPart> parts = partsFromBottomToTop(*path);

    // The lowest part stays in its place. Each other part moves at least as far as the parts below it, so that the two dots of an
    // "ü" stay at the same height.
    double distance = 0; // how far the current part moves up
    for (std::size_t i = 1; i < parts.size(); ++i) {
        const std::span lowerParts(parts.data(), i);
        distance = std::max(distance, shiftToKeepGap(parts[i], lowerParts, boldStroke));
        moveAwayFromLowerParts(parts[i], lowerParts, distance);
    }

    // Replace the letter's shape by the changed copy.
    cairo_new_path(cr);
    cairo_append_path(cr, path.get());
}

// Called before a thick outline is drawn around a letter. The outline should completely cover narrow holes, such as the two holes
// of an "8". But cairo would leave a small gap in the middle of a hole. So this function fills these holes first. `strokeWidth`
// is the width of the outline.
void fillNarrowHoles(cairo_t* cr, double strokeWidth) {
    // The letter's shape consists of closed lines, the contours. For example, an "8" has an outer contour and one contour for
    // each hole.
    const std::unique_ptr<cairo_path_t, ink::Release<cairo_path_destroy>> path(cairo_copy_path(cr));
    int start = 0;
    while (start < path->num_data) {
        // Find the end of this contour. The next contour begins with CAIRO_PATH_MOVE_TO.
        int end = start + path->data[start].header.length;
        while (end < path->num_data && path->data[end].header.type != CAIRO_PATH_MOVE_TO) end += path->data[end].header.length;

        // Make this contour the only one, and measure it.
        const cairo_path_t contour{CAIRO_STATUS_SUCCESS, path->data + start, end - start};
        cairo_new_path(cr);
        cairo_append_path(cr, &contour);
        double left = 0, top = 0, right = 0, bottom = 0;
        cairo_path_extents(cr, &left, &top, &right, &bottom);

        // If the contour is narrow, fill it. Without the other contours, the edge of a hole is a normal shape, so its inside is
        // filled.
        const bool isNarrow = std::min(right - left, bottom - top) < strokeWidth;
        if (isNarrow) cairo_fill(cr); // this may also be the dot of an "i", which is filled anyway
        start = end;
    }

    // Restore the complete shape of the letter.
    cairo_new_path(cr);
    cairo_append_path(cr, path.get());
}

// Returns a cairo context that draws letters of a font on `surface`. `scale` is a factor for the font's size.
ink::Context contextWithFont(cairo_surface_t* surface, cairo_scaled_font_t* font, double scale) {
    ink::Context cr(cairo_create(surface));

    // Select the font, in the new size.
    cairo_matrix_t matrix;
    cairo_scaled_font_get_font_matrix(font, &matrix);
    cairo_matrix_scale(&matrix, scale, scale);
    cairo_set_font_face(cr.get(), cairo_scaled_font_get_font_face(font));
    cairo_set_font_matrix(cr.get(), &matrix);

    // Copy the font's options, for example how its edges are smoothed.
    const std::unique_ptr<cairo_font_options_t, ink::Release<cairo_font_options_destroy>> options(cairo_font_options_create());
    cairo_scaled_font_get_font_options(font, options.get());
    cairo_set_font_options(cr.get(), options.get());
    return cr;
}

struct LetterEdges {
    double left, top, right, bottom; // in pixels
};

// Measures a letter, without a line along its edges. Returns no value if the letter is blank, such as a space.
// - scale: factor for the font's size
// - startX: where the letter starts within a pixel, for example 0.25
std::optional<LetterEdges> measureLetter(cairo_scaled_font_t* font, const cairo_glyph_t& letter, double scale, double startX) {
    // cairo needs a surface, but draws nothing.
    const ink::CairoSurface unusedSurface(cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1));
    const ink::Context cr = contextWithFont(unusedSurface.get(), font, scale);
    cairo_text_extents_t extents; // `x_bearing` and `y_bearing` are the upper left corner
    cairo_glyph_extents(cr.get(), &letter, 1, &extents);
    const bool isVisible = extents.width > 0 && extents.height > 0;
    if (!isVisible) return {};
    return LetterEdges{.left = extents.x_bearing + startX,
                       .top = extents.y_bearing,
                       .right = extents.x_bearing + extents.width + startX,
                       .bottom = extents.y_bearing + extents.height};
}

// Returns a mask that is large enough for a letter, but has no pixels yet. A mask stores how much of each pixel the letter
// covers.
// - edges: the edges of the letter without `stroke`
// - stroke: a line along these edges, which makes the letter bolder and can also form an outline
GlyphCache::Mask emptyMaskForLetter(const LetterEdges& edges, const LetterStroke& stroke) {
    // Half of the line lies outside the letter. Smooth edges need one more pixel.
    const double margin = stroke.totalWidth / 2 + 1;
    // In a bold "i", the dot is drawn higher, so that the line does not fill the gap below it.
    const double maxDotShift = GlyphCache::dotShiftFactor * stroke.boldWidth;

    // Add the margins, and round to whole pixels.
    const int left = int(std::floor(edges.left - margin));
    const int top = int(std::floor(edges.top - margin - maxDotShift));
    const int right = int(std::ceil(edges.right + margin));
    const int bottom = int(std::ceil(edges.bottom + margin));
    return {.x = left, .y = top, .width = right - left, .height = bottom - top};
}

// Draws a letter. `stroke` is a line along its edges, which makes the letter larger.
void drawLetter(cairo_t* cr, const cairo_glyph_t& letter, const LetterStroke& stroke) {
    // Set the shape of the letter. Nothing is drawn yet.
    cairo_glyph_path(cr, &letter, 1);
    if (stroke.boldWidth > 0) widenGapBelowLetterDot(cr, stroke.boldWidth); // moves up the dot of a bold "i"

    // Draw the line along the edges.
    if (stroke.totalWidth > 0) {
        fillNarrowHoles(cr, stroke.totalWidth); // a thick line must completely cover the holes of an "8"
        cairo_set_line_join(cr, CAIRO_LINE_JOIN_ROUND);
        cairo_set_line_width(cr, stroke.totalWidth);
        cairo_stroke_preserve(cr); // keeps the shape for the next call
    }

    // Fill the inside of the letter.
    cairo_fill(cr);
}

// Draws a letter into a mask, and returns the mask. A mask stores how much of each pixel the letter covers.
// - scale: factor for the font's size
// - stroke: a line along the letter's edges, which makes the letter bolder and can also form an outline
// - subpixelPosition: where the letter starts within a pixel, in quarters of a pixel
GlyphCache::Mask rasteriseLetter(cairo_scaled_font_t* font, unsigned long letter, double scale, const LetterStroke& stroke,
                                 int subpixelPosition) {
    // Find out how large the mask must be.
    const cairo_glyph_t glyph{letter, 0, 0};
    const double startX = double(subpixelPosition) / GlyphCache::subpixelPositionCount; // in pixels, for example 0.25
    const std::optional<LetterEdges> edges = measureLetter(font, glyph, scale, startX);
    if (!edges) return {}; // the letter is blank, for example a space
    GlyphCache::Mask mask = emptyMaskForLetter(*edges, stroke);

    // Let cairo draw directly into the mask. Cairo needs rows whose length is a multiple of 4 bytes.
    mask.bytesPerRow = cairo_format_stride_for_width(CAIRO_FORMAT_A8, mask.width);
    mask.coverage.resize(std::size_t(mask.bytesPerRow) * std::size_t(mask.height));
    const ink::CairoSurface surface(
        cairo_image_surface_create_for_data(mask.coverage.data(), CAIRO_FORMAT_A8, mask.width, mask.height, mask.bytesPerRow));
    const ink::Context cr = contextWithFont(surface.get(), font, scale);

    // Draw the letter in the right place. For example, `mask.x` is -2 if the mask begins 2 pixels to the left of the letter. So
    // move the letter 2 pixels to the right.
    cairo_translate(cr.get(), -mask.x + startX, -mask.y);
    drawLetter(cr.get(), glyph, stroke);
    cairo_surface_flush(surface.get()); // completes the drawing
    return mask;
}

} // namespace

// Returns the mask of a letter. A mask stores how much of each pixel the letter covers. If the same letter was already needed in
// the same size, takes the mask from the cache. Otherwise, draws the letter.
const GlyphCache::Mask& GlyphCache::findOrRasterise(cairo_scaled_font_t* font, unsigned long letter, double scale,
                                                    const LetterStroke& stroke, int subpixelPosition) {
    const Key key{font, letter, float(scale), float(stroke.boldWidth), float(stroke.totalWidth), subpixelPosition};
    if (const auto cached = cache_.find(key); cached != cache_.end()) return cached->second.mask;

    // If the cache has become too large, empty it.
    if (cachedBytes_ > maxCacheBytes) {
        cache_.clear();
        cachedBytes_ = 0;
    }

    // Draw the letter and store it in the cache.
    Entry& entry = cache_[key];
    entry.font.reset(cairo_scaled_font_reference(font)); // keeps the font alive, because the key contains its address
    entry.mask = rasteriseLetter(font, letter, scale, stroke, subpixelPosition);
    cachedBytes_ += entry.mask.coverage.size() + sizeof(Entry);
    return entry.mask;
}

// Adds a letter to this map of a text. The map stores how much of each pixel is covered by letters, from 0 to 255. `mask` stores
// the same for the letter alone. The letter's origin is at the pixel (x, y) of the map.
void CoverageMap::add(const GlyphCache::Mask& mask, int x, int y) {
    const int left = x + mask.x, top = y + mask.y; // the upper left corner of the mask on the map

    // Go through all pixels of the mask that lie inside the map.
    for (int row = std::max(0, -top); row < std::min(mask.height, height - top); ++row) {
        const std::uint8_t* maskRow = mask.coverage.data() + std::ptrdiff_t(row) * mask.bytesPerRow;
        std::uint8_t* mapRow = pixels.data() + std::ptrdiff_t(top + row) * width + left;
        for (int column = std::max(0, -left); column < std::min(mask.width, width - left); ++column) {
            // Two letters can overlap. For example, if each of them covers half of a pixel, they cover three quarters together.
            // `+ 127` rounds the result to the nearest whole number.
            const unsigned covered = mapRow[column], added = maskRow[column];
            mapRow[column] = std::uint8_t(covered + added - (covered * added + 127) / 255);
        }
    }
}

} // namespace rt
