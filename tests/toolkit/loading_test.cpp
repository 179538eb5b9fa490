#include "toolkit/WidgetScreen.h"

#include "base/Dim.h"
#include "runtime/display/Text.h"
#include "toolkit/WebBrowser.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/MessageDialog.h"
#include "toolkit/windows/NotificationToaster.h"

using namespace hollyfen;

namespace {

class LoadingTest : public WidgetScreen {
protected:
    LoadingTest() {
        panel().on(LevelLoadingPanel::WAS_HIDEN, listener_.get(), [this] { ++hideCount; });
    }
    ~LoadingTest() override { panel().dispose(); }
    static LevelLoadingPanel& panel() { return LevelLoadingPanel::getInstance(); }
    // Returns the loading screen. It is the last child, because it covers the spinner.
    static rt::Sprite& loadingScreen() { return dynamic_cast<rt::Sprite&>(*panel().childList().back()); }

    int hideCount = 0;

private:
    std::unique_ptr<rt::CallbackOwner> listener_ = std::make_unique<rt::CallbackOwner>();
};

class ToastTest : public WidgetScreen {
protected:
    ~ToastTest() override { toast().dispose(); }
    static NotificationToaster& toast() { return NotificationToaster::getInstance(); }
    static std::string shownText() { return toast().getChild<rt::Text>("txt").text(); }
};

} // namespace

TEST_F(LoadingTest, CallbackRunsAfterLoadingScreenHasSlidIn) {
    bool called = false, dropped = false;
    panel().show([&] { called = true; }, 30);
    panel().show([&] { dropped = true; });
    EXPECT_NEAR(runUntil([&] { return loadingScreen().x() == 0; }), 0.333, 0.03);
    EXPECT_NEAR(runUntil([&] { return called; }), 1, 0.05);
    EXPECT_FALSE(dropped);
}

TEST_F(LoadingTest, HidingLoadingScreenTwiceSendsOneEvent) {
    panel().show();
    driver.run(1);
    MessageDialog::getInstance().showMessage("waits");
    driver.run(1);
    EXPECT_TRUE(Dialog::createdDialogs().empty());
    panel().hide();
    panel().hideNow();
    const double wait = runUntil([] { return !Dialog::createdDialogs().empty(); });
    EXPECT_TRUE(wait >= 0.55 && wait <= 0.66) << wait << " seconds until the dialog opens";
    EXPECT_EQ(hideCount, 0);
    panel().hide();
    panel().show(); // the loading screen is still sliding out
    driver.run(2);
    EXPECT_EQ(hideCount, 0) << "the loading screen must stay, because show() was called again";
    EXPECT_EQ(loadingScreen().x(), 0);
    panel().hide();
    driver.run(0.4);
    panel().hide();
    driver.run(2);
    EXPECT_EQ(hideCount, 1);
    EXPECT_FALSE(panel().isOnStage());
}

TEST_F(LoadingTest, LoadingScreenAdaptsToRotationWhileSlidingOut) {
    panel().show();
    driver.run(1);
    panel().hide();
    driver.run(0.3);
    driver.resize(1920, 1080);
    driver.run(0.1);
    const rt::DisplayObject& title = *loadingScreen().childAt(2);
    EXPECT_NEAR(title.boundsIn(rt::stage()).centre().x, 960, 3);
    driver.run(2);
    EXPECT_EQ(hideCount, 1);
    EXPECT_EQ(loadingScreen().x(), -Dim::W_S);
}

TEST_F(LoadingTest, SpinnerHidesAfterSevenSecondsUnlessPermanent) {
    const auto secondsShown = [&] { return runUntil([] { return !LevelLoadingPanel::shownWithoutCook; }, 8); };
    panel().showWithoutCook();
    EXPECT_FALSE(Root3d::instance->isTouchable());
    EXPECT_NEAR(secondsShown(), 7, 0.05);
    EXPECT_TRUE(Root3d::instance->isTouchable());

    panel().showWithoutCook(LevelLoadingPanel::SpinnerTimeout::None);
    EXPECT_GE(secondsShown(), 8);
    panel().hideWithoutCook();
    EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook);

    panel().showSuperImmortalSpinner();
    panel().hideWithoutCook();
    EXPECT_TRUE(LevelLoadingPanel::shownWithoutCook);
    panel().hideSuperImmortalSpinner();
    EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook);

    WebBrowser::show("https://example.org/");
    panel().showWithoutCook();
    EXPECT_GE(secondsShown(), 8) << "the spinner must stay while a web page is open";
    WebBrowser::close();
    EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook);
    EXPECT_TRUE(Root3d::instance->isTouchable());
}

TEST_F(LoadingTest, SpinnerStaysAfterLoadingScreenHides) {
    // `spinnerDelay`: seconds from hiding the loading screen to showing the spinner. If this is 0, the spinner is shown just
    // before the loading screen is hidden.
    for (const double spinnerDelay : {0.0, 0.4, 0.8}) {
        SCOPED_TRACE(fmt::format("the spinner is shown {} seconds after the call that hides the loading screen", spinnerDelay));
        hideCount = 0;
        panel().show();
        panel().showWithoutCook();
        driver.run(1);
        panel().hideWithoutCook();
        EXPECT_TRUE(panel().isOnStage() && loadingScreen().isVisible()) << "hiding the spinner must not hide the loading screen";
        if (spinnerDelay == 0) panel().showWithoutCook();
        panel().hide();
        driver.run(spinnerDelay);
        panel().showWithoutCook(); // has no effect if the spinner is already shown
        driver.run(2);
        EXPECT_EQ(hideCount, 1);
        EXPECT_TRUE(panel().isOnStage() && !loadingScreen().isVisible())
            << "the spinner must stay visible without the loading screen";
        panel().hideWithoutCook();
        EXPECT_FALSE(panel().isOnStage());
        EXPECT_TRUE(Root3d::instance->isTouchable());
    }
}

TEST_F(ToastTest, MessageIsDroppedWhileAnotherIsShown) {
    toast().show("first");
    driver.run(3.3);
    toast().show("while it leaves");
    EXPECT_EQ(shownText(), "first");
    driver.run(0.2);
    toast().show("second");
    driver.run(2);
    toast().show("now", NotificationToaster::CROSS_MARK, NotificationToaster::IfBusy::Replace);
    EXPECT_EQ(shownText(), "now");
    EXPECT_FALSE(toast().getChild(NotificationToaster::CHECK_MARK).isVisible());
    driver.run(3);
    EXPECT_TRUE(toast().isShown()) << "a new message must be shown for three full seconds";
    driver.resize(1920, 1080);
    driver.run(0.1);
    EXPECT_NEAR(toast().boundsIn(rt::stage()).centre().x, 960, 3);
    driver.run(0.5);
    EXPECT_FALSE(toast().isVisible());
}
