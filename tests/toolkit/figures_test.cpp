#include "level/boosters/SkelBuben.h"
#include "level/boosters/SkelBubenItem.h"
#include "level/boosters/SkelCat.h"
#include "level/boosters/SkelLocust.h"
#include "level/boosters/SkelWand.h"
#include "map/SkelMapUser.h"
#include "runtime/SteppedApp.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "runtime/layout/Layout.h"
#include "toolkit/effects/MagicRays.h"
#include "toolkit/effects/SkelArmatureClip.h"
#include "toolkit/effects/SkelRays.h"

#include <numbers>

using namespace hollyfen;

class FigureTest : public SteppedApp {
protected:
    template <class Figure>
    std::shared_ptr<Figure> show() {
        return rt::stage().content().add(rt::make<Figure>());
    }
    // Plays an animation and returns the number of seconds until the callback is called. Waits for another second to check that
    // the callback is not called twice.
    static double stateDuration(SkelObject& figure, const char* state, int times = -1) {
        int told = 0, frames = 0;
        figure.playState(
            state, [&] { ++told; }, times);
        while (!told && frames < 600) runSteps(1), ++frames;
        runSteps(60);
        EXPECT_EQ(told, 1) << "the callback must be called once for the state " << state;
        return frames / 60.0;
    }
};

TEST_F(FigureTest, EveryAnimationCallsItsCallbackOnce) {
    EXPECT_NEAR(stateDuration(*show<SkelWand>(), SkelObject::SHOW), 0.6, 0.05);
    EXPECT_GT(stateDuration(*show<SkelWand>(), SkelObject::ACTION), 2); // the magic wand takes two seconds before it strikes
    stateDuration(*show<SkelLocust>(), SkelObject::SHOW);
    stateDuration(*show<SkelLocust>(), SkelObject::ACTION);
    EXPECT_GT(stateDuration(*show<SkelCat>(), SkelCat::CAT_JUMPIN), 1.5);
    const auto buben = show<SkelBuben>();
    const double once = stateDuration(*buben, SkelObject::ACTION, 1);
    EXPECT_NEAR(stateDuration(*buben, SkelObject::ACTION, 2), 2 * once, 0.05);
    stateDuration(*buben, SkelObject::HIDE);
    stateDuration(*show<SkelBubenItem>(), SkelObject::ACTION, 1);
    stateDuration(*show<SkelMapUser>(), SkelObject::ACTION, 3);
    // The callback must also be called if the animation does not exist. Otherwise the level would wait for ever.
    stateDuration(*show<SkelWand>(), "no such state");
}

TEST_F(FigureTest, CallbackIsKeptIfNextAnimationHasNone) {
    const auto wand = show<SkelWand>();
    int told = 0;
    wand->playState(
        SkelObject::IDLE, [&] { ++told; }, 0);
    runSteps(600);
    EXPECT_EQ(told, 0);
    wand->playState(SkelObject::SHOW);
    runSteps(60);
    EXPECT_EQ(told, 1);
    wand->playState(SkelObject::SHOW);
    runSteps(60);
    EXPECT_EQ(told, 1);
    wand->playState(SkelObject::SHOW, [&] { wand->removeAndDispose(); });
    runSteps(60);
    EXPECT_TRUE(wand->isDisposed());
}

TEST_F(FigureTest, AnimationStopsWhenFigureIsRemovedFromStage) {
    const auto wand = show<SkelWand>();
    int told = 0;
    wand->playState(SkelObject::SHOW, [&] { ++told; });
    wand->removeFromParent();
    rt::stage().content().add(wand);
    runSteps(120);
    EXPECT_EQ(told, 0);

    rt::ArmatureFactory factory;
    factory.addSkeleton("blinker", R"({"name": "blinker", "armatures": {"EYE": {"bones": [{"name": "lid"}], "states": {
        "SHUT": {"seconds": 0.5, "bones": {"lid": [{"at": 0.5, "x": 8}]}}, "OPEN": {"seconds": 0.5}}}}})");
    const auto clip = rt::stage().content().add(rt::make<SkelArmatureClip>(factory.build("EYE")));
    clip->setState("SHUT");
    runSteps(15);
    clip->setState("SHUT"); // has no effect, because this is already the current state
    clip->playState("SHUT", [&] { ++told; });
    clip->removeFromParent();
    runSteps(60);
    EXPECT_EQ(told, 0);
    rt::stage().content().add(clip);
    runSteps(31);
    EXPECT_EQ(told, 1);
    clip->destruct();
    clip->removeFromParent();
    EXPECT_EQ(clip->display(), nullptr);
}

