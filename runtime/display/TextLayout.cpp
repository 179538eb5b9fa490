#include "runtime/display/TextLayout.h"

#include "runtime/data/Log.h"
#include "runtime/display/GlyphCache.h"
#include "runtime/gpu/Cairo.h"
#include "runtime/store/Files.h"

#include <algorithm>
#include <array>
#include <cairo-ft.h>
#include <cctype>
#include <cmath>
#include <fontconfig/fcfreetype.h>
#include <fontconfig/fontconfig.h>
#include <map>
#include <numbers>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>

namespace rt {

namespace {

constexpr double ascentFactor = LineMetrics::ascentFactor, lineHeightFactor = LineMetrics::lineHeightFactor;
// A text may exceed the height of its box by this fraction of the font size, because the top and bottom of a line are empty.
constexpr double heightTolerance = 0.2;
constexpr double minFontSize = 5;                        // for TextFit::Shrink
constexpr double maxFontSize = 4096, maxLineWidth = 1e6; // larger values would overflow Pango's integers

struct Font {
    std::string family;
    int weight = 400;         // 100 to 900
    double letterSpacing = 0; // as a fraction of the font size
    double boldStroke = 0;    // width of a stroke that makes letters bolder, as a fraction of the font size
};

// The game's default font. A stroke makes its letters bolder and wider, so the space between the letters (`letterSpacing`) is
// larger by the stroke's width.
const Font defaultFont{"Manrope", 800, 1.0 / 40 + 1.0 / 20, 1.0 / 20};

class Fonts {
public:
    Fonts() : fontsByName_{{"FontLat", defaultFont}, {"FontCyr", defaultFont}, {"_sans", defaultFont}} {
        const std::string fontFolder = programFiles().rootFolder() + "/fonts";
        FcConfigAppFontAddDir(nullptr, reinterpret_cast<const FcChar8*>(fontFolder.c_str()));
        warnIfMissing(defaultFont.family);
        fontMap_ = pango_cairo_font_map_new_for_font_type(CAIRO_FONT_TYPE_FT);
        pangoContext_ = pango_font_map_create_context(fontMap_);
        // Do not round the positions of letters. Otherwise the scale would influence where a text breaks into lines.
        pango_context_set_round_glyph_positions(pangoContext_, false);
        cairo_font_options_t* options = cairo_font_options_create();
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
        cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
        pango_cairo_context_set_font_options(pangoContext_, options);
        cairo_font_options_destroy(options);
    }

    void add(std::string name, const std::string& file, double letterSpacing, double boldStroke) {
        const auto* path = reinterpret_cast<const FcChar8*>(file.c_str());
        constexpr unsigned firstFont = 0;
        int fontCount = 0;
        FcPattern* pattern = FcFreeTypeQuery(path, firstFont, nullptr, &fontCount);
        if (!pattern || !FcConfigAppFontAddFile(nullptr, path)) {
            log::warn("The font \"{}\" cannot be read from {}", name, file);
        } else {
            Font font{.letterSpacing = letterSpacing, .boldStroke = boldStroke};
            FcChar8* family = nullptr;
            if (FcPatternGetString(pattern, FC_FAMILY, 0, &family) == FcResultMatch)
                font.family = reinterpret_cast<char*>(family);
            double weight = 0;
            if (FcPatternGetDouble(pattern, FC_WEIGHT, 0, &weight) == FcResultMatch)
                font.weight = int(FcWeightToOpenTypeDouble(weight));
            fontsByName_[std::move(name)] = font;
            pango_fc_font_map_config_changed(PANGO_FC_FONT_MAP(fontMap_));
        }
        if (pattern) FcPatternDestroy(pattern);
    }

    // Returns the font for a format. If the format asks for a different weight than the font's own, the font's `letterSpacing`
    // and `boldStroke` are not used.
    Font find(const TextFormat& format) const {
        const auto registeredFont = fontsByName_.find(format.font);
        Font font;
        if (registeredFont != fontsByName_.end())
            font = registeredFont->second;
        else
            font.family = format.font.empty() ? defaultFont.family : format.font; // the name of an installed font
        int weight = font.weight;
        if (format.bold) weight = std::max(weight, 700);
        if (format.weight) weight = format.weight;
        if (weight != font.weight) font.letterSpacing = font.boldStroke = 0;
        font.weight = weight;
        return font;
    }

