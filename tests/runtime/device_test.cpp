#include "runtime/SteppedApp.h"
#include "runtime/device/Device.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Stage.h"
#include "runtime/sound/Sound.h"
#include "runtime/store/Files.h"

using namespace rt;

namespace {

// A second of silence as a WAV file.
std::string second() {
    const auto number = [](std::uint32_t value, int bytes) {
        std::string text;
        for (; bytes > 0; --bytes, value >>= 8) text += char(value);
        return text;
    };
    constexpr std::uint32_t rate = 8000, size = rate;
    return "RIFF" + number(36 + size, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) + number(1, 2) + number(rate, 4) +
           number(rate, 4) + number(1, 2) + number(8, 2) + "data" + number(size, 4) + std::string(size, '\x80');
}

struct DeviceTest : SteppedApp {
    static void tap(const DisplayObject& object) {
        const Rect area = object.boundsIn(stage());
        const Point middle{area.x + area.width / 2, area.y + area.height / 2};
        stage().touch(1, TouchPhase::Began, middle);
        stage().touch(1, TouchPhase::Ended, middle);
    }
};

} // namespace

TEST_F(DeviceTest, AnAlertTakesAllTouchesAndAnswersOnceInALaterFrame) {
    int touched = 0;
    auto game = make<Quad>(stage().pixelWidth(), stage().pixelHeight());
    stage().content().add(game);
    game->on(DisplayObject::TOUCH, forever(), [&] { ++touched; });

    std::vector<int> answers;
    device().desk->alert("No connection", "Check network connection.", {"Again", "Later"}, forever(),
                         [&](int button) { answers.push_back(button); });
    auto* alert = dynamic_cast<Sprite*>(stage().above().childNamed("alert"));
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
    steps(2);
    EXPECT_EQ(answers, std::vector<int>{1});
    EXPECT_TRUE(device().desk->alertButtons().empty());
    EXPECT_EQ(before, 2); // only the second tap at that place, when the alert was gone
}

TEST_F(DeviceTest, OnlyWebAndMailLinksOpen) {
    for (const char* url : {"file:///etc/passwd", "javascript:alert(1)", "/bin/sh", "-h", "", "https://a\n-b"})
        EXPECT_FALSE(device().desk->openLink(url)) << url;
}

TEST_F(DeviceTest, WithoutADeviceSoundsLastAndAreRecorded) {
    storage().write("sound/pop.wav", second());
    sound().setFolder(storage().root() + "/sound");
    sound().prepare({"pop", "missing"}); // whether it is done by now or not
    std::vector<Sound::Channel> channels;
    for (int i = 0; i < 20; ++i) channels.push_back(sound().play("pop"));
    sound().playMusic("pop");
    EXPECT_EQ(sound().play("missing"), 0u);
    sound().stop(channels.front());
    EXPECT_FALSE(sound().playing(channels.front()));
    EXPECT_TRUE(sound().playing(channels.back()));
    const Sound::Channel again = sound().play("pop"); // takes the place of the stopped one
    sound().stop(channels.front());
    EXPECT_TRUE(sound().playing(again));
    EXPECT_EQ(sound().music(), "pop");
    sound().stopAll();
    EXPECT_FALSE(sound().playing(again));
    EXPECT_EQ(sound().music(), "pop");
    EXPECT_EQ(sound().played().size(), 22u);
    EXPECT_TRUE(sound().played().empty());
}
