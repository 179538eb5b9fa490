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
        driver.options.mode = Renderer::Mode::None;
        driver.options.storage = scratchPath("driver");
        driver.game = [this] {
            dialog = stage().content().add(make<Sprite>());
            dialog->setName("dialog");
            add("button", 100, 100);
        };
        driver.start();
    }
    ~TestDriver() override {
        driver.quit();
        std::filesystem::remove_all(driver.options.storage);
    }

    std::shared_ptr<Quad> add(const char* name, double x, double y) {
        auto quad = dialog->add(make<Quad>(100, 50));
        quad->setName(name);
        quad->setPosition(x, y);
        return quad;
    }
    std::string pressing(const char* path) {
        try {
            driver.press(path);
            return "pressed";
        } catch (const drive::Refusal& refusal) {
            return refusal.what();
        }
    }
};

} // namespace

TEST_F(TestDriver, CoveredOrHiddenObjectsCannotBePressed) {
    int touches = 0;
    driver.find("dialog/button")->on(DisplayObject::TOUCH, forever(), [&](Event& event) {
        touches += static_cast<TouchEvent&>(event).ended();
    });
    EXPECT_EQ(pressing("dialog/button"), "pressed");
    EXPECT_EQ(pressing("button/dialog"), "there is no object named button/dialog");

    const auto lid = add("lid", 100, 100);
    EXPECT_EQ(pressing("button"), "button is covered by lid");
    lid->setX(160); // the lid now covers only a part of the button
    EXPECT_EQ(pressing("button"), "pressed");
    lid->setX(100);
    lid->setTouchable(false);
    EXPECT_EQ(pressing("button"), "pressed");
    EXPECT_EQ(pressing("lid"), "lid takes no touches");

    dialog->setX(5000);
    EXPECT_EQ(pressing("button"), "button is not on the screen");
    dialog->setVisible(false);
    EXPECT_EQ(pressing("button"), "button is hidden");
    EXPECT_EQ(touches, 3);
}

TEST_F(TestDriver, RefusedCommandHasNoEffect) {
    int touches = 0;
    stage().on(DisplayObject::TOUCH, forever(), [&] { ++touches; });
    driver.devices.systemServices->alert("", "Again?", {"Yes", "No"}, forever(), {});
    drive::Console console(driver, {drive::runtimeCommands()});
    const double before = milliseconds();
    for (const char* line :
         {"quit now", "tap 150 125 7", "press button twice", "run 1 2", "release 5 5", "run -1", "run inf", "run 1e300",
          "key home", "press /", "answer Maybe", "answer 2", "screen 1e12 5", "screen 100000 100000", "nonsense"})
        EXPECT_THROW(console.answer(line), drive::Refusal) << line;
    EXPECT_TRUE(driver.started());
    EXPECT_EQ(driver.devices.systemServices->alerts.size(), 1U);
    EXPECT_EQ(touches, 0);
    EXPECT_EQ(milliseconds(), before);
}