    PangoContext* pangoContext() const { return pangoContext_; }
    GlyphCache& glyphs() { return glyphs_; }

private:
    // Logs an error if a font is missing, because the system silently uses another font, and all texts then look slightly wrong.
    static void warnIfMissing(const std::string& family) {
        FcPattern* pattern = FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, family.c_str(), nullptr);
        FcObjectSet* noProperties = FcObjectSetCreate(); // only the number of fonts is needed
        FcFontSet* fonts = FcFontList(nullptr, pattern, noProperties);
        if (!fonts || fonts->nfont == 0)
            log::error("The font \"{}\" is neither installed nor in the game's folder \"fonts\"", family);
        if (fonts) FcFontSetDestroy(fonts);
        FcObjectSetDestroy(noProperties);
        FcPatternDestroy(pattern);
    }

    PangoFontMap* fontMap_;
    PangoContext* pangoContext_;
    std::map<std::string, Font, std::less<>> fontsByName_;
    GlyphCache glyphs_;
};

Fonts& fonts() {
    static Fonts* const shared = new Fonts; // never deleted, because Pango's caches must outlive all texts
    return *shared;
}

double fromPango(int units) { return double(units) / PANGO_SCALE; }

} // namespace

void registerFont(std::string name, std::string file, double letterSpacing, double boldStroke) {
    fonts().add(std::move(name), file, letterSpacing, boldStroke);
}

struct TextLayout::TextLines {
    std::unique_ptr<PangoLayout, ink::Release<g_object_unref>> pangoLayout;
    double nominalFontSize;        // the font size for which `pangoLayout` was made
    double boldStroke;             // width of the stroke that makes letters bolder, at the font size `nominalFontSize`
    double shrinkFactor = 1;       // factor by which the finished lines are scaled to shrink the text
    std::vector<Point> lineStarts; // left end of each line's baseline, relative to the box
    bool isTextBlank = true;

    // Returns the width of the stroke that makes letters bolder, in pixels. `scale`: pixels per unit of the text box
    double boldStrokeInPixels(double scale) const { return boldStroke * (shrinkFactor * scale); }
    int lineCount() const { return pango_layout_get_line_count(pangoLayout.get()); }
    double widthOf(int line) const {
        PangoRectangle area;
        pango_layout_line_get_extents(pango_layout_get_line_readonly(pangoLayout.get(), line), nullptr, &area);
        return fromPango(area.width);
    }
    double widestLineWidth() const {
        double width = 0;
        for (int i = 0; i < lineCount(); ++i) width = std::max(width, widthOf(i));
        return width;
    }
    Rect boundsOfLetters() const { // without a stroke or effects; relative to the box
        Rect letters;
        for (std::size_t i = 0; i < lineStarts.size(); ++i) {
            PangoRectangle line;
            pango_layout_line_get_extents(pango_layout_get_line_readonly(pangoLayout.get(), int(i)), &line, nullptr);
            letters = letters.united({lineStarts[i].x + fromPango(line.x) * shrinkFactor,
                                      lineStarts[i].y + fromPango(line.y) * shrinkFactor, fromPango(line.width) * shrinkFactor,
                                      fromPango(line.height) * shrinkFactor});
        }
        return letters;
    }
    void wrapAt(double width) const {
        pango_layout_set_width(pangoLayout.get(), width >= 0 && width < maxLineWidth ? int(width * PANGO_SCALE) : -1);
    }

    // Returns the last character of a line, not counting a space or line break. Do not call this for the last line.
    char lastCharacterOf(int line) const {
        const char* const text = pango_layout_get_text(pangoLayout.get());
        int index = pango_layout_get_line_readonly(pangoLayout.get(), line + 1)->start_index - 1;
        if (index > 0 && std::isspace(static_cast<unsigned char>(text[index]))) --index;
        return text[index];
    }

