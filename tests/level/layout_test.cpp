#include "base/Dim.h"
#include "level/LevelLayout.h"
#include "map/MapZoom.h"
#include "runtime/SteppedApp.h"
#include "runtime/display/Stage.h"

#include <gtest/gtest.h>

using namespace hollyfen;

TEST(LevelLayoutTest, FieldFillsTheShorterScreenSide) {
    struct {
        LevelLayout::Screen screen;
        LevelLayout::Level level;
        LevelLayout place;
    } const cases[] = {
        {{true, 1080, 1920, 760, 1351, 1.185, 1080 / 760.0}, {0, 0, 620, 620, 120}, {1.2258, 1.1692, -195.27, 323.95}},
        {{false, 1920, 1080, 1266, 712, 1.185, 1920 / 1266.6667}, {1, -1, 620, 620, 60}, {1.1484, 1.0954, 200.53, -96.63}},
        {{true, 1536, 2048, 760, 1013, 0.889, 1536 / 760.0}, {2, 0, 620, 640, 120}, {1.0897, 1.0394, -130.1, 133.01}},
    };
    for (const auto& [screen, level, expected] : cases) {
        const LevelLayout place = LevelLayout::of(screen, level);
        EXPECT_NEAR(place.fieldScale, expected.fieldScale, 1e-4);
        EXPECT_NEAR(place.panelScale, expected.panelScale, 1e-4);
        EXPECT_NEAR(place.x, expected.x, 0.01);
        EXPECT_NEAR(place.y, expected.y, 0.01);
    }
}

TEST(LevelLayoutTest, FieldFrameDoesNotCoverBoostersInSquareWindow) {
    constexpr double side = 760, frame = 620, cells = 568, boosters = 884;
    const LevelLayout place = LevelLayout::of({true, 760, 760, 760, 760, 2.0 / 3, 1}, {0, 0, frame, frame, 22});
    const double frameEnd = place.y + (75 + (cells + frame) / 2) * place.fieldScale;
    EXPECT_LT(frameEnd, boosters * place.panelScale);
    EXPECT_GT(frameEnd, 0.85 * side);
}

using MapZoomTest = SteppedApp;

TEST_F(MapZoomTest, MapIsZoomedInOnSmallScreens) {
    struct {
        double widthInCentimetres, minScale, maxScale, initialScale;
    } constexpr cases[] = {
        {5.1, 1.381, 2.381, 1.631}, {6.2, 1.0675, 2.0675, 1.3175}, {7, 1, 2, 1.25}, {25, 1, 2, 1.25}, {0.4, 8.905, 9.905, 9.155}};
    Dim::pixelWidth = 1080;
    Dim::pixelHeight = 1920;
    for (const auto& screen : cases) {
        Dim::DPI = 1080 / screen.widthInCentimetres * 2.54 * 0.9999;
        Dim::mapScale = 0;
        MapZoom().prepare();
        EXPECT_NEAR(Dim::minMapScale, screen.minScale, 1e-9);
        EXPECT_NEAR(Dim::maxMapScale, screen.maxScale, 1e-9);
        EXPECT_NEAR(Dim::mapScale, screen.initialScale, 1e-9);
    }
}
