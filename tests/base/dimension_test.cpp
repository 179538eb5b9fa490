#include "base/Dim.h"
#include "base/DimensionManager.h"

#include "runtime/SteppedApp.h"
#include "runtime/device/Scripted.h"

using namespace hollyfen;
using rt::devices::Orientation;

namespace {

class ScreenSize : public SteppedApp {
protected:
    ScreenSize() {
        rt::app().resize(1080, 1920);
        DimensionManager::dispatcher().on(DimensionManager::RESIZE, &owner_, [this] { ++resizeCount; });
    }
    void start(int width, int height, double dpi = 160, const char* system = "Linux") {
        fakeDevice.info->screenSize = {width, height, dpi};
        fakeDevice.info->operatingSystemName = system;
        rt::app().resize(width, height);
        DimensionManager::init();
    }

    rt::scripted::FakeDevice fakeDevice;
    int resizeCount = 0;

private:
    rt::CallbackOwner owner_;
};

class ScreenRotation : public ScreenSize {
protected:
    ScreenRotation() {
        fakeDevice.info->accelerometer = true;
        start(1080, 1920);
        runSteps(5);
        DimensionManager::turnOnAutoOrient();
    }
    // Lets the game run for `seconds`, and then returns the orientation of the screen.
    Orientation orientationAfter(double seconds) {
        rt::app().runFor(seconds);
        return fakeDevice.info->orientationOfScreen;
    }
};

} // namespace

TEST_F(ScreenSize, DeterminesLayoutSizeAndScale) {
    struct Case {
        int width, height;
        double dpi;
        const char* system;
        bool portrait, HD, tablet;
        double layoutWidth, fitScale;
    };
    for (const Case& c : {Case{1920, 1080, 420, "", false, true, false, 1920, 1.185},
                          {1080, 1920, 420, "", true, true, false, 1280, 1.185},
                          {1024, 768, 132, "", false, true, true, 1920, 0.889},
                          {800, 800, 0, "", true, true, true, 1280, 0.667},
                          {480, 800, 240, "", true, false, false, 640, 1.111},
                          {1024, 768, 132, "iOS 5 iPad1,1", false, false, true, 960, 0.889}}) {
        start(c.width, c.height, c.dpi, c.system);
        SCOPED_TRACE(fmt::format("{} x {}", c.width, c.height));
        EXPECT_EQ(Dim::isPortrait(), c.portrait);
        EXPECT_EQ(Dim::HD, c.HD);
        EXPECT_EQ(Dim::isTablet, c.tablet);
        EXPECT_EQ(Dim::sizeLayout.width, c.layoutWidth);
        EXPECT_NEAR(Dim::fitScale, c.fitScale, 0.001);
        EXPECT_EQ(Dim::H2, c.height);
        EXPECT_EQ(Dim::DPI, c.dpi > 0 ? c.dpi : 160);
    }
}

TEST_F(ScreenSize, ListenersAreNotifiedShortlyAfterAChange) {
    start(1080, 1920);
    runSteps(5);
    EXPECT_EQ(resizeCount, 1);
    rt::app().resize(1920, 1080);
    runSteps(1);
    EXPECT_EQ(resizeCount, 1);
    EXPECT_FALSE(rt::stage().isVisible());
    rt::app().resize(1000, 1900); // resize the window again before the first change is reported
    runSteps(6);
    EXPECT_EQ(resizeCount, 2);
    EXPECT_TRUE(rt::stage().isVisible());
    EXPECT_EQ(Dim::pixelWidth, 1000);
    EXPECT_TRUE(Dim::isPortrait());
}

TEST_F(ScreenRotation, ScreenRotatesAFewSecondsAfterTheDevice) {
    fakeDevice.info->orientationOfDevice = Orientation::RotatedRight;
    EXPECT_EQ(orientationAfter(10), Orientation::Upright) << "the screen must not rotate before the system reports a rotation";
    EXPECT_TRUE(fakeDevice.info->rotateDevice(Orientation::RotatedRight)) << "the game must prevent the system's own rotation";
    EXPECT_EQ(orientationAfter(2.1), Orientation::Upright);
    EXPECT_EQ(orientationAfter(1.85), Orientation::RotatedLeft);
    EXPECT_TRUE(DimensionManager::ButtonsDisable);
    rt::app().runFor(0.25);
    EXPECT_FALSE(DimensionManager::ButtonsDisable);
}

TEST_F(ScreenRotation, BriefDeviceRotationDoesNotRotateTheScreen) {
    fakeDevice.info->rotateDevice(Orientation::RotatedLeft);
    rt::app().runFor(2.1);
    fakeDevice.info->rotateDevice(Orientation::Upright);
    EXPECT_EQ(orientationAfter(10), Orientation::Upright);
}

TEST_F(ScreenRotation, ScreenDoesNotRotateWhileRotationIsDisabled) {
    Dim::autoOrient = false;
    fakeDevice.info->rotateDevice(Orientation::UpsideDown);
    EXPECT_EQ(orientationAfter(10), Orientation::Upright);
    Dim::autoOrient = true;
    EXPECT_EQ(orientationAfter(4), Orientation::UpsideDown);
}
