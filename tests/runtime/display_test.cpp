#include "runtime/display/MinSizeSprite.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <gtest/gtest.h>
#include <numbers>

using namespace rt;

namespace {

class DisplayObjects : public testing::Test {
protected:
    DisplayObjects() { stage().resize(400, 600); }
    ~DisplayObjects() override { stage().clear(); }

    template <class T, class... Args>
    std::shared_ptr<T> createChild(const char* name, Sprite& parent, Args... args) {
        auto object = make<T>(args...);
        object->setName(name);
        for (const char* type :
             {DisplayObject::ADDED, DisplayObject::REMOVED, DisplayObject::ADDED_TO_STAGE, DisplayObject::REMOVED_FROM_STAGE})
            object->on(type, permanentCallbackOwner(),
                       [this, type, name = std::string(name)] { eventLog += name + " " + type + "; "; });
        return parent.add(object);
    }
    std::string takeEventLog() { return std::exchange(eventLog, {}); }

    std::string eventLog;
};

TEST_F(DisplayObjects, AddedAndRemovedObjectsAreNotifiedOnce) {
    const auto panel = make<Sprite>();
    const auto list = createChild<Sprite>("list", *panel);
    const auto row = createChild<Quad>("row", *list, 10, 10);
    EXPECT_EQ(takeEventLog(), "list added; row added; ");
    stage().content().add(panel);
    EXPECT_EQ(takeEventLog(), "list addedToStage; row addedToStage; ");

    createChild<Quad>("other", *list, 10, 10);
    takeEventLog();
    list->add(row); // `row` is already in the list, so add() only moves `row` in front of the other child
    EXPECT_EQ(list->indexOf(*row), 1);
    EXPECT_EQ(takeEventLog(), "") << "changing the order of children must not send events";

    stage().overlay().add(row);
    EXPECT_EQ(takeEventLog(), "row removed; row removedFromStage; row added; row addedToStage; ");
}

TEST_F(DisplayObjects, ListenersCanDisposeAnyObject) {
    const auto panel = make<Sprite>();
    const auto first = createChild<Sprite>("first", *panel);
    const auto second = createChild<Sprite>("second", *panel);
    createChild<Sprite>("third", *panel);
    first->on(DisplayObject::REMOVED_FROM_STAGE, permanentCallbackOwner(), [&] {
        second->dispose();
        first->dispose();
        panel->dispose();
        panel->dispose();
    });
    first->on(DisplayObject::ADDED_TO_STAGE, permanentCallbackOwner(), [&] { createChild<Sprite>("late", *panel); });
    stage().content().add(panel);
    EXPECT_EQ(takeEventLog(), "first added; second added; third added; first addedToStage; late added; late addedToStage; second "
                              "addedToStage; third addedToStage; ");
    stage().content().removeChildren();
    EXPECT_TRUE(panel->isDisposed() && first->isDisposed() && second->isDisposed());
    EXPECT_EQ(panel->childCount(), 0);
    const std::string told = takeEventLog();
    for (const char* name : {"first", "second", "third", "late"}) {
        const std::string line = std::string(name) + " removedFromStage; ";
        const auto at = told.find(line);
        EXPECT_NE(at, told.npos) << line << told;
        EXPECT_EQ(told.find(line, at + 1), told.npos) << told;
    }
}

TEST_F(DisplayObjects, ListenerCannotMakeObjectItsOwnAncestor) {
    const auto a = stage().content().add(make<Sprite>()), b = stage().content().add(make<Sprite>());
    a->on(DisplayObject::REMOVED, permanentCallbackOwner(), [&] { a->add(b); });
    b->add(a); // first removes `a` from its parent, so the listener adds `b` to `a`
    EXPECT_TRUE(b->isInside(*a));
    EXPECT_FALSE(a->isInside(*b));

    b->on(DisplayObject::REMOVED, permanentCallbackOwner(), [&] { stage().content().add(b); });
    b->dispose();
    EXPECT_TRUE(b->isDisposed());
    EXPECT_EQ(b->parent(), nullptr) << "an object must not be added again while it is being disposed";
}

TEST_F(DisplayObjects, DisposedObjectExistsUntilEndOfGameStep) {
    std::weak_ptr<Quad> seen;
    {
        const auto quad = stage().content().add(make<Quad>(1, 1));
        seen = quad;
        quad->on("tap", permanentCallbackOwner(), [raw = quad.get()] {
            raw->removeAndDispose();
            raw->setAlpha(0.5); // must be allowed, because the object still exists
        });
    }
    seen.lock()->dispatch("tap");
    EXPECT_FALSE(seen.expired());
    EXPECT_FALSE(seen.lock()->hasListener("tap"));
    freeUnusedObjects(); // the game's main loop calls this function at the end of each step
    EXPECT_TRUE(seen.expired());
}

TEST_F(DisplayObjects, BoundsAreExactForRotatedAndMirroredObjects) {
    const auto outer = stage().content().add(make<Sprite>());
    const auto inner = outer->add(make<Sprite>());
    const auto quad = inner->add(make<Quad>(40, 20));
    outer->setPosition(100, 50);
    outer->setRotation(std::numbers::pi / 4);
    inner->setRotation(-std::numbers::pi / 4);
    inner->setScaleX(-2);
    const Rect box = quad->boundsIn(stage()); // the two rotations cancel each other out, so the quad is upright on the stage
    EXPECT_NEAR(box.x, 20, 1e-9);
    EXPECT_NEAR(box.width, 80, 1e-9);
    EXPECT_NEAR(outer->boundsIn(stage()).height, 20, 1e-9);
    const Point corner = quad->localToOther({40, 20}, stage());
    EXPECT_NEAR(corner.x, 20, 1e-9);
    EXPECT_NEAR(quad->toLocal(corner).x, 40, 1e-9);

    inner->setRotation(0);
    inner->setWidth(20);
    EXPECT_DOUBLE_EQ(inner->scaleX(), -0.5) << "the object must stay mirrored";
    inner->setVisible(false);
    EXPECT_DOUBLE_EQ(inner->width(), 20);
    inner->setRotation(3 * std::numbers::pi / 2);
    EXPECT_NEAR(inner->rotation(), -std::numbers::pi / 2, 1e-9);

    const auto holder = outer->add(make<MinSizeSprite>(30, 10));
    holder->setRotation(std::numbers::pi / 4);
    EXPECT_NEAR(holder->boundsIn(stage()).height, 30, 1e-9) << "the area of an empty holder must rotate too";

    inner->setPivot(3, 4);
    const Matrix leaning{1, 0.5, -0.2, 2, 7, 8};
    inner->setMatrix(leaning);
    const Matrix read = inner->matrix();
    for (auto part : {&Matrix::a, &Matrix::b, &Matrix::c, &Matrix::d, &Matrix::tx, &Matrix::ty})
        EXPECT_NEAR(read.*part, leaning.*part, 1e-9);
}

// An object that covers the stage and receives all touches, except in a square hole.
class Overlay : public Quad {
public:
    Overlay() : Quad(400, 600) {}
    DisplayObject* hitTest(Point local) override {
        return Rect{100, 100, 50, 50}.contains(local) ? nullptr : Quad::hitTest(local);
    }
};

TEST_F(DisplayObjects, HitTestFindsTopmostTouchableObject) {
    const auto below = stage().content().add(make<MinSizeSprite>(400, 600));
    const auto overlay = stage().overlay().add(make<Overlay>());
    EXPECT_EQ(stage().hitTest({120, 120}), below.get());
    EXPECT_EQ(stage().hitTest({10, 10}), overlay.get());
    overlay->setAlpha(0);
    EXPECT_EQ(stage().hitTest({10, 10}), overlay.get());
    overlay->setVisible(false);
    EXPECT_EQ(stage().hitTest({10, 10}), below.get());
    overlay->setVisible(true);
    stage().overlay().setTouchable(false);
    EXPECT_EQ(stage().hitTest({10, 10}), below.get());
    below->setClip(Rect{0, 0, 50, 50});
    EXPECT_EQ(stage().hitTest({60, 60}), nullptr);
    below->setClip({});
    const auto letters = below->add(make<Text>(100, 100, "A"));
    letters->setClip(Rect{0, 0, 50, 50});
    EXPECT_EQ(stage().hitTest({20, 20}), letters.get());
    EXPECT_EQ(stage().hitTest({60, 60}), below.get());
    below->setScaleX(0);
    EXPECT_EQ(stage().hitTest({0, 0}), nullptr) << "an object without width must not receive touches";
}

class TouchInput : public DisplayObjects {
protected:
    void logTouches(DisplayObject& object, std::string name) {
        object.on(DisplayObject::TOUCH, permanentCallbackOwner(), [this, name](Event& event) {
            const auto& told = dynamic_cast<TouchEvent&>(event);
            constexpr const char* phases[] = {"hover", "began", "moved", "ended"};
            eventLog += name + " " + (told.pointerExited ? "left" : phases[int(told.touch.phase)]) +
                        (told.touch.cancelled ? " cancelled; " : "; ");
        });
    }
};

TEST_F(TouchInput, TouchKeepsItsTargetWhileMoving) {
    const auto left = stage().content().add(make<Quad>(100, 100)), right = stage().content().add(make<Quad>(100, 100));
    right->setX(200);
    logTouches(*left, "left");
    logTouches(*right, "right");
    logTouches(stage(), "stage");
    stage().touch(1, TouchPhase::Began, {10, 10});
    stage().touch(1, TouchPhase::Moved, {210, 10});
    stage().touch(1, TouchPhase::Ended, {210, 10});
    stage().touch(1, TouchPhase::Moved, {10, 10}); // ignored, because the finger no longer touches the screen
    EXPECT_EQ(takeEventLog(), "left began; stage began; left moved; stage moved; left ended; stage ended; ");
    stage().touch(0, TouchPhase::Hover, {10, 10});
    stage().touch(0, TouchPhase::Hover, {210, 10});
    EXPECT_EQ(takeEventLog(), "left hover; stage hover; left left; right hover; stage hover; ");
}

TEST_F(TouchInput, TouchContinuesOnParentWhenTargetIsRemoved) {
    const auto list = stage().content().add(make<MinSizeSprite>(100, 100));
    const auto row = list->add(make<Quad>(100, 20));
    logTouches(*list, "list");
    logTouches(*row, "row");
    stage().touch(1, TouchPhase::Began, {10, 10});
    takeEventLog();
    row->removeFromParent();
    stage().touch(1, TouchPhase::Moved, {10, 50});
    stage().touch(1, TouchPhase::Ended, {10, 60});
    EXPECT_EQ(takeEventLog(), "row ended cancelled; list moved cancelled; list ended cancelled; ");
}

TEST_F(TouchInput, PinchEventIsSentToParentOfBothTouchedObjects) {
    const auto map = stage().content().add(make<Sprite>());
    map->add(make<Quad>(100, 100));
    map->add(make<Quad>(100, 100))->setX(100);
    std::vector<double> factors;
    bool ended = false;
    map->on(PinchEvent::PINCH, permanentCallbackOwner(), [&](Event& event) {
        const auto& pinch = dynamic_cast<PinchEvent&>(event);
        factors.push_back(pinch.scaleFactor);
        ended = pinch.ended;
    });
    stage().touch(1, TouchPhase::Began, {50, 50});
    stage().touch(2, TouchPhase::Began, {150, 50});
    stage().touch(2, TouchPhase::Moved, {200, 50});
    stage().touch(1, TouchPhase::Moved, {100, 50});
    EXPECT_EQ(factors, (std::vector{1.5, 100.0 / 150}));
    stage().touch(1, TouchPhase::Ended, {100, 50});
    EXPECT_TRUE(ended);

    stage().touch(1, TouchPhase::Began, {50, 50});
    stage().touch(1, TouchPhase::Moved, {60, 50});
    stage().touch(2, TouchPhase::Moved, {190, 50});
    EXPECT_FALSE(ended);
    stage().cancelTouches();
    EXPECT_TRUE(ended) << "cancelling the touches must end the pinch";
}

TEST_F(TouchInput, PinchCancelsTap) {
    const auto map = stage().content().add(make<Quad>(200, 100));
    logTouches(*map, "map");
    for (const auto& [pinches, way, told] :
         {std::tuple{false, 40.0, "map ended; "}, {true, 2.0, "map ended; "}, {true, 40.0, "map ended cancelled; "}}) {
        if (pinches) map->on(PinchEvent::PINCH, permanentCallbackOwner(), [] {});
        stage().touch(1, TouchPhase::Began, {50, 50});
        stage().touch(2, TouchPhase::Began, {150, 50});
        stage().touch(2, TouchPhase::Moved, {150 + way, 50});
        takeEventLog();
        stage().touch(1, TouchPhase::Ended, {50, 50}); // lifts the first finger, which has not moved
        EXPECT_EQ(takeEventLog(), told) << "the second finger has moved by " << way << " pixels";
        stage().touch(2, TouchPhase::Ended, {150 + way, 50});
    }
}

} // namespace