    // Returns true if the last line is much shorter than the longest line and does not begin a new sentence.
    bool isLastLineShort() const {
        // Compare the lengths of the strings, not the widths of the lines. Digits have different widths, so a countdown at the
        // end of a text could otherwise change the line breaks every second.
        int maxLength = 0, lastLength = 0;
        for (int i = 0; i < lineCount(); ++i) {
            lastLength = pango_layout_get_line_readonly(pangoLayout.get(), i)->length;
            maxLength = std::max(maxLength, lastLength);
        }
        if (lastLength >= maxLength / 2) return false;
        const char endOfPreviousLine = lastCharacterOf(lineCount() - 2);
        const bool beginsSentence = endOfPreviousLine == '.' || endOfPreviousLine == '!' || endOfPreviousLine == '?';
        return !beginsSentence;
    }

    bool breaksWords() const { // returns true if a line ends with a hyphen
        for (int i = 0; i + 1 < lineCount(); ++i)
            if (lastCharacterOf(i) == '-') return true;
        return false;
    }

    // Makes the text narrower until the last line is long enough and no line ends with a hyphen. Stops before the text would need
    // an additional line.
    void evenOutLines(double width) const {
        const int oldLineCount = lineCount();
        const PangoWrapMode oldWrapMode = pango_layout_get_wrap(pangoLayout.get());
        double bestWidth = width; // the last width at which no line ended with a hyphen
        while (isLastLineShort() || breaksWords()) {
            const double narrowerWidth = widestLineWidth() - 1;
            pango_layout_set_wrap(pangoLayout.get(), PANGO_WRAP_WORD); // do not break words just to make the lines more even
            wrapAt(narrowerWidth);
            const bool isTooNarrow = lineCount() > oldLineCount || widestLineWidth() > narrowerWidth;
            if (isTooNarrow) {
                pango_layout_set_wrap(pangoLayout.get(), oldWrapMode);
                wrapAt(bestWidth);
                return;
            }
            if (!breaksWords()) bestWidth = narrowerWidth;
        }
    }

    // Calls visit(font, letter, position) for every visible letter. `position` is the position of the letter's origin in the box.
    template <class Visit>
    void forEachLetter(const Visit& visit) const {
        for (int i = 0; i < lineCount(); ++i) {
            int x = 0; // where the next letter begins, in Pango's units
            // A line consists of runs: parts in which all letters have the same font.
            for (const GSList* runs = pango_layout_get_line_readonly(pangoLayout.get(), i)->runs; runs; runs = runs->next) {
                const auto* run = static_cast<const PangoGlyphItem*>(runs->data);
                PangoFont* pangoFont = run->item->analysis.font;
                cairo_scaled_font_t* font = pangoFont ? pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(pangoFont)) : nullptr;
                for (int k = 0; k < run->glyphs->num_glyphs; ++k) {
                    const PangoGlyphInfo& glyph = run->glyphs->glyphs[k];
                    const Point positionInLine{fromPango(x + run->start_x_offset + glyph.geometry.x_offset),
                                               fromPango(glyph.geometry.y_offset - run->y_offset)};
                    x += glyph.geometry.width;
                    // Skip letters that no font contains and leave their space empty.
                    if (font && glyph.glyph != PANGO_GLYPH_EMPTY && !(glyph.glyph & PANGO_GLYPH_UNKNOWN_FLAG))
                        visit(font, glyph.glyph, lineStarts[std::size_t(i)] + positionInLine * shrinkFactor);
                }
            }
        }
    }
};

