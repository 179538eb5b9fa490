#include "runtime/SteppedApp.h"
#include "runtime/device/Device.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Stage.h"

using namespace rt;

namespace {

struct DeviceTest : SteppedApp {
    static void tap(const DisplayObject& object) {
        const Rect area = object.boundsIn(stage());
        const Point middle{area.x + area.width / 2, area.y + area.height / 2};
        stage().touch(1, TouchPhase::Began, middle);
        stage().touch(1, TouchPhase::Ended, middle);
    }
};

} // namespace

TEST_F(DeviceTest, AlertBlocksTouchesAndCallsItsCallbackOnce) {
    int touched = 0;
    auto game = make<Quad>(stage().pixelWidth(), stage().pixelHeight());
    stage().content().add(game);
    game->on(DisplayObject::TOUCH, permanentCallbackOwner(), [&] { ++touched; });

    std::vector<int> answers;
    device().systemServices->showAlert("No connection", "Check network connection.", {"Again", "Later"}, permanentCallbackOwner(),
                                       [&](int button) { answers.push_back(button); });
    auto* alert = dynamic_cast<Sprite*>(stage().overlay().childNamed("alert"));
    ASSERT_TRUE(alert);
    app().resize(1920, 1080);
    DisplayObject* later = dynamic_cast<Sprite*>(alert->childAt(1))->childNamed("Later");
    ASSERT_TRUE(later);
    tap(*game);
    EXPECT_TRUE(answers.empty());
    tap(*later);
    tap(*later);
    EXPECT_TRUE(answers.empty());
    const int before = touched;
    runSteps(2);
    EXPECT_EQ(answers, std::vector<int>{1});
    EXPECT_TRUE(device().systemServices->alertButtons().empty());
    // The first tap on "Later" has only closed the alert. The second tap has reached the game as two events: the beginning and
    // the end of the touch.
    EXPECT_EQ(before, 2);
}

TEST_F(DeviceTest, OnlyWebAndMailLinksAreOpened) {
    for (const char* url : {"file:///etc/passwd", "javascript:alert(1)", "/bin/sh", "-h", "", "https://a\n-b"})
        EXPECT_FALSE(device().systemServices->openLink(url)) << url;
}
