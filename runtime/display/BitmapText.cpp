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
        double offsetX = 0, offsetY = 0, advance = 0;
    };
    double size = 0, lineHeight = 0;
    std::unordered_map<char32_t, Glyph> glyphs;
    std::map<std::pair<char32_t, char32_t>, double> kerning; // changes of the distance between two letters

    const Glyph* find(char32_t letter) const {
        const auto entry = glyphs.find(letter);
        return entry == glyphs.end() ? nullptr : &entry->second;
    }
    double kerningBetween(char32_t left, char32_t right) const {
        const auto entry = kerning.find({left, right});
        return entry == kerning.end() ? 0 : entry->second;
    }
};

namespace {

std::map<std::string, std::shared_ptr<BitmapFont>, std::less<>>& registeredFonts() {
    static std::map<std::string, std::shared_ptr<BitmapFont>, std::less<>> fonts;
    return fonts;
}

std::shared_ptr<BitmapFont> fontNamed(std::string_view name) {
    const auto entry = registeredFonts().find(name);
    return entry == registeredFonts().end() ? nullptr : entry->second;
}

// Cuts a rectangle out of a picture. `area` is measured from the upper left corner of the picture.
TexturePtr cutOut(const TexturePtr& picture, const Rect& area) {
    // Texture::region() measures from the first stored pixel. If the picture has a transparent margin of 10 units, which is not
    // stored, the corner of the picture is at (-10, -10).
    const Rect& wholePicture = picture->untrimmedFrame();
    return Texture::region(picture, {wholePicture.x + area.x, wholePicture.y + area.y, area.width, area.height});
}

// Reads one letter of a bitmap font from its XML element. `allLetters` is a picture that contains all letters of the font.
BitmapFont::Glyph readGlyph(const xml::Element& letter, const TexturePtr& allLetters) {
    // The lengths in the XML file are in pixels. Convert them to logical units, the units in which texts are laid out.
    const auto length = [&](const char* name) { return letter.number(name) / allLetters->scale(); };

    // Read where the letter's picture is drawn in a text, and how far away the next letter begins.
    BitmapFont::Glyph glyph{
        .texture = {}, .offsetX = length("xoffset"), .offsetY = length("yoffset"), .advance = length("xadvance")};

    // Cut the letter out of the picture. A space has no size there, and needs no texture.
    const Rect area{length("x"), length("y"), length("width"), length("height")};
    if (!area.empty()) glyph.texture = cutOut(allLetters, area);
    return glyph;
}

} // namespace

// Makes a bitmap font: a font whose letters are small pictures. `texture` is one large picture with all letters. `descriptorXml`
// describes where each letter is on this picture. Returns null if the texture is missing or the XML is damaged.
std::shared_ptr<BitmapFont> makeBitmapFont(TexturePtr texture, std::string_view descriptorXml) {
    // Read the XML file, and find its main elements.
    std::string error = "no texture"; // parse() replaces this text if the XML is invalid
    const auto root = texture ? xml::parse(descriptorXml, &error) : std::nullopt;
    const xml::Element* info = root ? root->child("info") : nullptr;
    const xml::Element* common = root ? root->child("common") : nullptr;
    const xml::Element* letters = root ? root->child("chars") : nullptr;
    if (!info || !common || !letters) {
        log::warn("A bitmap font cannot be read: {}", root ? "the element info, common or chars is missing" : error);
        return {};
    }

    // Read the size of the font and the height of its lines. The lengths in the XML file are in pixels. Dividing by `scale`
    // converts them to logical units, the units in which texts are laid out.
    auto font = std::make_shared<BitmapFont>();
    const double scale = texture->scale();                               // pixels per logical unit
    font->size = std::abs(info->number("size", 12)) / scale;             // some font tools write a negative size
    font->lineHeight = common->number("lineHeight", font->size) / scale; // the default is only for damaged files

    // Read the letters.
    for (const auto& letter : letters->children) font->glyphs[char32_t(letter.number("id"))] = readGlyph(letter, texture);

    // Read the kerning. It changes the distance between two letters, for example to move "A" and "V" closer together.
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
    const auto entry = registeredFonts().find(name);
    if (entry != registeredFonts().end()) registeredFonts().erase(entry);
}