namespace {

// Sets the font of a Pango layout. Pango is the library that breaks a text into lines and places its letters.
void setFont(PangoLayout* layout, const Font& font, double size, bool italic) {
    // Set the font's name, weight, style and size.
    PangoFontDescription* description = pango_font_description_new();
    pango_font_description_set_family(description, font.family.c_str());
    pango_font_description_set_weight(description, PangoWeight(font.weight));
    pango_font_description_set_style(description, italic ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
    pango_font_description_set_absolute_size(description, size * PANGO_SCALE);
    pango_layout_set_font_description(layout, description);
    pango_font_description_free(description);

    // The other settings are only needed if the letters are made bolder, or if there is additional space between them.
    if (font.letterSpacing == 0 && font.boldStroke == 0) return;
    PangoAttrList* attributes = pango_attr_list_new();
    pango_attr_list_insert(attributes, pango_attr_letter_spacing_new(int(font.letterSpacing * size * PANGO_SCALE)));

    // Turn off kerning if the letters are made bolder. Kerning moves some letters closer together, and is designed for the
    // original, thinner letters. With kerning, the bolder digits of "21" would touch.
    if (font.boldStroke != 0) pango_attr_list_insert(attributes, pango_attr_font_features_new("kern 0"));
    pango_layout_set_attributes(layout, attributes);
    pango_attr_list_unref(attributes);
}

double alignedOffset(Align align, double freeSpace) {
    return align == Align::Left ? 0 : align == Align::Center ? freeSpace / 2 : freeSpace;
}

} // namespace

TextLayout::TextLayout(const std::string& text, const TextFormat& format, TextFit fit, double width, double height)
    : lines_(std::make_unique<TextLines>()), fontSize_(format.size > 0.1 ? std::min(format.size, maxFontSize) : 0.1),
      color_(format.color) {
    const Font font = fonts().find(format);
    TextLines& lines = *lines_;
    lines.nominalFontSize = fontSize_;
    lines.boldStroke = font.boldStroke * fontSize_;
    lines.pangoLayout.reset(pango_layout_new(fonts().pangoContext()));
    PangoLayout* layout = lines.pangoLayout.get();
    setFont(layout, font, fontSize_, format.italic);
    const std::unique_ptr<char, ink::Release<g_free>> validText(g_utf8_make_valid(text.data(), gssize(text.size())));
    pango_layout_set_text(layout, validText.get(), -1);
    lines.isTextBlank = text.find_first_not_of(" \t\r\n") == std::string::npos;

    const bool wraps = format.wrap && fit != TextFit::GrowWidthAndHeight;
    // With TextFit::Shrink, the font size is reduced before a long word is broken.
    pango_layout_set_wrap(layout, fit == TextFit::Shrink ? PANGO_WRAP_WORD : PANGO_WRAP_WORD_CHAR);
    const auto heightAt = [&](double scale) {
        const int count = lines.lineCount();
        return count * lineHeightFactor * lines.nominalFontSize * scale + (count - 1) * format.extraLineSpacing;
    };
    // Breaks the text into lines for a font that is shrunk by the factor `scale`. Returns true if the lines fit into the box.
    const auto layOutAt = [&](double scale) {
        lines.wrapAt(wraps ? width / scale : -1);
        constexpr double roundingTolerance = 0.5;
        const double maxHeight = height + heightTolerance * lines.nominalFontSize * scale + roundingTolerance;
        return lines.widestLineWidth() * scale <= width + roundingTolerance && heightAt(scale) <= maxHeight;
    };
    const bool boxGrows = fit == TextFit::GrowWidthAndHeight || fit == TextFit::GrowHeight;
    fits_ = layOutAt(1) || boxGrows;
    if (!fits_ && fit == TextFit::Shrink) {
        // Search the largest scale at which the text fits, by halving the range between `low` and `high`.
        double low = std::min(1.0, minFontSize / fontSize_), high = 1;
        fits_ = layOutAt(low);
        for (int step = 0; step < 7 && fits_; ++step) {
            const double middle = (low + high) / 2;
            if (layOutAt(middle))
                low = middle;
            else
                high = middle;
        }
        lines.shrinkFactor = low;
        if (!fits_) pango_layout_set_wrap(layout, PANGO_WRAP_WORD_CHAR);
        layOutAt(low);
    }
    if (wraps && fits_) lines.evenOutLines(width / lines.shrinkFactor);
    fontSize_ *= lines.shrinkFactor;

    const double textWidth = lines.widestLineWidth() * lines.shrinkFactor, textHeight = heightAt(lines.shrinkFactor);
    const double boxWidth = fit == TextFit::GrowWidthAndHeight ? textWidth : width, boxHeight = boxGrows ? textHeight : height;
    const double top = alignedOffset(format.verticalAlign, boxHeight - textHeight);
    bounds_ = {alignedOffset(format.align, boxWidth - textWidth), top, textWidth, textHeight};
    const double baselineDistance = lineHeightFactor * fontSize_ + format.extraLineSpacing;
    for (int i = 0; i < lines.lineCount(); ++i) {
        const double freeWidth = boxWidth - lines.widthOf(i) * lines.shrinkFactor;
        const double baseline = top + ascentFactor * fontSize_ + i * baselineDistance;
        lines.lineStarts.push_back({alignedOffset(format.align, freeWidth), baseline});
    }
}

TextLayout::~TextLayout() = default;

bool TextLayout::empty() const { return lines_->isTextBlank; }

namespace {

// Returns how far an effect is moved away from its letters. For example, a shadow with a distance of 10 and an angle of 90
// degrees is moved down by 10. All other effects have the distance 0.
Point offsetOf(const TextEffect& effect) {
    const double angle = effect.angle * std::numbers::pi / 180; // in radians
    return {effect.distance * std::cos(angle), effect.distance * std::sin(angle)};
}

struct Margins {
    double left = 0, top = 0, right = 0, bottom = 0;
    void add(const Margins& other) {
        left += other.left;
        top += other.top;
        right += other.right;
        bottom += other.bottom;
    }
};

// Returns the space that letters need beyond their shape. `boldStroke` is the width of a line along their edges, which makes a
// font bolder.
Margins marginsOfLetters(double boldStroke, double scale) {
    const double twoPixels = 2 / scale;                                 // space for smooth edges and for rounding to whole pixels
    const double margin = boldStroke / 2 + twoPixels;                   // half of the line lies outside the letters
    const double maxDotShift = GlyphCache::dotShiftFactor * boldStroke; // the dot of a bold "i" is drawn higher
    return {.left = margin, .top = margin + maxDotShift, .right = margin, .bottom = margin};
}

// Returns how far an effect extends beyond the letters and all earlier effects, without the offset of a shadow.
Point effectMargin(const TextEffect& effect, double scale) {
    const bool isOutline = effect.kind == TextEffect::Kind::Outline;
    if (isOutline) return {effect.blurX, effect.blurX}; // blurX is the width of the outline
    constexpr double blurReach = 1.25;                  // a blur extends slightly further than blurX and blurY
    const double twoPixels = 2 / scale;                 // space for rounding to whole pixels
    return {effect.blurX * blurReach + twoPixels, effect.blurY * blurReach + twoPixels};
}

// Returns the space that an effect needs around the letters and all earlier effects. A shadow is moved by its offset. If it is
// moved to the right, it needs more space there, and less space on the left.
Margins marginsOfEffect(const TextEffect& effect, double scale) {
    if (effect.onlyInsideShape) return {}; // stays inside the letters
    const Point reach = effectMargin(effect, scale), offset = offsetOf(effect);
    return {.left = std::max(0.0, reach.x - offset.x),
            .top = std::max(0.0, reach.y - offset.y),
            .right = std::max(0.0, reach.x + offset.x),
            .bottom = std::max(0.0, reach.y + offset.y)};
}

} // namespace

// Called before a text is drawn into a texture. Returns the area that the letters and their effects cover, so that the texture
// becomes large enough. An effect is an outline, a glow or a shadow. All lengths are in units of the text box. `scale`: pixels
// per unit.
Rect TextLayout::paintedBounds(const std::vector<TextEffect>& effects, double scale) const {
    // Each effect surrounds everything before it, so add up the margins.
    Margins margins = marginsOfLetters(lines_->boldStroke * lines_->shrinkFactor, scale);
    for (const TextEffect& effect : effects) margins.add(marginsOfEffect(effect, scale));

    const Rect letters = lines_->boundsOfLetters();
    return {letters.x - margins.left, letters.y - margins.top, letters.width + margins.left + margins.right,
            letters.height + margins.top + margins.bottom};
}

namespace {

struct PremultipliedColor {
    float red, green, blue, alpha; // 0 to 255
};

PremultipliedColor premultipliedColor(Color color, double alpha) {
    const auto factor = float(std::clamp(alpha, 0.0, 1.0));
    return {float(color >> 16 & 255) * factor, float(color >> 8 & 255) * factor, float(color & 255) * factor, 255 * factor};
}

// Returns the colour of a glow or shadow at one position of its gradient. A gradient is a list of stops. Each stop has a position
// from 0 to 1 and a colour. Between two stops, their colours are mixed.
PremultipliedColor gradientColorAt(double position, const TextEffect& effect) {
    const auto& stops = effect.gradient;

    // Before the first stop and after the last stop, use the colour of this stop.
    if (position <= stops.front().position) return premultipliedColor(stops.front().color, stops.front().alpha * effect.alpha);
    if (position > stops.back().position) return premultipliedColor(stops.back().color, stops.back().alpha * effect.alpha);

    // Find the two stops around the position. `share` is the share of the second colour. For example, it is 0.5 in the middle
    // between the two stops.
    const auto after = std::ranges::find_if(stops, [&](const auto& stop) { return stop.position >= position; });
    const auto before = after - 1;
    const double share = (position - before->position) / (after->position - before->position);

    // Mix the two colours. Red, green and blue are mixed separately, and so is alpha.
    const auto mixedChannel = [&](int shift) {
        const double from = before->color >> shift & 255, to = after->color >> shift & 255;
        return Color(std::lround(from + (to - from) * share)) << shift;
    };
    const double alpha = before->alpha + (after->alpha - before->alpha) * share;
    return premultipliedColor(mixedChannel(16) | mixedChannel(8) | mixedChannel(0), alpha * effect.alpha);
}

// Returns the colours of a glow or shadow around a text. It is strong near the letters and weak at its edge. The index in the
// returned table is this strength, from 0 to 255.
std::array<PremultipliedColor, 256> glowColors(const TextEffect& effect) {
    std::array<PremultipliedColor, 256> table;
    for (std::size_t i = 0; i < table.size(); ++i) {
        const double strength = double(i) / 255; // from 0 to 1
        // Without a gradient, there is only one colour. It is more transparent where the glow is weak.
        table[i] = effect.gradient.empty() ? premultipliedColor(effect.color, effect.alpha * strength)
                                           : gradientColorAt(strength, effect);
    }
    return table;
}

// Returns how much a glow or shadow covers each pixel, from 0 to 255. A glow or shadow is a blurred copy of the letters that
// `picture` shows. `scale`: pixels per unit of the text's size.
std::vector<float> blurredShape(const Bitmap& picture, const TextEffect& effect, double scale) {
    // A shadow is moved away from the letters by this number of pixels. For a glow, the offset is 0.
    const int width = picture.width(), height = picture.height();
    const int offsetX = int(std::lround(offsetOf(effect).x * scale)), offsetY = int(std::lround(offsetOf(effect).y * scale));

    // Copy the alpha of the letters, moved by the offset.
    std::vector<float> shape(std::size_t(width) * std::size_t(height));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int sourceX = x - offsetX, sourceY = y - offsetY; // the pixel whose shadow falls on (x, y)
            const bool isInPicture = sourceX >= 0 && sourceX < width && sourceY >= 0 && sourceY < height;
            const float letterAlpha = isInPicture ? float(picture.pixels()[std::size_t(sourceY) * width + sourceX] >> 24) : 0;
            // An inner glow comes from everything outside the letters. The blur then extends it into the letters.
            shape[std::size_t(y) * width + x] = effect.onlyInsideShape ? 255 - letterAlpha : letterAlpha;
        }

