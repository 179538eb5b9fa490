#include "base/PivotPoint.h"
#include "base/TweenHelper.h"
#include "toolkit/NineSliceMaker.h"

#include "runtime/SteppedApp.h"
#include "runtime/display/Picture.h"

using namespace hollyfen;
using rt::Point;

TEST(PicturePlacement, ChangingPivotKeepsPicturePosition) {
    auto picture = rt::make<rt::Quad>(100, 40);
    picture->setPosition(10, 10);
    PivotPoint::center(*picture);
    EXPECT_EQ((Point{picture->pivotX(), picture->pivotY()}), (Point{50, 20}));
    EXPECT_EQ(picture->position(), (Point{60, 30}));
    EXPECT_EQ(picture->bounds(), (rt::Rect{10, 10, 100, 40}));

    picture->setScale(2);
    PivotPoint::reset(*picture);
    EXPECT_EQ(picture->position(), (Point{-40, -10}));
}

TEST(PicturePlacement, NineSlicePanelHasNoGaps) {
    std::vector<std::pair<std::string, rt::Rect>> regions;
    for (int i = 0; i < 9; ++i) regions.emplace_back("pp" + std::to_string(i + 1), rt::Rect{i * 64.0, 0, 64, 64});
    const rt::Atlas atlas("panel", rt::Texture::fromColor(576, 64, 0xffffff), regions);
    const auto panel = NineSliceMaker::makeSpriteFromAtlas(atlas, 300, 200, "pp");
    ASSERT_EQ(panel->childCount(), NineSliceMaker::PIECES_AMOUNT);
    EXPECT_EQ(panel->bounds(), (rt::Rect{0, 0, 300, 200}));
    constexpr double overlap = 1.0 / 64; // the pictures overlap by an invisible amount, which closes the gaps
    EXPECT_EQ(panel->childAt(4)->bounds(), (rt::Rect{64 - overlap, 64 - overlap, 172 + 2 * overlap, 72 + 2 * overlap}));
    EXPECT_EQ(panel->childAt(8)->bounds(), (rt::Rect{236, 136, 64, 64}));
}

class MoveAnimations : public SteppedApp {};

TEST_F(MoveAnimations, ZeroAsTargetXMeansNoHorizontalMovement) {
    auto picture = rt::stage().content().add(rt::make<rt::Quad>(10, 10));
    picture->setPosition(30, 40);
    bool done = false;
    TweenHelper::moveToXY(*picture, 0.1, 0, 200, rt::Ease::Linear, [&] { done = true; });
    TweenHelper::animateTo(*picture, 0.1, {.scaleTo = 2, .fadeTo = 0.5});
    rt::app().runFor(0.2);
    EXPECT_TRUE(done);
    EXPECT_EQ(picture->position(), (Point{30, 200}));
    EXPECT_EQ(picture->scaleY(), 2);
    EXPECT_EQ(picture->alpha(), 0.5);
}
