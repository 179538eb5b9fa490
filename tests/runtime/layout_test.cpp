#include "runtime/layout/Layout.h"

#include "Project.h"
#include "runtime/data/Log.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

namespace {

using namespace rt;

class LayoutTest : public testing::Test {
protected:
    LayoutTest() {
        setLayoutFolder(PROJECT_FOLDER + "/tests/fixtures/layouts");
        log::setSink([this](log::LogLevel, const std::string& line) { log_ += line + "\n"; });
    }
    ~LayoutTest() override {
        log::setSink({});
        std::filesystem::remove_all(folder_);
    }

    // Creates a layout file "Broken.svg" that contains `svg`, and loads this layout. `svg` begins on the second line of the file.
    LayoutPtr loadSvg(const char* svg) {
        std::filesystem::create_directories(folder_);
        std::ofstream(folder_ + "/Broken.svg") << "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:inkscape=\"x\">\n"
                                               << svg << "</svg>";
        setLayoutFolder(folder_);
        return loadLayout("Broken");
    }

    std::string log_;
    const std::string folder_ = scratchPath("layouts");
};

const LayoutChild& findChild(const Layout& layout, std::string_view name) {
    static const LayoutChild none;
    for (const LayoutChild& child : layout.children(0))
        if (child.name == name) return child;
    ADD_FAILURE() << "the layout has no child " << name;
    return none;
}

// Returns the bounds of the painted pixels, accurate to half a unit of the drawing.
Rect paintedBounds(const Layout& layout, int frame) {
    constexpr int margin = 20, scale = 2;
    const Rect area = layout.bounds(frame).grown(margin);
    Bitmap picture(int(area.width * scale) + 1, int(area.height * scale) + 1);
    layout.draw(picture, frame, {scale, 0, 0, scale, -area.x * scale, -area.y * scale});
    Rect all;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixels()[y * picture.width() + x] >> 24 > 16) all = all.united({double(x), double(y), 1, 1});
    return {all.x / scale + area.x, all.y / scale + area.y, all.width / scale, all.height / scale};
}

TEST_F(LayoutTest, BoundsEncloseExactlyThePaintedPixels) {
    for (const char* name : {"Notice", "ui.clips::SignButton"}) {
        const LayoutPtr layout = loadLayout(name);
        ASSERT_TRUE(layout) << name;
        for (int frame = 0; frame < layout->frameCount(); ++frame) {
            const Rect told = layout->bounds(frame), seen = paintedBounds(*layout, frame);
            EXPECT_NEAR(told.x, seen.x, 1) << name << ", frame " << frame;
            EXPECT_NEAR(told.y, seen.y, 1) << name << ", frame " << frame;
            EXPECT_NEAR(told.right(), seen.right(), 1) << name << ", frame " << frame;
            EXPECT_NEAR(told.bottom(), seen.bottom(), 1) << name << ", frame " << frame;
        }
    }
}

TEST_F(LayoutTest, PropertiesOfNamedElementsAreReadFromLayoutFile) {
    const LayoutPtr notice = loadLayout("Notice");
    ASSERT_TRUE(notice);
    std::vector<std::string> names;
    for (const LayoutChild& child : notice->children(0)) names.push_back(child.name);
    EXPECT_EQ(names, (std::vector<std::string>{"header_text", "desc_text", "avatar", "state", "play_button", "play_button"}));

    const LayoutChild &header = findChild(*notice, "header_text"), &button = findChild(*notice, "play_button"),
                      &state = findChild(*notice, "state");
    EXPECT_EQ(header.kind, LayoutChild::Kind::Text);
    EXPECT_EQ(header.text, "Harvest");
    EXPECT_EQ(header.format.verticalAlign, Align::Center);
    EXPECT_EQ(header.width, 360);
    ASSERT_EQ(header.effects.size(), 2U); // the outline and the shadow
    EXPECT_EQ(header.effects[1].color, 0x260a44U);
    EXPECT_NEAR(header.effects[1].distance, 5, 1e-9);

    EXPECT_EQ(button.classPath, "ui.clips::SignButton");
    EXPECT_EQ(button.baseClass, "ui.clips::BaseButton");
    EXPECT_EQ(button.x, 300); // x of the button's centre, which is the origin of its drawing; the left edge is at 190
    EXPECT_EQ(button.layout->frameLabel(1), "");
    EXPECT_EQ(button.layout->frameLabel(2), "down");
    const LayoutChild& mirrored = notice->children(0).back();
    EXPECT_EQ(mirrored.scaleX, -0.5);
    EXPECT_EQ(mirrored.rotation, 0);
    EXPECT_FALSE(mirrored.visible);

    EXPECT_EQ(state.classPath, "Notice/state");
    EXPECT_EQ(state.layout->frameCount(), 2);
    EXPECT_EQ(findChild(*notice, "avatar").classPath, "PlaceHolder");
}