    // Blur the copy.
    constexpr int channels = 1; // only alpha
    ink::blur(shape, width, height, channels, effect.blurX * scale, effect.blurY * scale);
    return shape;
}

// Multiplies a pixel and a colour by their shares, and returns the sum as a pixel.
inline std::uint32_t weightedSum(std::uint32_t pixel, float pixelShare, const PremultipliedColor& color, float colorShare) {
    const auto channelSum = [&](int shift, float colorChannel) {
        const float sum = float(pixel >> shift & 255) * pixelShare + colorChannel * colorShare;
        return std::uint32_t(std::min(sum + 0.5F, 255.0F)) << shift;
    };
    return channelSum(24, color.alpha) | channelSum(16, color.red) | channelSum(8, color.green) | channelSum(0, color.blue);
}

// Draws a colour behind a pixel. The pixel hides the colour as far as it is opaque.
inline std::uint32_t withColorBehind(std::uint32_t pixel, const PremultipliedColor& color) {
    const float pixelAlpha = float(pixel >> 24) / 255;
    return weightedSum(pixel, 1, color, 1 - pixelAlpha);
}

// Draws a colour on a pixel. The pixel stays as transparent as it is.
inline std::uint32_t withColorOnTop(std::uint32_t pixel, const PremultipliedColor& color) {
    const float pixelAlpha = float(pixel >> 24) / 255, colorAlpha = color.alpha / 255;
    return weightedSum(pixel, 1 - colorAlpha, color, pixelAlpha);
}

// Adds a glow or a shadow to the letters that `picture` already shows. `scale`: pixels per unit of the text's size.
void applyGlowOrShadow(Bitmap& picture, const TextEffect& effect, double scale) {
    // A glow is a blurred copy of the letters. `shape` contains its strength at each pixel, from 0 to 255.
    const std::vector<float> shape = blurredShape(picture, effect, scale);
    const auto colors = glowColors(effect); // the glow's colour for each strength from 0 to 255
    const auto strengthFactor = float(effect.strength);

    for (std::size_t i = 0; i < shape.size(); ++i) {
        // Find the colour of the glow at this pixel.
        const float strength = std::min(shape[i] * strengthFactor + 0.5F, 255.0F);
        if (strength < 1) continue; // the glow does not reach this pixel
        const PremultipliedColor& glow = colors[std::size_t(strength)];

        // An inner glow lies on the letters, and ends at their edges. Any other glow lies behind the letters.
        std::uint32_t& pixel = picture.pixels()[i];
        pixel = effect.onlyInsideShape ? withColorOnTop(pixel, glow) : withColorBehind(pixel, glow);
    }
}

// Fills `shape` with one colour, behind everything that `picture` already shows. `shape` stores how much of each pixel must be
// filled, from 0 to 255.
void fillBehind(Bitmap& picture, const CoverageMap& shape, Color color, double alpha) {
    // All numbers range from 0 to 255, and 255 stands for 1. So `multiplied` divides the product by 255.
    const auto fullAlpha = std::uint32_t(std::lround(std::clamp(alpha, 0.0, 1.0) * 255));
    const std::uint32_t red = color >> 16 & 255, green = color >> 8 & 255, blue = color & 255;
    const auto multiplied = [](std::uint32_t a, std::uint32_t b) { return (a * b + 127) / 255; };

    for (std::size_t i = 0; i < shape.pixels.size(); ++i) {
        if (!shape.pixels[i]) continue; // nothing to fill
        std::uint32_t& pixel = picture.pixels()[i];
        const std::uint32_t oldAlpha = pixel >> 24;
        if (oldAlpha == 255) continue; // the old colour hides everything behind it

        // The new colour is only visible where the old colour is transparent. For example, if the old colour covers 3/4 of the
        // pixel, the new colour can fill at most 1/4.
        const std::uint32_t addedAlpha = multiplied(multiplied(shape.pixels[i], fullAlpha), 255 - oldAlpha);

        // Add the visible part of the new colour. A simple sum is correct, because the pixels of a Bitmap store colours that are
        // already multiplied by their alpha.
        pixel += addedAlpha << 24 | multiplied(red, addedAlpha) << 16 | multiplied(green, addedAlpha) << 8 |
                 multiplied(blue, addedAlpha);
    }
}

bool hasColouredLetters(cairo_scaled_font_t* font) { // true for a font with emoji
    if (cairo_scaled_font_get_type(font) != CAIRO_FONT_TYPE_FT) return false;
    const FT_Face face = cairo_ft_scaled_font_lock_face(font);
    if (!face) return false;
    const bool isColoured = FT_HAS_COLOR(face);
    cairo_ft_scaled_font_unlock_face(font);
    return isColoured;
}

struct SubpixelPosition {
    int pixel;
    int subpixel; // from 0 to GlyphCache::subpixelPositionCount - 1
};

// Rounds a position to one of the positions within a pixel for which GlyphCache keeps letters.
SubpixelPosition roundedToSubpixel(double x) {
    const double rounded = std::floor(x * GlyphCache::subpixelPositionCount + 0.5) / GlyphCache::subpixelPositionCount;
    const int pixel = int(std::floor(rounded));
    return {pixel, int((rounded - pixel) * GlyphCache::subpixelPositionCount)};
}

} // namespace

