#include "runtime/display/Text.h"

#include "runtime/data/Log.h"
#include "runtime/data/Utf8.h"
#include "runtime/data/Xml.h"
#include "runtime/gpu/Painter.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_map>

namespace rt {

// All lengths in this class are for the font's own size. A text with a different font size must scale these lengths.
class BitmapFont {
public:
    struct Glyph {
        TexturePtr texture; // null if the character is blank, such as a space
        double x = 0, y = 0, advance = 0;
    };
    double size = 0, lineHeight = 0;
    std::unordered_map<char32_t, Glyph> glyphs;
    std::map<std::pair<char32_t, char32_t>, double> kerning;

    const Glyph* find(char32_t letter) const {
        const auto known = glyphs.find(letter);
        return known == glyphs.end() ? nullptr : &known->second;
    }
    double kerningBetween(char32_t before, char32_t letter) const {
        const auto pair = kerning.find({before, letter});
        return pair == kerning.end() ? 0 : pair->second;
    }
};

namespace {

std::map<std::string, std::shared_ptr<BitmapFont>, std::less<>>& registeredFonts() {
    static std::map<std::string, std::shared_ptr<BitmapFont>, std::less<>> fonts;
    return fonts;
}

std::shared_ptr<BitmapFont> fontNamed(std::string_view name) {
    const auto known = registeredFonts().find(name);
    return known == registeredFonts().end() ? nullptr : known->second;
}

} // namespace

std::shared_ptr<BitmapFont> makeBitmapFont(TexturePtr glyphs, std::string_view descriptorXml) {
    std::string error = "no texture";
    const auto root = glyphs ? xml::parse(descriptorXml, &error) : std::nullopt;
    const xml::Element* info = root ? root->child("info") : nullptr;
    const xml::Element* common = root ? root->child("common") : nullptr;
    const xml::Element* letters = root ? root->child("chars") : nullptr;
    if (!info || !common || !letters) {
        log::warn("A bitmap font cannot be read: {}", root ? "the element info, common or chars is missing" : error);
        return {};
    }
    auto font = std::make_shared<BitmapFont>();
    // Texture pixels per logical unit. All lengths in the font's XML file are in pixels.
    const double scale = glyphs->scale();
    font->size = std::abs(info->number("size", 12)) / scale; // some font tools write a negative size
    font->lineHeight = common->number("lineHeight", font->size) / scale;
    for (const auto& letter : letters->children) {
        BitmapFont::Glyph glyph{
            {}, letter.number("xoffset") / scale, letter.number("yoffset") / scale, letter.number("xadvance") / scale};
        const Rect area{letter.number("x") / scale + glyphs->untrimmedFrame().x,
                        letter.number("y") / scale + glyphs->untrimmedFrame().y, letter.number("width") / scale,
                        letter.number("height") / scale};
        if (!area.empty()) glyph.texture = Texture::region(glyphs, area);
        font->glyphs[char32_t(letter.number("id"))] = std::move(glyph);
    }
    if (const xml::Element* pairs = root->child("kernings"))
        for (const auto& pair : pairs->children)
            font->kerning[{char32_t(pair.number("first")), char32_t(pair.number("second"))}] = pair.number("amount") / scale;
    return font;
}

void registerBitmapFont(std::string name, std::shared_ptr<BitmapFont> font) {
    if (font)
        registeredFonts()[std::move(name)] = std::move(font);
    else
        log::warn("The bitmap font \"{}\" is missing", name);
}

void unregisterBitmapFont(std::string_view name) {
    if (const auto known = registeredFonts().find(name); known != registeredFonts().end()) registeredFonts().erase(known);
}

bool hasBitmapFont(std::string_view name) { return registeredFonts().contains(name); }

// The letters of a text, laid out in rows.
struct BitmapText::Lines {
    struct Letter {
        const BitmapFont::Glyph* glyph;
        double x, y;
    };
    std::shared_ptr<BitmapFont> font;
    double scale = 1;
    std::vector<Letter> letters; // positions relative to the text's top left corner, before scaling by `scale`
    Rect bounds;                 // the position and size of the text in its box

    struct Row {
        std::size_t firstLetter;
        double width;
    };

