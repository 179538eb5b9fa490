#include "toolkit/WidgetScreen.h"

#include "tutorial/ShadowMask.h"

using namespace hollyfen;

namespace {

struct TutorialOverlay : WidgetScreen {
    TutorialOverlay() : WidgetScreen(rt::Renderer::RenderMode::Offscreen) {}
};

} // namespace

TEST_F(TutorialOverlay, SoftEdgesSurviveLossOfGraphicsContext) {
    screen().add(rt::make<rt::Quad>(600, 600, 0xffffff));
    const auto shade = screen().add(rt::make<ShadowMask>());
    shade->createBG_Circle({{300, 300, 100, 100}}); // cuts a round hole into the shade; the next call must close this hole
    shade->createBGforObject({{97, 97, 77, 77}, {168, 97, 77, 77}});
    for (const bool lost : {false, true}) {
        SCOPED_TRACE(lost ? "after the loss of the graphics context" : "before the loss of the graphics context");
        if (lost) rt::app().recreateGraphicsContext();
        driver.run(0.05);
        const rt::Bitmap picture = rt::stage().snapshot();
        const auto lightAt = [&](double x, double y) {
            const rt::Point at = shade->toGlobal({x, y});
            return (picture.readPixels(int(at.x), int(at.y), 1, 1)[0] & 0xff) / 255.0;
        };
        EXPECT_GT(lightAt(135, 135), 0.97);
        EXPECT_GT(lightAt(171, 135), 0.97) << "there must be no visible seam between two adjacent holes";
        EXPECT_NEAR(lightAt(135, 174), 0.65, 0.2);
        EXPECT_NEAR(lightAt(350, 350), 0.3, 0.02);
    }
}
