#include "Project.h"
#include "runtime/app/App.h"
#include "runtime/data/Census.h"
#include "runtime/display/TextLayout.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

using namespace rt;

TextFormat createTextFormat(double size) {
    TextFormat format;
    format.font = "FontLat";
    format.size = size;
    return format;
}

Bitmap drawText(const TextLayout& text, const std::vector<TextEffect>& effects, double scale) {
    const Rect area = text.paintedBounds(effects, scale);
    Bitmap picture(int(std::ceil(area.width * scale)) + 1, int(std::ceil(area.height * scale)) + 1);
    text.draw(picture, {area.x, area.y}, effects, scale);
    return picture;
}

TEST(Text, ShrinksUntilEveryWordFits) {
    for (const char* text : {"Play", "Herzlichen Glückwunsch zum Bestehen des Spiels", "Поздравляем с завершением уровня",
                             "Freundschaftsbeziehungen"}) {
        const TextLayout set(text, createTextFormat(40), TextFit::Shrink, 200, 60);
        EXPECT_TRUE(set.fits()) << text;
        EXPECT_LE(set.bounds().width, 200.5) << text;
        EXPECT_EQ(set.fontSize() == 40, std::string(text) == "Play") << text;
    }
    EXPECT_FALSE(TextLayout("Herzlichen Glückwunsch", createTextFormat(40), TextFit::None, 100, 60).fits());
}

TEST(Text, AvoidsSingleWordOnLastLine) {
    const TextLayout even("The boss is rubbing his hands!", createTextFormat(40), TextFit::Shrink, 600, 100);
    EXPECT_LT(even.bounds().width, 450);
    EXPECT_EQ(even.bounds().height, 2 * LineMetrics::lineHeightFactor * 40);
    EXPECT_EQ(even.fontSize(), 40);
    const TextLayout hyphened("Harvest it and throw-it at him!", createTextFormat(40), TextFit::Shrink, 600, 100);
    EXPECT_LT(hyphened.bounds().width, 400) << "a word must not be split at its hyphen";
    const TextLayout sentences("The boss is rubbing his hands. Stop him!", createTextFormat(40), TextFit::Shrink, 700, 100);
    EXPECT_GT(sentences.bounds().width, 600) << "the first sentence must stay on one line";
    const TextLayout broken("Freundschaftsbeziehungen", createTextFormat(40), TextFit::GrowHeight, 550, 0);
    EXPECT_LE(broken.bounds().width, 550);
}

TEST(Text, GapBetweenLetterAndItsDotsStaysVisible) {
    for (const char* letter : {"!", "?", "i", "Ö", "й"}) {
        const Bitmap picture = drawText(TextLayout(letter, createTextFormat(40), TextFit::None, 100, 40), {}, 1);
        int parts = 0;
        for (int y = 1; y < picture.height(); ++y) {
            const auto paintedBounds = [&](int row) {
                const std::uint32_t* const first = picture.pixels() + row * picture.width();
                return std::any_of(first, first + picture.width(), [](std::uint32_t pixel) { return pixel >> 24 > 128; });
            };
            parts += paintedBounds(y) && !paintedBounds(y - 1);
        }
        EXPECT_EQ(parts, 2) << letter;
    }
}

TEST(Text, LetterOutlineHasNoHoles) {
    TextEffect rim;
    rim.kind = TextEffect::Kind::Outline, rim.blurX = 7;
    const Bitmap picture = drawText(TextLayout("8", createTextFormat(72), TextFit::None, 100, 100), {rim}, 1);
    int parts = 0;
    const auto paintedBounds = [&](int y) { return picture.pixels()[y * picture.width() + picture.width() / 2] >> 24 > 128; };
    for (int y = 1; y < picture.height(); ++y) parts += paintedBounds(y) && !paintedBounds(y - 1);
    EXPECT_EQ(parts, 1);
}