    // Places all letters in rows. If a row is wider than `room`, breaks it at the last space. Returns the rows.
    std::vector<Row> arrangeInRows(const std::vector<char32_t>& text, double room) {
        letters.clear();
        std::vector<Row> rows{{0, 0}};
        std::size_t wordStart = 0; // index of the first letter after the last space
        double x = 0, wordX = 0, beforeBlank = 0;
        bool canBreak = false; // true if the current row contains a space
        char32_t before = 0;
        const auto newRow = [&](std::size_t first) {
            rows.push_back({first, 0});
            canBreak = false;
        };
        for (const char32_t letter : text) {
            if (letter == '\n') {
                newRow(letters.size());
                x = 0, before = 0, wordStart = letters.size(), wordX = 0;
                continue;
            }
            const BitmapFont::Glyph* glyph = font->find(letter);
            if (!glyph && letter != ' ') continue;
            const double advance = glyph ? glyph->advance : font->size / 4;
            x += font->kerningBetween(before, letter);
            before = letter;
            if (letter == ' ') {
                beforeBlank = rows.back().width;
                x += advance;
                wordStart = letters.size(), wordX = x, canBreak = true;
                continue;
            }
            letters.push_back({glyph, x, double(rows.size() - 1) * font->lineHeight});
            x += advance;
            if (x > room && canBreak) {
                rows.back().width = beforeBlank;
                newRow(wordStart);
                for (std::size_t i = wordStart; i < letters.size(); ++i) {
                    letters[i].x -= wordX;
                    letters[i].y += font->lineHeight;
                }
                x -= wordX, wordX = 0;
            }
            rows.back().width = x;
        }
        return rows;
    }
};

BitmapText::BitmapText(double width, double height, std::string text, std::string font, double size, Color color)
    : text_(std::move(text)), font_(std::move(font)), width_(width), height_(height), size_(size), color_(color) {}

void BitmapText::setText(std::string text) {
    if (text == text_) return;
    text_ = std::move(text);
    lines_.reset();
}

void BitmapText::setSize(double size) {
    size_ = size;
    lines_.reset();
}

void BitmapText::setAlign(Align across, Align down) {
    horizontalAlign_ = across, verticalAlign_ = down;
    lines_.reset();
}

void BitmapText::setFit(TextFit fit) {
    fit_ = fit;
    lines_.reset();
}

const BitmapText::Lines& BitmapText::lines() const {
    if (const auto font = fontNamed(font_); font && font != currentFont_) currentFont_ = font, lines_.reset();
    if (lines_) return *lines_;
    auto lines = std::make_shared<Lines>();
    lines_ = lines;
    lines->font = currentFont_;
    if (!currentFont_) return *lines_;

    const std::vector<char32_t> text = utf8::decode(text_);
    const bool grows = fit_ == TextFit::GrowBoth || fit_ == TextFit::GrowHeight;
    lines->scale = size_ > 0 && lines->font->size > 0 ? size_ / lines->font->size : 1;
    std::vector<Lines::Row> rows;
    double width = 0, height = 0;
    const auto arrange = [&] {
        rows = lines->arrangeInRows(text, fit_ == TextFit::GrowBoth ? 1e9 : width_ / lines->scale);
        width = 0;
        for (const auto& row : rows) width = std::max(width, row.width * lines->scale);
        height = double(rows.size()) * lines->font->lineHeight * lines->scale;
    };
    arrange();
    constexpr double step = 0.95, smallest = 0.2;
    for (const double full = lines->scale;
         fit_ == TextFit::Shrink && (width > width_ || height > height_) && lines->scale > full * smallest;) {
        lines->scale *= step;
        arrange();
    }

    const auto aligned = [](Align align, double room) {
        return align == Align::Left ? 0 : align == Align::Center ? room / 2 : room;
    };
    const double boxWidth = fit_ == TextFit::GrowBoth ? width : width_, boxHeight = grows ? height : height_;
    lines->bounds = {aligned(horizontalAlign_, boxWidth - width), aligned(verticalAlign_, boxHeight - height), width, height};
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const double shift = aligned(horizontalAlign_, width / lines->scale - rows[i].width);
        const std::size_t end = i + 1 < rows.size() ? rows[i + 1].firstLetter : lines->letters.size();
        for (std::size_t k = rows[i].firstLetter; k < end; ++k) lines->letters[k].x += shift;
    }
    return *lines_;
}

Rect BitmapText::textBounds() const { return lines().bounds; }

Rect BitmapText::localBounds() const {
    switch (fit_) {
    case TextFit::None:
    case TextFit::Shrink: return {0, 0, width_, height_};
    case TextFit::GrowHeight: return {0, 0, width_, lines().bounds.height};
    case TextFit::GrowBoth: return {0, 0, lines().bounds.width, lines().bounds.height};
    }
    return {};
}

void BitmapText::paint(Painter& painter) const {
    const Lines& set = lines();
    for (const auto& [glyph, x, y] : set.letters) {
        if (!glyph->texture) continue;
        const Rect area{set.bounds.x + (x + glyph->x) * set.scale, set.bounds.y + (y + glyph->y) * set.scale,
                        glyph->texture->width() * set.scale, glyph->texture->height() * set.scale};
        painter.drawQuad(*glyph->texture, area, color_);
    }
}

} // namespace rt
