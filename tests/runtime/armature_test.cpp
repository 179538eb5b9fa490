#include "runtime/skeleton/Armature.h"

#include "Project.h"
#include "runtime/display/Picture.h"

#include <fstream>
#include <gtest/gtest.h>
#include <iterator>

namespace {

using namespace rt;

class ArmatureTest : public testing::Test {
protected:
    ArmatureTest() {
        std::ifstream file(PROJECT_FOLDER + "/tests/fixtures/skeletons/snail.json");
        factory_.addSkeleton("snail", std::string(std::istreambuf_iterator<char>(file), {}));
        const Rect area{0, 0, 40, 40};
        factory_.addAtlas("snail", std::make_shared<Atlas>("snail", Texture::fromColor(40, 40, 0),
                                                           std::vector<std::pair<std::string, Rect>>{
                                                               {"body", area}, {"shell", area}, {"open", area}, {"shut", area}}));
        snail_ = factory_.build("SNAIL");
        snail_->on(Armature::COMPLETE, &owner_, [this](Event& event) { callbackLog_ += event.data.text() + " "; });
        snail_->on(Armature::NEXT_REPETITION, &owner_, [this] { callbackLog_ += "again "; });
    }

    void run(double seconds) {
        for (Ticks t = 0; t < ticks(seconds); t += ticksPerGameStep) snail_->advance(ticksPerGameStep);
    }

    ArmatureFactory factory_;
    ArmaturePtr snail_;
    std::string callbackLog_;
    CallbackOwner owner_;
};

TEST_F(ArmatureTest, AnimationWithTwoLoopsSendsOneCompletionEvent) {
    EXPECT_TRUE(snail_->play("CRAWL"));
    // The eyes are a separate armature. The snail's animation CRAWL also starts the animation BLINK of the eyes.
    EXPECT_EQ(dynamic_cast<Armature*>(snail_->bonePicture("eyes"))->state(), "BLINK");
    run(3.9);
    EXPECT_EQ(callbackLog_, "again ");
    run(3);
    EXPECT_EQ(callbackLog_, "again CRAWL ");
    EXPECT_NEAR(snail_->bonePicture("body")->x(), 40, 1e-9); // the snail stays in the last pose of CRAWL
    snail_->play("IDLE");
    run(5);
    EXPECT_EQ(callbackLog_.find("IDLE"), std::string::npos); // IDLE repeats for ever, so it never reports its end
    snail_->play("IDLE", 1);
    run(1);
    EXPECT_TRUE(callbackLog_.ends_with("IDLE "));
}

TEST_F(ArmatureTest, CompletionListenerCanStartNextAnimation) {
    snail_->on(Armature::COMPLETE, &owner_, [this](Event& event) {
        if (event.data.text() == "CRAWL") snail_->play("MISSING");
    });
    snail_->play("CRAWL", 1);
    run(2);
    EXPECT_EQ(callbackLog_, "CRAWL ");
    run(0.01); // there is no animation MISSING, but its end must be reported, because the caller may wait for this event
    EXPECT_EQ(callbackLog_, "CRAWL MISSING ");
    EXPECT_FALSE(snail_->playing());
}

TEST_F(ArmatureTest, PictureOfBoneStaysAnimatedInAnotherContainer) {
    const auto scene = make<Sprite>(), below = make<Sprite>();
    scene->add(below);
    below->setPosition(7, -30);
    below->setScale(0.5);
    scene->add(snail_);
    snail_->setPosition(100, 50);
    snail_->play("CRAWL");
    const DisplayObjectPtr shell = snail_->bonePicture("shell")->sharedPointer();
    const Point before = shell->toGlobal({3, 4});
    snail_->moveBonePictureTo("shell", *below);
    EXPECT_NEAR((shell->toGlobal({3, 4}) - before).length(), 0, 1e-9);
    run(1);
    EXPECT_NEAR(shell->toGlobal(shell->pivotX() == 0 ? Point{} : Point{shell->pivotX(), shell->pivotY()}).x, 100 + 20 - 6, 1e-6);
    snail_->dispose();
    EXPECT_EQ(below->childCount(), 0);
}

TEST_F(ArmatureTest, AnyObjectCanReplaceThePictureAttachedToABone) {
    const auto avatar = make<Quad>(10, 10);
    avatar->setScale(2);
    snail_->bonePicture("shell")->dispose();
    snail_->setBonePicture("shell", avatar);
    EXPECT_EQ(snail_->indexOf(*avatar), 1); // like the shell before, the avatar is in front of the body and behind the eyes
    run(0.1);
    EXPECT_NEAR(avatar->x(), -6, 1e-9);
    EXPECT_NEAR(avatar->scaleX(), 2, 1e-9);
    snail_->setBonePicture("nobody", avatar); // does nothing, because there is no bone with this name
}

TEST_F(ArmatureTest, ReplacingASkeletonDoesNotChangeExistingArmatures) {
    factory_.addSkeleton("snail", R"({"name": "other", "armatures": {"SLUG": {"bones": []}}})");
    EXPECT_EQ(snail_->stateNames(), (std::vector<std::string>{"CRAWL", "IDLE"}));
    EXPECT_EQ(factory_.build("SNAIL", "snail"), nullptr);
    EXPECT_NE(factory_.build("SLUG", "snail"), nullptr);
    EXPECT_FALSE(factory_.addSkeleton("bad", "{"));
    EXPECT_FALSE(factory_.hasSkeleton("bad"));
}

} // namespace