// Called before the letters or their outline are drawn into `picture`. Finds out which pixels they will cover.
// - corner: the point of the text box that appears in the picture's upper left pixel
// - scale: pixels per unit of the text box
// - stroke: makes the letters thicker, for a bold font or for an outline
CoverageMap TextLayout::letterShape(const Bitmap& picture, Point corner, double scale, const LetterStroke& stroke) const {
    CoverageMap shape(picture.width(), picture.height());
    lines_->forEachLetter([&](cairo_scaled_font_t* font, PangoGlyph letter, Point positionInBox) {
        if (hasColouredLetters(font)) return; // drawEmoji() draws these letters

        // Find the letter's position in the picture. Round x only to a quarter of a pixel, so that the distances between the
        // letters look even. For y, whole pixels are enough, because all letters of a line have the same baseline.
        const Point position = (positionInBox - corner) * scale;
        const SubpixelPosition x = roundedToSubpixel(position.x);
        const int y = int(std::lround(position.y));

        // Get the shape of the letter in the right size, and add it. The letters are smaller than usual if the text was shrunk to
        // fit into its box.
        const double fontScale = lines_->shrinkFactor * scale;
        const GlyphCache::Mask& mask = fonts().glyphs().findOrRasterise(font, letter, fontScale, stroke, x.subpixel);
        shape.add(mask, x.pixel, y);
    });
    return shape;
}