bool hasBitmapFont(std::string_view name) { return registeredFonts().contains(name); }

namespace {

double alignedOffset(Align align, double freeSpace) {
    return align == Align::Left ? 0 : align == Align::Center ? freeSpace / 2 : freeSpace;
}

} // namespace

// The letters of a text, laid out in rows.
struct BitmapText::TextLines {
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
        double width; // not scaled yet, like the positions of the letters
    };
    std::vector<Row> rows;

    // Arranges the text in rows that are at most `maxWidth` wide after scaling. Sets the size of `bounds`.
    void arrange(const std::vector<char32_t>& text, double newScale, double maxWidth) {
        scale = newScale;
        breakIntoRows(text, maxWidth / scale);
        bounds.width = 0;
        for (const Row& row : rows) bounds.width = std::max(bounds.width, row.width * scale);
        bounds.height = double(rows.size()) * font->lineHeight * scale;
    }

    // Moves the letters of each row, which all start at x = 0 after arrange().
    void alignRows(Align align) {
        const double widestRow = bounds.width / scale;
        for (std::size_t i = 0; i < rows.size(); ++i) {
            const double offset = alignedOffset(align, widestRow - rows[i].width);
            const std::size_t rowEnd = i + 1 < rows.size() ? rows[i + 1].firstLetter : letters.size();
            for (std::size_t k = rows[i].firstLetter; k < rowEnd; ++k) letters[k].x += offset;
        }
    }

    // Places all letters in rows. If a row gets wider than `maxWidth`, moves its last word to a new row. `maxWidth` is not
    // scaled, like the width of a row.
    void breakIntoRows(const std::vector<char32_t>& text, double maxWidth) {
        letters.clear();
        rows = {{.firstLetter = 0, .width = 0}};
        double x = 0; // where the next letter begins
        char32_t previousLetter = 0;
        // The last word of the current row, and the width of the row without this word.
        std::size_t wordStart = 0; // index of the word's first letter
        double wordX = 0, widthWithoutWord = 0;
        bool hasSpace = false; // true if the current row contains a space, so that it can be broken
        for (const char32_t letter : text) {
            if (letter == '\n') {
                rows.push_back({.firstLetter = letters.size(), .width = 0});
                x = wordX = 0;
                wordStart = letters.size();
                previousLetter = 0;
                hasSpace = false;
                continue;
            }
            const BitmapFont::Glyph* glyph = font->find(letter);
            if (!glyph && letter != ' ') continue; // the font does not contain this letter
            const double advance = glyph ? glyph->advance : font->size / 4;
            x += font->kerningBetween(previousLetter, letter);
            previousLetter = letter;
            if (letter == ' ') {
                widthWithoutWord = rows.back().width;
                x += advance;
                wordStart = letters.size();
                wordX = x;
                hasSpace = true;
                continue;
            }
            letters.push_back({glyph, x, double(rows.size() - 1) * font->lineHeight});
            x += advance;
            if (x > maxWidth && hasSpace) {
                rows.back().width = widthWithoutWord;
                rows.push_back({.firstLetter = wordStart, .width = 0});
                for (std::size_t i = wordStart; i < letters.size(); ++i) {
                    letters[i].x -= wordX;
                    letters[i].y += font->lineHeight;
                }
                x -= wordX;
                wordX = 0;
                hasSpace = false;
            }
            rows.back().width = x;
        }
    }
};

BitmapText::BitmapText(double width, double height, std::string text, std::string font, double size, Color color)
    : text_(std::move(text)), font_(std::move(font)), width_(width), height_(height), fontSize_(size), color_(color) {}

void BitmapText::setText(std::string text) {
    if (text == text_) return;
    text_ = std::move(text);
    lines_.reset();
}

void BitmapText::setFontSize(double size) {
    fontSize_ = size;
    lines_.reset();
}

void BitmapText::setAlign(Align horizontal, Align vertical) {
    horizontalAlign_ = horizontal;
    verticalAlign_ = vertical;
    lines_.reset();
}