TEST(Text, BoxAdaptsToLengthOfText) {
    const auto text = make<Text>(200, 10, "one two three four five six seven eight", createTextFormat(30));
    text->setFit(TextFit::GrowHeight);
    const double height = text->height();
    EXPECT_EQ(text->width(), 200);
    text->setText("one");
    EXPECT_LT(text->height() * 2, height);
    text->setFit(TextFit::GrowWidthAndHeight);
    EXPECT_LT(text->width(), 100);
}

TEST(Text, OutlineGlowAndShadowAreNotCutOff) {
    TextEffect rim, glow, shadow;
    rim.kind = TextEffect::Kind::Outline, rim.blurX = 5;
    glow.blurX = glow.blurY = 12, glow.strength = 10;
    shadow.kind = TextEffect::Kind::Shadow, shadow.blurX = shadow.blurY = 4, shadow.distance = 15, shadow.angle = 45;
    for (const auto& effects : std::vector<std::vector<TextEffect>>{{}, {rim}, {glow}, {shadow}, {rim, glow, shadow}})
        for (const double scale : {0.4, 1.0, 2.0}) {
            const Bitmap picture =
                drawText(TextLayout("Ёжик Äjgy", createTextFormat(30), TextFit::None, 300, 40), effects, scale);
            EXPECT_FALSE(picture.isTransparent());
            const int right = picture.width() - 1, bottom = picture.height() - 1;
            int cut = 0;
            for (int x = 0; x <= right; ++x)
                cut += picture.pixels()[x] >> 24 > 8 || picture.pixels()[bottom * picture.width() + x] >> 24 > 8;
            for (int y = 0; y <= bottom; ++y)
                cut += picture.pixels()[y * picture.width()] >> 24 > 8 || picture.pixels()[y * picture.width() + right] >> 24 > 8;
            EXPECT_EQ(cut, 0) << effects.size() << " effects at scale " << scale;
        }
}

TEST(Text, ShowsNamesInAnyWritingSystem) {
    for (const char* name : {"玩家", "שלום", "Ωmega", "caf\xe9", "\xf0\x9f\x8d\x85 Tom"})
        EXPECT_FALSE(drawText(TextLayout(name, createTextFormat(30), TextFit::Shrink, 200, 40), {}, 1).isTransparent()) << name;
    EXPECT_TRUE(TextLayout(" \n ", createTextFormat(30), TextFit::Shrink, 200, 40).empty());
    EXPECT_LT(TextLayout("MM", createTextFormat(1e12), TextFit::None, 1e12, 40).bounds().width, 1e6)
        << "the font size must be limited";
}

TEST(Text, StaysSharpAtFractionalPositions) {
    App::Options options;
    options.renderMode = Renderer::RenderMode::Offscreen;
    options.wallClockFollowsGameTime = true;
    options.width = options.height = 200;
    options.storageFolder = scratchPath("text");
    ASSERT_TRUE(app().start(options));
    const auto text = stage().content().add(make<Text>(200, 40, "HILL", createTextFormat(30)));
    text->setTextColor(0xffffff);
    const auto shownAt = [&](double x) {
        text->setPosition(x, x);
        for (int i = 0; i < 3; ++i) app().stepAndDraw();
        return stage().snapshot().readPixels(0, 0, 200, 200);
    };
    const auto whole = shownAt(20);
    EXPECT_GT(std::ranges::count(whole, 0xffffffff), 200);
    EXPECT_EQ(whole, shownAt(20.4));
    renderer().recreateGraphicsContext();
    EXPECT_EQ(whole, shownAt(20));
    text->setEffects({{.kind = TextEffect::Kind::Outline, .color = 0xff0000, .blurX = 2}});
    EXPECT_GT(std::ranges::count(shownAt(20), 0xffff0000), 200);
    shutDown();
    std::filesystem::remove_all(options.storageFolder);
}

