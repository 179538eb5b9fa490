#include "drive/Console.h"

#include "Project.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"

#include <gtest/gtest.h>

using namespace rt;

namespace {

struct TestDriver : testing::Test {
    drive::Driver driver;
    SpritePtr dialog;

    TestDriver() {
        driver.options.renderMode = Renderer::RenderMode::None;
        driver.options.storageFolder = scratchPath("driver");
        driver.addGame = [this] {
            dialog = stage().content().add(make<Sprite>());
            dialog->setName("dialog");
            add("button", 100, 100);
        };
        driver.start();
    }
    ~TestDriver() override {
        driver.quit();
        std::filesystem::remove_all(driver.options.storageFolder);
    }

    std::shared_ptr<Quad> add(const char* name, double x, double y) {
        auto quad = dialog->add(make<Quad>(100, 50));
        quad->setName(name);
        quad->setPosition(x, y);
        return quad;
    }
    std::string pressResult(const char* path) {
        try {
            driver.press(path);
            return "pressed";
        } catch (const drive::ActionError& refusal) {
            return refusal.what();
        }
    }
};

} // namespace

TEST_F(TestDriver, CoveredOrHiddenObjectsCannotBePressed) {
    int touches = 0;
    driver.find("dialog/button")->on(DisplayObject::TOUCH, permanentCallbackOwner(), [&](Event& event) {
        touches += static_cast<TouchEvent&>(event).ended();
    });
    EXPECT_EQ(pressResult("dialog/button"), "pressed");
    EXPECT_EQ(pressResult("button/dialog"), "there is no object named button/dialog");

    const auto lid = add("lid", 100, 100);
    EXPECT_EQ(pressResult("button"), "button is covered by lid");
    lid->setX(160); // the lid now covers only a part of the button
    EXPECT_EQ(pressResult("button"), "pressed");
    lid->setX(100);
    lid->setTouchable(false);
    EXPECT_EQ(pressResult("button"), "pressed");
    EXPECT_EQ(pressResult("lid"), "lid takes no touches");

    dialog->setX(5000);
    EXPECT_EQ(pressResult("button"), "button is not on the screen");
    dialog->setVisible(false);
    EXPECT_EQ(pressResult("button"), "button is hidden");
    EXPECT_EQ(touches, 3);
}

TEST_F(TestDriver, RefusedCommandHasNoEffect) {
    int touches = 0;
    stage().on(DisplayObject::TOUCH, permanentCallbackOwner(), [&] { ++touches; });
    driver.fakeDevice.systemServices->showAlert("", "Again?", {"Yes", "No"}, permanentCallbackOwner(), {});
    drive::Console console(driver, {drive::runtimeCommands()});
    const double before = gameMilliseconds();
    for (const char* line :
         {"quit now", "tap 150 125 7", "press button twice", "run 1 2", "release 5 5", "run -1", "run inf", "run 1e300",
          "key home", "press /", "answer Maybe", "answer 2", "screen 1e12 5", "screen 100000 100000", "nonsense"})
        EXPECT_THROW(console.runCommand(line), drive::ActionError) << line;
    EXPECT_TRUE(driver.isRunning());
    EXPECT_EQ(driver.fakeDevice.systemServices->alerts.size(), 1U);
    EXPECT_EQ(touches, 0);
    EXPECT_EQ(gameMilliseconds(), before);
}
