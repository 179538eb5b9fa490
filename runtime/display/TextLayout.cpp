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

constexpr double ascent = LineMetrics::ascent, lineHeight = LineMetrics::lineHeight;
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
        const std::string beside = programFiles().root() + "/fonts";
        FcConfigAppFontAddDir(nullptr, reinterpret_cast<const FcChar8*>(beside.c_str()));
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

    void add(std::string name, const std::string& file, double tracking, double embolden) {
        const auto* path = reinterpret_cast<const FcChar8*>(file.c_str());
        int faces = 0;
        FcPattern* pattern = FcFreeTypeQuery(path, 0, nullptr, &faces);
        if (!pattern || !FcConfigAppFontAddFile(nullptr, path)) {
            log::warn("The font \"{}\" cannot be read from {}", name, file);
        } else {
            Font font{{}, 400, tracking, embolden};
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
        const auto known = fontsByName_.find(format.font);
        Font font = known != fontsByName_.end() ? known->second : Font{format.font.empty() ? defaultFont.family : format.font};
        const int weight = format.weight ? format.weight : format.bold ? std::max(font.weight, 700) : font.weight;
        if (weight != font.weight) font.letterSpacing = font.boldStroke = 0;
        font.weight = weight;
        return font;
    }

    PangoContext* pangoContext() const { return pangoContext_; }
    GlyphCache& glyphs() { return glyphs_; }

private:
    // Logs an error if a font is missing, because the system silently uses another font, and all texts then look slightly wrong.
    static void warnIfMissing(const std::string& family) {
        FcPattern* wanted = FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, family.c_str(), nullptr);
        FcObjectSet* nothing = FcObjectSetCreate();
        FcFontSet* found = FcFontList(nullptr, wanted, nothing);
        if (!found || found->nfont == 0)
            log::error("The font \"{}\" is neither installed nor in the game's folder \"fonts\"", family);
        if (found) FcFontSetDestroy(found);
        FcObjectSetDestroy(nothing);
        FcPatternDestroy(wanted);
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

void registerFont(std::string name, std::string file, double tracking, double embolden) {
    fonts().add(std::move(name), file, tracking, embolden);
}

struct TextLayout::Lines {
    std::unique_ptr<PangoLayout, ink::Release<g_object_unref>> pangoLayout;
    double nominalFontSize;        // the font size for which `pangoLayout` was made
    double boldStroke;             // width of the stroke that makes letters bolder, at the font size `nominalFontSize`
    double shrinkFactor = 1;       // factor by which the finished lines are scaled to shrink the text
    std::vector<Point> lineStarts; // left end of each line's baseline, relative to the box
    bool isTextBlank = true;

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
    void wrapAt(double width) const {
        pango_layout_set_width(pangoLayout.get(), width >= 0 && width < maxLineWidth ? int(width * PANGO_SCALE) : -1);
    }

    // Returns the last character of a line, not counting a space or line break. Do not call this for the last line.
    char lastCharacterOf(int line) const {
        const char* const text = pango_layout_get_text(pangoLayout.get());
        int end = pango_layout_get_line_readonly(pangoLayout.get(), line + 1)->start_index - 1;
        if (end > 0 && std::isspace(static_cast<unsigned char>(text[end]))) --end;
        return text[end];
    }

    // Returns true if the last line is much shorter than the longest line and does not begin a new sentence.
    bool isLastLineShort() const {
        // Compare the lengths of the strings, not the widths of the lines. Digits have different widths, so a countdown at the
        // end of a text could otherwise change the line breaks every second.
        int longest = 0, last = 0;
        for (int i = 0; i < lineCount(); ++i) {
            last = pango_layout_get_line_readonly(pangoLayout.get(), i)->length;
            longest = std::max(longest, last);
        }
        return last < longest / 2 && std::string_view(".!?").find(lastCharacterOf(lineCount() - 2)) == std::string_view::npos;
    }

    bool breaksWords() const {
        for (int i = 0; i + 1 < lineCount(); ++i)
            if (lastCharacterOf(i) == '-') return true;
        return false;
    }

    // Makes the text narrower until the last line is long enough and no line ends with a hyphen. Stops before the text would need
    // an additional line.
    void evenOutLines(double width) const {
        const int needed = lineCount();
        const PangoWrapMode wrap = pango_layout_get_wrap(pangoLayout.get());
        while (isLastLineShort() || breaksWords()) {
            const double narrower = widestLineWidth() - 1;
            pango_layout_set_wrap(pangoLayout.get(), PANGO_WRAP_WORD); // do not break words just to make the lines more even
            wrapAt(narrower);
            if (lineCount() > needed || widestLineWidth() > narrower) {
                pango_layout_set_wrap(pangoLayout.get(), wrap);
                return wrapAt(width);
            }
            if (!breaksWords()) width = narrower;
        }
    }

    // Calls visit(font, letter, place) for every visible letter. `place` is the position of the letter's origin in the box.
    template <class Visit>
    void forEachLetter(const Visit& visit) const {
        for (int i = 0; i < lineCount(); ++i) {
            int x = 0;
            for (const GSList* run = pango_layout_get_line_readonly(pangoLayout.get(), i)->runs; run; run = run->next) {
                const auto* item = static_cast<const PangoGlyphItem*>(run->data);
                PangoFont* font = item->item->analysis.font;
                cairo_scaled_font_t* scaled = font ? pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font)) : nullptr;
                for (int k = 0; k < item->glyphs->num_glyphs; ++k) {
                    const PangoGlyphInfo& glyph = item->glyphs->glyphs[k];
                    const Point at{fromPango(x + item->start_x_offset + glyph.geometry.x_offset),
                                   fromPango(glyph.geometry.y_offset - item->y_offset)};
                    x += glyph.geometry.width;
                    // Skip letters that no font contains and leave their space empty.
                    if (scaled && glyph.glyph != PANGO_GLYPH_EMPTY && !(glyph.glyph & PANGO_GLYPH_UNKNOWN_FLAG))
                        visit(scaled, glyph.glyph, lineStarts[std::size_t(i)] + at * shrinkFactor);
                }
            }
        }
    }
};