TEST_F(FigureTest, PictureAttachedToABoneCanBeReplaced) {
    const auto marker = show<SkelMapUser>();
    const auto photo = rt::make<rt::Quad>(60, 60);
    marker->setBonePicture(SkelMapUser::AVATAR_BONE, photo);
    EXPECT_EQ(marker->getBone(SkelMapUser::AVATAR_BONE), photo.get());
    EXPECT_TRUE(photo->isOnStage());
    const double before = photo->toGlobal({}).y;
    marker->playState(SkelObject::ACTION);
    runSteps(28);
    EXPECT_LT(photo->toGlobal({}).y, before - 10) << "the photo must move up together with the marker";
    marker->setBonePicture(SkelMapUser::AVATAR_BONE, rt::make<rt::Quad>(60, 60));
    EXPECT_TRUE(photo->isDisposed());
    marker->setBonePicture("no such bone", rt::make<rt::Quad>(1, 1));

    const auto cat = show<SkelCat>();
    const auto ground = rt::stage().content().add(rt::make<rt::Sprite>());
    for (int i = 1; i <= 6; ++i) {
        rt::DisplayObject* wind = cat->getBone("TB_FX_MAGIC_WIND_SPRITE_13_" + std::to_string(i));
        ASSERT_TRUE(wind) << "the bone with the number " << i << " must have a picture";
        ground->add(wind->sharedPointer());
    }
    const rt::Point start = ground->childAt(0)->toGlobal({});
    cat->playState(SkelCat::CAT_JUMPIN);
    runSteps(105);
    EXPECT_GT((ground->childAt(0)->toGlobal({}) - start).length(), 50);
    cat->dispose();
    EXPECT_EQ(ground->childCount(), 0);
}

TEST_F(FigureTest, LightRaysSurroundThePrize) {
    const auto prize = rt::stage().content().add(rt::make<rt::Quad>(80, 60));
    prize->setPosition(100, 200);
    auto first = show<SkelRays>(), second = show<SkelRays>();
    first->fitAround(*prize);
    const rt::Rect reach = first->bounds();
    EXPECT_NEAR(reach.width, 200, 0.1);
    EXPECT_NEAR(reach.height, 150, 0.1);
    EXPECT_NEAR(reach.centre().x, 140, 8);
    EXPECT_NEAR(reach.centre().y, 230, 8);
    const auto textureOf = [](SkelRays& rays) {
        return static_cast<rt::Picture*>(rays.getBone("glow"))->texture()->pixelStorage();
    };
    std::weak_ptr<rt::Texture::PixelStorage> texture = textureOf(*first);
    EXPECT_EQ(texture.lock(), textureOf(*second));
    first->removeAndDispose();
    second->removeAndDispose();
    first = second = nullptr;
    runSteps(2);
    EXPECT_TRUE(texture.expired());
}

TEST_F(FigureTest, MagicRaysRotateAndPulse) {
    const auto rays = show<MagicRays>();
    EXPECT_FALSE(rays->isVisible());
    rays->show();
    rays->show();
    runSteps(90);
    EXPECT_EQ(rays->alpha(), 1);
    const auto& rings = rays->childList();
    ASSERT_EQ(rings.size(), 3u);
    EXPECT_NEAR(rings[1]->rotation(), -90 * std::numbers::pi / 360, 0.02)
        << "the second call of show() must not make the rays rotate faster";
    for (int frame = 0; frame < 1440; ++frame) {
        runSteps(1);
        ASSERT_LE(rings[1]->alpha(), 0.855);
        ASSERT_NEAR(rings[1]->scaleX() + rings[1]->alpha(), 2, 1e-9);
    }
    rays->hide();
    runSteps(15);
    EXPECT_TRUE(rays->isVisible());
    runSteps(20);
    EXPECT_FALSE(rays->isVisible());
    const double rest = rings[0]->rotation();
    runSteps(10);
    EXPECT_EQ(rings[0]->rotation(), rest);
}