std::shared_ptr<BitmapFont> createDigitFont(int advance) {
    std::string xml = "<font><info size=\"20\"/><common lineHeight=\"24\"/><chars>";
    for (int i = 0; i < 10; ++i)
        xml += fmt::format(R"(<char id="{}" x="{}" y="0" width="10" height="20" xoffset="0" yoffset="0" xadvance="{}"/>)",
                           '0' + i, i * 10, advance);
    return makeBitmapFont(Texture::fromBitmap(Bitmap(100, 20)),
                          xml + R"(<char id="32" width="0" height="0" xadvance="5"/></chars></font>)");
}

TEST(Text, InvisibleTextGetsNoTexture) {
    App::Options options;
    options.renderMode = Renderer::RenderMode::Offscreen;
    options.wallClockFollowsGameTime = true;
    options.width = options.height = 200;
    options.storageFolder = scratchPath("text");
    ASSERT_TRUE(app().start(options));
    const auto list = stage().content().add(make<Sprite>());
    for (int row = 0; row < 100; ++row) list->add(make<Text>(200, 40, "HILL", createTextFormat(20)))->setY(100 * row);
    app().stepAndDraw();
    const std::size_t atItsTop = census::textureCount();
    list->setY(-5000);
    list->setClip(Rect{0, 5000, 200, 50});
    app().stepAndDraw();
    EXPECT_EQ(census::textureCount(), atItsTop + 1);
    shutDown();
    std::filesystem::remove_all(options.storageFolder);
}

TEST(BitmapText, UsesNewFontAfterFontIsReplaced) {
    registerBitmapFont("digits", createDigitFont(10));
    const auto text = make<BitmapText>(100, 100, "123 45", "digits");
    EXPECT_EQ(text->textBounds().width, 55);
    registerBitmapFont("digits", createDigitFont(12));
    EXPECT_EQ(text->textBounds().width, 65);
    unregisterBitmapFont("digits");
    text->setText("123456789 12345 1"); // becomes three lines with the widths 108, 60 and 12
    EXPECT_EQ(text->textBounds().height, 3 * 24 - 24);
    EXPECT_FALSE(hasBitmapFont("digits"));
    EXPECT_EQ(makeBitmapFont({}, "<font/>"), nullptr);
}

TEST(Bitmap, DecodesPngAndRejectsDamagedFiles) {
    Bitmap bitmap(300, 200);
    bitmap.writePixels(1, 1, 2, 1, {0x80ff8040, 0xff102030});
    const std::string png = bitmap.png();
    const auto decoded = decodePicture(png);
    ASSERT_TRUE(decoded);
    EXPECT_EQ(decoded->readPixels(1, 1, 3, 1), (std::vector<std::uint32_t>{0x80ff8040, 0xff102030, 0}));
    EXPECT_FALSE(decodePicture(png, 299));
    EXPECT_FALSE(decodePicture(png.substr(0, png.size() / 2)));
    EXPECT_FALSE(decodePicture("GIF89a"));
    EXPECT_TRUE(bitmap.readPixels(-5, -5, 2, 2) == std::vector<std::uint32_t>(4));
}

TEST(Bitmap, RejectsTruncatedJpegWithThumbnail) {
    using namespace std::string_literals;
    const std::string start = "\xff\xd8"s, end = "\xff\xd9"s;
    const std::string thumbnail = "\xff\xfe\0\4"s + end; // only the end of a thumbnail, in a comment
    const std::string quantization = "\xff\xdb\0\x43\0"s + std::string(64, '\1');
    const std::string size = "\xff\xc0\0\x0b\x08\0\x08\0\x08\1\1\x11\0"s; // 8x8 pixels in shades of grey
    const std::string oneCode = "\1"s + std::string(16, '\0');            // a Huffman table with a single code
    const std::string codes = "\xff\xc4\0\x14\0"s + oneCode + "\xff\xc4\0\x14\x10"s + oneCode;
    const std::string pixels = "\xff\xda\0\x08\1\1\0\0\x3f\0\x3f"s;
    const std::string truncated = start + thumbnail + quantization + size + codes + pixels;
    EXPECT_TRUE(decodePicture(truncated + end));
    EXPECT_FALSE(decodePicture(truncated));
}

} // namespace