TextLayout::TextLayout(const std::string& text, const TextFormat& format, TextFit fit, double width, double height)
    : lines_(std::make_unique<Lines>()), fontSize_(format.size > 0.1 ? std::min(format.size, maxFontSize) : 0.1),
      color_(format.color) {
    const Font font = fonts().find(format);
    Lines& lines = *lines_;
    lines.nominalFontSize = fontSize_;
    lines.boldStroke = font.boldStroke * fontSize_;
    lines.pangoLayout.reset(pango_layout_new(fonts().pangoContext()));
    PangoLayout* layout = lines.pangoLayout.get();

    PangoFontDescription* description = pango_font_description_new();
    pango_font_description_set_family(description, font.family.c_str());
    pango_font_description_set_weight(description, PangoWeight(font.weight));
    pango_font_description_set_style(description, format.italic ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
    pango_font_description_set_absolute_size(description, fontSize_ * PANGO_SCALE);
    pango_layout_set_font_description(layout, description);
    pango_font_description_free(description);
    if (font.letterSpacing != 0) {
        PangoAttrList* attributes = pango_attr_list_new();
        pango_attr_list_insert(attributes, pango_attr_letter_spacing_new(int(font.letterSpacing * fontSize_ * PANGO_SCALE)));
        // Turn off kerning if the letters are made bolder. Kerning is designed for the original, thinner letters. With kerning,
        // the bolder digits of "21" would touch.
        if (font.boldStroke != 0) pango_attr_list_insert(attributes, pango_attr_font_features_new("kern 0"));
        pango_layout_set_attributes(layout, attributes);
        pango_attr_list_unref(attributes);
    }
    const std::unique_ptr<char, ink::Release<g_free>> valid(g_utf8_make_valid(text.data(), gssize(text.size())));
    pango_layout_set_text(layout, valid.get(), -1);
    lines.isTextBlank = text.find_first_not_of(" \t\r\n") == std::string::npos;

    const bool wraps = format.wrap && fit != TextFit::GrowBoth;
    // With TextFit::Shrink, the font size is reduced before a long word is broken.
    pango_layout_set_wrap(layout, fit == TextFit::Shrink ? PANGO_WRAP_WORD : PANGO_WRAP_WORD_CHAR);
    const auto heightAt = [&](double scale) {
        const int count = lines.lineCount();
        return count * lineHeight * lines.nominalFontSize * scale + (count - 1) * format.extraLineSpacing;
    };
    const auto fitsAt = [&](double scale) {
        lines.wrapAt(wraps ? width / scale : -1);
        return lines.widestLineWidth() * scale <= width + 0.5 &&
               heightAt(scale) <= height + heightTolerance * lines.nominalFontSize * scale + 0.5;
    };
    const bool grows = fit == TextFit::GrowBoth || fit == TextFit::GrowHeight;
    fits_ = fitsAt(1) || grows;
    if (!fits_ && fit == TextFit::Shrink) {
        double low = std::min(1.0, minFontSize / fontSize_), high = 1;
        fits_ = fitsAt(low);
        for (int step = 0; step < 7 && fits_; ++step) {
            const double middle = (low + high) / 2;
            (fitsAt(middle) ? low : high) = middle;
        }
        lines.shrinkFactor = low;
        if (!fits_) pango_layout_set_wrap(layout, PANGO_WRAP_WORD_CHAR);
        fitsAt(low); // lays out the lines at the final scale
    }
    if (wraps && fits_) lines.evenOutLines(width / lines.shrinkFactor);
    fontSize_ *= lines.shrinkFactor;

    const double textWidth = lines.widestLineWidth() * lines.shrinkFactor, textHeight = heightAt(lines.shrinkFactor);
    const double boxWidth = fit == TextFit::GrowBoth ? textWidth : width, boxHeight = grows ? textHeight : height;
    const auto aligned = [](Align align, double room) {
        return align == Align::Left ? 0 : align == Align::Center ? room / 2 : room;
    };
    const double top = aligned(format.verticalAlign, boxHeight - textHeight);
    bounds_ = {aligned(format.align, boxWidth - textWidth), top, textWidth, textHeight};
    for (int i = 0; i < lines.lineCount(); ++i) {
        const double room = boxWidth - lines.widthOf(i) * lines.shrinkFactor;
        lines.lineStarts.push_back(
            {aligned(format.align, room), top + ascent * fontSize_ + i * (lineHeight * fontSize_ + format.extraLineSpacing)});
    }
}

TextLayout::~TextLayout() = default;

bool TextLayout::empty() const { return lines_->isTextBlank; }

Rect TextLayout::paintedBounds(const std::vector<TextEffect>& effects, double scale) const {
    Rect area;
    for (std::size_t i = 0; i < lines_->lineStarts.size(); ++i) {
        PangoRectangle ink;
        pango_layout_line_get_extents(pango_layout_get_line_readonly(lines_->pangoLayout.get(), int(i)), &ink, nullptr);
        const double k = lines_->shrinkFactor;
        area = area.united({lines_->lineStarts[i].x + fromPango(ink.x) * k, lines_->lineStarts[i].y + fromPango(ink.y) * k,
                            fromPango(ink.width) * k, fromPango(ink.height) * k});
    }
    const double weight = lines_->boldStroke * lines_->shrinkFactor;
    double left = weight / 2 + 2 / scale, top = left + GlyphCache::maxLetterDotShift * weight, right = left, bottom = left;
    for (const TextEffect& effect : effects) {
        if (effect.inner) continue;
        const bool outline = effect.kind == TextEffect::Kind::Outline;
        const double reachX = outline ? effect.blurX : effect.blurX * 1.25 + 2 / scale;
        const double reachY = outline ? effect.blurX : effect.blurY * 1.25 + 2 / scale;
        const double angle = effect.angle * std::numbers::pi / 180;
        const double x = effect.distance * std::cos(angle), y = effect.distance * std::sin(angle);
        left += std::max(0.0, reachX - x), right += std::max(0.0, reachX + x);
        top += std::max(0.0, reachY - y), bottom += std::max(0.0, reachY + y);
    }
    return {area.x - left, area.y - top, area.width + left + right, area.height + top + bottom};
}

namespace {

struct PremultipliedColor {
    float red, green, blue, alpha; // premultiplied, 0 to 255
};

PremultipliedColor premultipliedColor(Color color, double alpha) {
    const auto a = float(std::clamp(alpha, 0.0, 1.0));
    return {float(color >> 16 & 255) * a, float(color >> 8 & 255) * a, float(color & 255) * a, 255 * a};
}

// Returns a table with the colours of a glow. The index in the table is the glow's strength at a pixel, from 0 to 255.
std::array<PremultipliedColor, 256> glowColors(const TextEffect& effect) {
    std::array<PremultipliedColor, 256> table;
    for (std::size_t i = 0; i < table.size(); ++i) {
        const double share = double(i) / 255;
        if (effect.gradient.empty()) {
            table[i] = premultipliedColor(effect.color, effect.alpha * share);
            continue;
        }
        auto after =
            std::find_if(effect.gradient.begin(), effect.gradient.end(), [&](const auto& stop) { return stop.first >= share; });
        if (after == effect.gradient.end()) --after;
        const auto before = after == effect.gradient.begin() || after->first < share ? after : after - 1;
        const double span = after->first - before->first, part = span > 0 ? (share - before->first) / span : 0;
        const auto mix = [&](int shift) {
            const double from = before->second.first >> shift & 255, to = after->second.first >> shift & 255;
            return Color(std::lround(from + (to - from) * part)) << shift;
        };
        const double alpha = before->second.second + (after->second.second - before->second.second) * part;
        table[i] = premultipliedColor(mix(16) | mix(8) | mix(0), alpha * effect.alpha);
    }
    return table;
}

// Adds a glow or shadow to everything that has been drawn so far.
void applyGlow(Bitmap& picture, const TextEffect& effect, double scale) {
    const int width = picture.width(), height = picture.height();
    const double angle = effect.angle * std::numbers::pi / 180;
    const int shiftX = int(std::lround(effect.distance * std::cos(angle) * scale));
    const int shiftY = int(std::lround(effect.distance * std::sin(angle) * scale));
    std::vector<float> plane(std::size_t(width) * std::size_t(height), effect.inner ? 255.0F : 0.0F);
    for (int y = std::max(0, shiftY); y < std::min(height, height + shiftY); ++y)
        for (int x = std::max(0, shiftX); x < std::min(width, width + shiftX); ++x) {
            const auto alpha = float(picture.pixels()[std::size_t(y - shiftY) * width + (x - shiftX)] >> 24);
            plane[std::size_t(y) * width + x] = effect.inner ? 255 - alpha : alpha;
        }
    ink::blur(plane, width, height, 1, effect.blurX * scale, effect.blurY * scale);

    const auto table = glowColors(effect);
    const auto strength = float(effect.strength);
    for (std::size_t i = 0; i < plane.size(); ++i) {
        const float glow = std::min(plane[i] * strength + 0.5F, 255.0F);
        if (glow < 1) continue;
        std::uint32_t& pixel = picture.pixels()[i];
        const PremultipliedColor& t = table[std::size_t(glow)];
        const float alpha = float(pixel >> 24) / 255;
        // Draw an inner glow in front of the letters, and an outer glow behind them.
        const float ours = effect.inner ? alpha : 1 - alpha, theirs = effect.inner ? 1 - t.alpha / 255 : 1;
        const auto part = [&](int shift, float added) {
            return std::uint32_t(std::min(float(pixel >> shift & 255) * theirs + added * ours + 0.5F, 255.0F)) << shift;
        };
        pixel = part(24, t.alpha) | part(16, t.red) | part(8, t.green) | part(0, t.blue);
    }
}

// Fills `shape` with one colour, behind everything that has been drawn so far.
void fillBehind(Bitmap& picture, const CoverageMap& shape, Color color, double alpha) {
    const auto full = std::uint32_t(std::lround(std::clamp(alpha, 0.0, 1.0) * 255));
    const std::uint32_t red = color >> 16 & 255, green = color >> 8 & 255, blue = color & 255;
    const auto share = [](std::uint32_t value, std::uint32_t of) { return (value * of + 127) / 255; };
    for (std::size_t i = 0; i < shape.pixels.size(); ++i) {
        if (!shape.pixels[i]) continue;
        std::uint32_t& pixel = picture.pixels()[i];
        if (pixel >> 24 == 255) continue;
        const std::uint32_t a = share(share(shape.pixels[i], full), 255 - (pixel >> 24));
        pixel += a << 24 | share(red, a) << 16 | share(green, a) << 8 | share(blue, a);
    }
}

bool hasColouredLetters(cairo_scaled_font_t* font) {
    const FT_Face face = cairo_scaled_font_get_type(font) == CAIRO_FONT_TYPE_FT ? cairo_ft_scaled_font_lock_face(font) : nullptr;
    const bool coloured = face && FT_HAS_COLOR(face);
    if (face) cairo_ft_scaled_font_unlock_face(font);
    return coloured;
}

} // namespace

void TextLayout::draw(Bitmap& into, Point corner, const std::vector<TextEffect>& effects, double scale) const {
    const double letterScale = lines_->shrinkFactor * scale;
    const double weight = lines_->boldStroke * letterScale;
    const auto cover = [&](double stroke) {
        CoverageMap shape(into.width(), into.height());
        lines_->forEachLetter([&](cairo_scaled_font_t* font, PangoGlyph letter, Point place) {
            if (hasColouredLetters(font)) return;
            const Point pixel = (place - corner) * scale;
            const double x = std::floor(pixel.x * GlyphCache::subpixelPositions + 0.5) / GlyphCache::subpixelPositions;
            const int whole = int(std::floor(x)), phase = int((x - whole) * GlyphCache::subpixelPositions);
            shape.add(fonts().glyphs().findOrRasterise(font, letter, letterScale, weight, stroke, phase), whole,
                      int(std::lround(pixel.y)));
        });
        return shape;
    };
    double rim = weight;
    fillBehind(into, cover(rim), color_, 1);
    drawColouredLetters(into, corner, scale);
    for (const TextEffect& effect : effects) {
        if (effect.kind != TextEffect::Kind::Outline) {
            applyGlow(into, effect, scale);
            continue;
        }
        rim += 2 * effect.blurX * scale;
        fillBehind(into, cover(rim), effect.color, effect.alpha);
    }
}

// Draws only the letters that have their own colours. These are emoji, for example in a player's name.
void TextLayout::drawColouredLetters(Bitmap& into, Point corner, double scale) const {
    lines_->forEachLetter([&](cairo_scaled_font_t* font, PangoGlyph letter, Point place) {
        if (!hasColouredLetters(font)) return;
        const ink::Context cr = ink::contextOn(into);
        cairo_scale(cr.get(), scale, scale);
        cairo_translate(cr.get(), place.x - corner.x, place.y - corner.y);
        cairo_scale(cr.get(), lines_->shrinkFactor, lines_->shrinkFactor);
        cairo_set_scaled_font(cr.get(), font);
        ink::setColor(cr.get(), color_);
        const cairo_glyph_t glyph{letter, 0, 0};
        cairo_show_glyphs(cr.get(), &glyph, 1);
    });
}

} // namespace rt