// Draws the text into a bitmap: first the letters, and then their effects. An effect is an outline, a glow or a shadow. Each
// effect is drawn behind everything that is already there. Only an inner glow is drawn on the letters.
// - corner: the point of the text box that appears in the bitmap's upper left pixel
// - scale: pixels per unit of the text box
void TextLayout::draw(Bitmap& into, Point corner, const std::vector<TextEffect>& effects, double scale) const {
    // Draw the letters. In a bold font, a line along their edges makes them thicker.
    LetterStroke stroke{.boldWidth = lines_->boldStrokeInPixels(scale)};
    constexpr double opaque = 1;
    fillBehind(into, letterShape(into, corner, scale, stroke), color_, opaque); // all letters except emoji
    drawEmoji(into, corner, scale);                                             // emoji have their own colours

    // Draw the effects.
    for (const TextEffect& effect : effects) {
        if (effect.kind == TextEffect::Kind::Outline) {
            // Draw larger letters in the colour of the outline. They are behind the old letters, so only their edges are visible.
            // The next outline makes them even larger, so that it surrounds this outline.
            stroke.addOutline(effect.blurX * scale); // for an outline, blurX is its width
            fillBehind(into, letterShape(into, corner, scale, stroke), effect.color, effect.alpha);
        } else {
            applyGlowOrShadow(into, effect, scale);
        }
    }
}

// Draws only the emoji of the text, for example in a player's name. They have their own colours, so they are not drawn together
// with the other letters.
void TextLayout::drawEmoji(Bitmap& into, Point corner, double scale) const {
    lines_->forEachLetter([&](cairo_scaled_font_t* font, PangoGlyph letter, Point position) {
        if (!hasColouredLetters(font)) return;

        // Move cairo's origin to the place of the letter, and set the size.
        const ink::Context cr = ink::contextOn(into);
        cairo_scale(cr.get(), scale, scale);
        cairo_translate(cr.get(), position.x - corner.x, position.y - corner.y);
        cairo_scale(cr.get(), lines_->shrinkFactor, lines_->shrinkFactor); // below 1 if the text was shrunk to fit into its box

        // Draw the letter. The colour is only used for letters of this font that have no colours of their own.
        cairo_set_scaled_font(cr.get(), font);
        ink::setColor(cr.get(), color_);
        const cairo_glyph_t glyph{letter, 0, 0};
        cairo_show_glyphs(cr.get(), &glyph, 1);
    });
}

} // namespace rt
