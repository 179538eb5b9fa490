#include "FontRecipe.h"

#include "Packing.h"
#include "runtime/data/Json.h"
#include "runtime/data/Utf8.h"
#include "runtime/data/Xml.h"
#include "runtime/display/TextLayout.h"

#include <cmath>
#include <fmt/format.h>
#include <mutex>

namespace assetc {

namespace {

// Distance from the top of a line to its baseline, and height of a line, as fractions of the font size. All texts in the game use
// these values.
constexpr double baselineFactor = 0.95, lineHeightFactor = 1.2;
constexpr int gap = 2; // pixels between two letters on the texture, so that texture smoothing does not mix the letters

rt::Color parseColor(const rt::Value& value) {
    return rt::Color(std::strtoul(value.text("#ffffff").substr(1).c_str(), nullptr, 16));
}

} // namespace

// Reads the description of a bitmap font from a JSON file. The letters of this font are later drawn into a texture. Throws a
// Fault if the file is invalid or incomplete.
FontRecipe::FontRecipe(const fs::path& file) : file_(file), name_(file.stem().string()) {
    // Read the JSON file.
    std::string error;
    const std::optional<rt::Value> json = rt::json::parse(readFile(file), &error);
    if (!json) throw Fault(fmt::format("{}: {}", file.string(), error));
    const rt::Value& recipe = *json;

    // Read which letters the font contains, and how they look.
    atlas_ = recipe["atlas"].text(); // name of the texture that will contain the letters
    letters_ = rt::utf8::decode(recipe["letters"].text());
    format_ = {recipe["font"].text("FontLat"), recipe["size"].number(), parseColor(recipe["color"])};
    format_.weight = recipe["weight"].integer();
    format_.wrap = false; // no line breaks, because each letter is drawn alone
    if (atlas_.empty() || letters_.empty() || format_.size <= 0)
        throw Fault(fmt::format("{}: the keys \"atlas\", \"size\" and \"letters\" are required", file.string()));

    // Add an outline around the letters if the file describes one.
    if (const rt::Value outline = recipe["outline"]; outline.exists()) {
        rt::TextEffect effect{rt::TextEffect::Kind::Outline, parseColor(outline["color"])};
        effect.blurX = effect.blurY = outline["width"].number(); // for an outline, this is its width
        effects_.push_back(effect);
    }

    // Add a shadow if the file describes one. Its default opacity is 1.
    if (const rt::Value shadow = recipe["shadow"]; shadow.exists()) {
        rt::TextEffect effect{rt::TextEffect::Kind::Shadow, parseColor(shadow["color"]), shadow["alpha"].number(1)};
        effect.blurX = effect.blurY = shadow["blur"].number();
        effect.distance = shadow["distance"].number();
        effect.angle = 90; // degrees; the shadow is below the letters
        effects_.push_back(effect);
    }
}

FontRecipe::MadeFont FontRecipe::draw(double scale) const {
    static std::mutex textLayout; // text rendering is not thread-safe
    const std::lock_guard lock(textLayout);
    struct Letter {
        rt::Bitmap picture{0, 0};
        int x = 0, y = 0; // position of `picture`, relative to the upper left corner of the line
        double advance = 0;
    };
    std::vector<Letter> drawn;
    std::vector<AtlasCell> cells;
    for (const char32_t code : letters_) {
        const double maxSide = format_.size * 10; // more space than any letter needs
        const rt::TextLayout textLayout(rt::utf8::encode(code), format_, rt::TextFit::None, maxSide, maxSide);
        Letter letter;
        letter.advance = textLayout.bounds().width * scale;
        if (!textLayout.empty()) {
            const rt::Rect ink = textLayout.paintedBounds(effects_, scale);
            letter.x = int(std::floor(ink.left() * scale));
            letter.y = int(std::floor(ink.top() * scale));
            const int right = int(std::ceil(ink.right() * scale)), bottom = int(std::ceil(ink.bottom() * scale));
            letter.picture = rt::Bitmap(right - letter.x, bottom - letter.y);
            textLayout.draw(letter.picture, {letter.x / scale, letter.y / scale}, effects_, scale);
        }
        cells.push_back({letter.picture.width() + gap, letter.picture.height() + gap});
        drawn.push_back(std::move(letter));
    }

    constexpr int maxSheetSide = 1024; // pixels
    const SheetSize sheet = arrangeCells(cells, maxSheetSide);
    const bool fits = sheet.width > 0;
    if (!fits) throw Fault(fmt::format("The font {} is too large", name_));
    MadeFont made{rt::Bitmap(sheet.width, sheet.height), {}};
    made.descriptor = fmt::format(
        "<font>\n<info face=\"{}\" size=\"{:g}\"/>\n<common lineHeight=\"{:g}\" base=\"{:g}\" scaleW=\"{}\" scaleH=\"{}\" "
        "pages=\"1\"/>\n<pages><page id=\"0\" file=\"{}\"/></pages>\n<chars count=\"{}\">\n",
        rt::xml::escape(name_), format_.size * scale, format_.size * scale * lineHeightFactor,
        format_.size * scale * baselineFactor, sheet.width, sheet.height, rt::xml::escape(atlas_), letters_.size());
    for (std::size_t i = 0; i < drawn.size(); ++i) {
        const Letter& letter = drawn[i];
        made.picture.drawUnsmoothed(letter.picture, {1, 0, 0, 1, double(cells[i].x), double(cells[i].y)});
        made.descriptor += fmt::format(
            "<char id=\"{}\" x=\"{}\" y=\"{}\" width=\"{}\" height=\"{}\" xoffset=\"{}\" yoffset=\"{}\" xadvance=\"{:.2f}\" "
            "page=\"0\" chnl=\"15\"/>\n",
            std::uint32_t(letters_[i]), cells[i].x, cells[i].y, letter.picture.width(), letter.picture.height(), letter.x,
            letter.y, letter.advance);
    }
    made.descriptor += "</chars>\n</font>\n";
    return made;
}

} // namespace assetc
