#include "base/GameUtils.h"

#include "runtime/SteppedApp.h"
#include "runtime/device/Scripted.h"
#include "runtime/display/Stage.h"

using hollyfen::GameUtils;

TEST(DurationFormat, ShowsOnlySelectedUnits) {
    constexpr std::int64_t all = 90061; // the seconds of one day, one hour, one minute and one second
    EXPECT_EQ(GameUtils::convertSecondsToTime(all, {.days = true, .hours = true, .minutes = true, .seconds = true}),
              "1:01:01:01");
    EXPECT_EQ(GameUtils::convertSecondsToTime(all, {.hours = true, .minutes = true, .seconds = true}), "25:01:01");
    EXPECT_EQ(GameUtils::convertSecondsToTime(all, {.days = true}, "-"), "1");
    EXPECT_EQ(GameUtils::convertSecondsToTime(all, {.days = true, .minutes = true}, "-"), "1-1501");
    EXPECT_EQ(GameUtils::convertSecondsToTime(59, {.minutes = true, .seconds = true}), "00:59");
    EXPECT_EQ(GameUtils::convertSecondsToTime(59, {.minutes = true}), "00");
    EXPECT_EQ(GameUtils::getLifeTime(61), "01:01");
    EXPECT_EQ(GameUtils::getLifeTime(3600), "60:00");
}

TEST(RandomIntegers, SmallestAndLargestNumbersAreHalfAsLikelyAsOthers) {
    int counts[3] = {};
    for (int i = 0; i < 4000; ++i) ++counts[GameUtils::getRandom(2)];
    EXPECT_NEAR(counts[0], 1000, 150);
    EXPECT_NEAR(counts[1], 2000, 150);
    EXPECT_NEAR(counts[2], 1000, 150);
}

class GameUtilsTest : public SteppedApp {
protected:
    static rt::DisplayObject* touchedObject(double x, double y) { return rt::stage().hitTest({x, y}); }
    rt::scripted::FakeDevice fakeDevice;
};

TEST_F(GameUtilsTest, ClosingFullDiskAlertCallsCallback) {
    int refreshed = 0;
    const auto refresh = [&] { ++refreshed; };
    EXPECT_TRUE(GameUtils::isAvailableStorageSpace(0, refresh));
    EXPECT_TRUE(fakeDevice.systemServices->alerts.empty());

    constexpr std::int64_t megabyte = 1 << 20, tooMuch = (std::int64_t(1) << 50) + 1;
    EXPECT_FALSE(GameUtils::isAvailableStorageSpace(tooMuch, refresh));
    ASSERT_EQ(fakeDevice.systemServices->alerts.size(), 1u);
    const std::string need = std::to_string(tooMuch / megabyte + 31);
    EXPECT_EQ(fakeDevice.systemServices->alerts[0].message,
              "To work correctly, the application must also " + need +
                  " mb of memory. Please free up space on the device and press \"Refresh\".");
    fakeDevice.systemServices->pressAlertButton(0);
    runSteps(1);
    EXPECT_EQ(refreshed, 1);
}

TEST_F(GameUtilsTest, TouchBlockerCoversTheWholeScreen) {
    rt::app().resize(1080, 1920);
    rt::stage().content().add(rt::make<rt::Quad>(1080, 1920));
    rt::DisplayObject* game = touchedObject(1000, 1900);
    GameUtils::deactivateGlobalTouch(500);
    EXPECT_NE(touchedObject(1000, 1900), game);
    EXPECT_EQ(touchedObject(1000, 1900), touchedObject(5, 5));
    rt::app().runFor(0.4);
    GameUtils::deactivateGlobalTouch(500); // has no effect, because touches are already blocked
    rt::app().runFor(0.2);
    EXPECT_EQ(touchedObject(1000, 1900), game);

    GameUtils::deactivateGlobalTouch();
    GameUtils::activateGlobalTouch();
    EXPECT_EQ(touchedObject(1000, 1900), game);
}