TEST_F(LayoutTest, ButtonBackgroundCanBeDrawnWithoutItsText) {
    const LayoutPtr button = loadLayout("ui.clips::SignButton");
    ASSERT_TRUE(button);
    Bitmap whole(220, 80), plate(220, 80);
    button->draw(whole, 0, {1, 0, 0, 1, 110, 40});
    button->drawDecoration(plate, 0, {1, 0, 0, 1, 110, 40});
    const auto light = [](const Bitmap& bitmap) {
        int count = 0;
        for (int i = 0; i < 220 * 80; ++i) count += (bitmap.pixels()[i] & 0xff) > 0xd0;
        return count;
    };
    EXPECT_GT(light(whole), 100);
    EXPECT_EQ(light(plate), 0);
}

TEST_F(LayoutTest, ErrorContainsLineOfInvalidElement) {
    EXPECT_FALSE(loadSvg("<g>\n<rect width=\"3\" height=\"3\"/>\n"));
    EXPECT_NE(log_.find("Broken.svg:4"), std::string::npos) << log_;
    log_.clear();
    const LayoutPtr half = loadSvg(R"(
        <image inkscape:label="a" href="Gone.svg"/>
        <image inkscape:label="b" href="Broken.svg"/>
        <rect inkscape:label="c" width="5" height="5"/>)");
    ASSERT_TRUE(half);
    EXPECT_EQ(half->children(0).size(), 1U); // the first two elements are invalid, so only the third becomes a child
    EXPECT_NE(log_.find("Broken.svg:3"), std::string::npos) << log_;
    EXPECT_NE(log_.find("Broken.svg:4"), std::string::npos) << log_;
    EXPECT_FALSE(loadLayout("../Broken"));
}

TEST_F(LayoutTest, DrawingThatContainsItselfCausesNoEndlessLoop) {
    const LayoutPtr endless =
        loadSvg(R"(<g id="a"><rect width="9" height="9"/><use href="#a" x="1"/><use href="#a" y="1"/><use href="#a"/></g>)");
    ASSERT_TRUE(endless);
    EXPECT_GE(endless->bounds(0).width, 9);
    EXPECT_FALSE(endless->svg(0).empty());
    EXPECT_NE(log_.find("Broken.svg:2"), std::string::npos) << log_;
}

TEST_F(LayoutTest, PrerenderedPicturesLookLikeDirectRendering) {
    const std::string layouts = folder_ + "/layouts";
    std::filesystem::create_directories(layouts);
    std::ofstream(folder_ + "/soft.svg")
        << R"svg(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 60 40"><filter id="f"><feGaussianBlur stdDeviation="2"/></filter>
        <rect x="10.5" y="8" width="40" height="20" fill="#f0301c" filter="url(#f)"/></svg>)svg";
    std::ofstream(layouts + "/Card.svg")
        << R"svg(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100"><rect width="90" height="90" fill="#fff2d2"/>
        <g transform="translate(10 20)"><image href="../soft.svg" width="60" height="40"/></g><filter id="g"><feGaussianBlur stdDeviation="3"/></filter>
        <circle cx="40" cy="40" r="16" fill="#124a20" filter="url(#g)"/></svg>)svg";
    setLayoutFolder(layouts);
    Bitmap drawn(100, 100), ready(100, 100);
    loadLayout("Card")->drawDecoration(drawn, 0);
    EXPECT_EQ(prerenderSlowParts(), 2); // prerenders the linked file "soft.svg" and the blurred circle
    EXPECT_EQ(prerenderSlowParts(), 0);
    loadLayout("Card")->drawDecoration(ready, 0);
    int worst = 0;
    for (int i = 0; i < 100 * 100; ++i)
        for (int shift = 0; shift < 32; shift += 8)
            worst = std::max(worst, std::abs(int(drawn.pixels()[i] >> shift & 255) - int(ready.pixels()[i] >> shift & 255)));
    EXPECT_LE(worst, 3);
}

} // namespace
