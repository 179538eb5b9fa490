#include "toolkit/particles/ParticleManager.h"

#include "runtime/SteppedApp.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "toolkit/Root3d.h"
#include "toolkit/particles/ParticlesPreset.h"

using namespace hollyfen;

class ParticleTest : public SteppedApp {
protected:
    ParticleTest() { rt::stage().content().add(root_); }
    ~ParticleTest() override { ParticleManager::isPaused = false; }

    rt::QuadBatch* emit(const char* preset, double x = 0, double y = 0, double rotation = 0) {
        ParticleManager::createParticles(*container_, preset, x, y, rotation);
        return static_cast<rt::QuadBatch*>(container_->childAt(container_->childCount() - 1));
    }
    int framesUntilGone() {
        int frames = 0;
        while (container_->childCount() && frames < 1000) runSteps(1), ++frames;
        return frames;
    }

    std::shared_ptr<Root3d> root_ = rt::make<Root3d>();
    rt::SpritePtr container_ = root_->add(rt::make<rt::Sprite>());
};

TEST_F(ParticleTest, EachEffectIsDrawnInOneBatch) {
    struct {
        const char* preset;
        int quads, shortest, longest; // frames
        rt::Blend blend;
    } const cases[] = {{ParticlesPreset::DESTROY_BALL, 15, 30, 60, rt::Blend::Screen},
                       {ParticlesPreset::DESTROY_T_BOMB, 32, 27, 54, rt::Blend::Normal},
                       {ParticlesPreset::FLASH_GREEN, 1, 6, 12, rt::Blend::Screen},
                       {ParticlesPreset::SHARDS_RED_1, 5, 24, 48, rt::Blend::Multiply}};
    for (const auto& expected : cases) {
        const rt::QuadBatch* batch = emit(expected.preset);
        ASSERT_EQ(container_->childCount(), 1) << expected.preset;
        runSteps(1);
        EXPECT_EQ(int(batch->quads.size()), expected.quads) << expected.preset;
        EXPECT_EQ(batch->blend(), expected.blend) << expected.preset;
        const int frames = 1 + framesUntilGone();
        EXPECT_GE(frames, expected.shortest) << expected.preset;
        EXPECT_LE(frames, expected.longest) << expected.preset;
    }
}

TEST_F(ParticleTest, ParticlesFollowTheirPreset) {
    const auto at = [](const rt::QuadBatch& batch) { // returns the centre of the effect's first particle
        const auto& [texture, place, color, alpha] = batch.quads[0];
        return place.transformedPoint(texture ? rt::Point{texture->width() / 2, texture->height() / 2} : rt::Point());
    };
    rt::QuadBatch* smoke = emit(ParticlesPreset::NUCLEAR_EXPLOSION_RED, 100.9, -50.9);
    runSteps(1);
    const rt::Point start = at(*smoke);
    EXPECT_LE((start - rt::Point{100, -50}).length(), 30);
    EXPECT_NEAR(smoke->quads[0].alpha, 0.8, 1e-6);
    runSteps(1);
    // The smoke must rise vertically, by 250 to 300 units per second.
    EXPECT_NEAR(at(*smoke).x, start.x, 1e-6);
    EXPECT_LT(at(*smoke).y, start.y - 4);
    framesUntilGone();

    // These particles must grow to four times their size until the middle of their lifetime, and then shrink again.
    rt::QuadBatch* boom = emit(ParticlesPreset::DESTROY_T_BOMB);
    double largest = 0, last = 0;
    while (boom->parent()) {
        runSteps(1);
        if (boom->quads.empty()) break;
        const rt::Matrix& place = boom->quads[0].matrix;
        last = std::hypot(place.a, place.b);
        largest = std::max(largest, last);
    }
    EXPECT_NEAR(largest, 1.2, 0.05);
    EXPECT_LT(last, 0.45);

    const rt::QuadBatch* trail = emit(ParticlesPreset::RAINBOW, 0, 0, 1.5);
    runSteps(1);
    EXPECT_NEAR(std::atan2(trail->quads[0].matrix.b, trail->quads[0].matrix.a), 1.5, 1e-6);
}

TEST_F(ParticleTest, DisposedContainerRemovesItsEffects) {
    emit(ParticlesPreset::PIZZA_STEAM);
    runSteps(5);
    container_->dispose();
    runSteps(100);
    container_ = root_->add(rt::make<rt::Sprite>());
    const rt::QuadBatch* next = emit(ParticlesPreset::DESTROY_BALL);
    runSteps(1);
    EXPECT_EQ(next->parent(), container_.get());
    EXPECT_EQ(next->quads.size(), 15u);
}

TEST_F(ParticleTest, PauseFreezesEffectsAndPreventsNewOnes) {
    const rt::QuadBatch* tinsel = emit(ParticlesPreset::TINSEL_LEFT);
    runSteps(2);
    const rt::Matrix before = tinsel->quads[0].matrix;
    ParticleManager::isPaused = true;
    emit(ParticlesPreset::TINSEL_RIGHT);
    runSteps(300);
    ASSERT_EQ(container_->childCount(), 1);
    EXPECT_EQ(tinsel->quads[0].matrix, before);
    ParticleManager::isPaused = false;
    EXPECT_LE(framesUntilGone(), 180);
}

TEST_F(ParticleTest, UnknownEffectIsSkipped) {
    // There is no effect with this name. The value of COLLECT_HIT_SPARKLES looks the same, but begins with a Cyrillic letter
    // instead of the "c".
    ParticleManager::createParticles(*container_, "collectHitSparkles");
    EXPECT_EQ(container_->childCount(), 0);
    EXPECT_TRUE(emit(ParticlesPreset::COLLECT_HIT_SPARKLES));
}