void BitmapText::setFit(TextFit fit) {
    fit_ = fit;
    lines_.reset();
}

// Returns the letters of this text, laid out in lines. Lays them out again if something has changed, such as the font.
const BitmapText::TextLines& BitmapText::lines() const {
    // The game can register another font under the same name. Then use the new font. If no font has this name any more, keep the
    // current font.
    const auto registeredFont = fontNamed(font_);
    if (registeredFont && registeredFont != currentFont_) {
        currentFont_ = registeredFont;
        lines_.reset();
    }

    // `lines_` is null if the text must be laid out again.
    if (!lines_) lines_ = std::make_shared<TextLines>(layOutLines());
    return *lines_;
}

// Lays out the letters of this text in lines, and places the lines in the text's box. If the text is too large for the box,
// `fit_` decides whether the letters shrink, the box grows, or the text extends beyond the box.
BitmapText::TextLines BitmapText::layOutLines() const {
    TextLines lines;
    lines.font = currentFont_;
    if (!currentFont_) return lines; // without a font, there are no letters

    // Lay out the letters in the requested size. A line may be as wide as the box. If the box grows in both directions, a line
    // may have any width.
    const std::vector<char32_t> text = utf8::decode(text_);
    const double fullScale = fontSize_ > 0 && currentFont_->size > 0 ? fontSize_ / currentFont_->size : 1;
    const double maxWidth = fit_ == TextFit::GrowWidthAndHeight ? HUGE_VAL : width_;
    lines.arrange(text, fullScale, maxWidth);

    // Make the letters smaller, by 5 % each time, until the text fits into the box. Stop at about a fifth of the requested size.
    if (fit_ == TextFit::Shrink) {
        constexpr double shrinkStep = 0.95, minShrinkFactor = 0.2;
        while ((lines.bounds.width > width_ || lines.bounds.height > height_) && lines.scale > fullScale * minShrinkFactor)
            lines.arrange(text, lines.scale * shrinkStep, maxWidth);
    }

    // Calculate the size of the box. If the box grows, it becomes as large as the text.
    const bool boxGrows = fit_ == TextFit::GrowWidthAndHeight || fit_ == TextFit::GrowHeight;
    const double boxWidth = fit_ == TextFit::GrowWidthAndHeight ? lines.bounds.width : width_;
    const double boxHeight = boxGrows ? lines.bounds.height : height_;

    // Align the whole text in its box. Then align each line within the text.
    lines.bounds.x = alignedOffset(horizontalAlign_, boxWidth - lines.bounds.width);
    lines.bounds.y = alignedOffset(verticalAlign_, boxHeight - lines.bounds.height);
    lines.alignRows(horizontalAlign_);
    return lines;
}

Rect BitmapText::textBounds() const { return lines().bounds; }

// Returns the text's box, in the text's own coordinates. Depending on `fit_`, the box keeps its size or adapts to the text.
Rect BitmapText::localBounds() const {
    switch (fit_) {
    case TextFit::None:
    case TextFit::Shrink: return {0, 0, width_, height_}; // the box keeps its size
    case TextFit::GrowHeight: return {0, 0, width_, lines().bounds.height};
    case TextFit::GrowWidthAndHeight: return {0, 0, lines().bounds.width, lines().bounds.height};
    }
    return {};
}

// Draws the text. Each letter is a small picture from the font's texture.
void BitmapText::paint(Painter& painter) const {
    const TextLines& text = lines();
    for (const auto& [glyph, x, y] : text.letters) {
        if (!glyph->texture) continue; // a space has no picture

        // Calculate where the letter appears in the text's box. `text.bounds` is the place of the whole text. The other lengths
        // are for the font's own size, so `text.scale` converts them to the size of this text.
        const Rect area{text.bounds.x + (x + glyph->offsetX) * text.scale, text.bounds.y + (y + glyph->offsetY) * text.scale,
                        glyph->texture->width() * text.scale, glyph->texture->height() * text.scale};
        painter.drawQuad(*glyph->texture, area, color_);
    }
}

} // namespace rt
