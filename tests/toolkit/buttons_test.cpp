#include "toolkit/WidgetScreen.h"

#include "base/Dim.h"
#include "toolkit/buttons/BaseCheckBox.h"
#include "toolkit/buttons/ButtonWithPrice.h"

using namespace hollyfen;

namespace {

class ButtonTest : public WidgetScreen {
protected:
    std::shared_ptr<Button> addButton(const char* layout) {
        auto button = Button::create(UIParser::loadLayoutRecord(layout), layout);
        screen().add(button);
        button->setPosition(200, 300);
        button->on(Button::TRIGGERED, &listener, [this] { ++taps; });
        return button;
    }
    int tapCountAfter(rt::Point from, const std::vector<rt::Point>& way) {
        taps = 0;
        driver.hold(from);
        for (const rt::Point& point : way) dragTo(point);
        driver.release(way.empty() ? from : way.back());
        driver.run(0.1);
        return taps;
    }

    int taps = 0;
    // Owns the listeners, so that they are removed before `taps` is destroyed. Otherwise, a button could still call a listener
    // while the base class closes the game.
    rt::CallbackOwner listener;
};

constexpr const char* plainButtonLayout = "ui.clips::GreenButton280";

} // namespace

TEST_F(ButtonTest, TapIsDistinguishedFromDrag) {
    const auto button = addButton(plainButtonLayout);
    const rt::Rect area = button->boundsIn(rt::stage());
    const double unit = (button->toGlobal({1, 0}) - button->toGlobal({0, 0})).length();
    const rt::Point middle = area.centre(), right{area.right(), middle.y};
    const auto beside = [&](double units) { return right + rt::Point{units * unit, 0}; };
    const struct {
        const char* what;
        rt::Point from;
        std::vector<rt::Point> fingerPath;
        int taps;
    } cases[] = {
        {"a tap on the middle of the button", middle, {}, 1},
        {"a tap in the button's margin", beside(Button::PADDING - 5), {}, 1},
        {"a tap beyond the button's margin", beside(Button::PADDING + 5), {}, 0},
        {"a long drag that stays on the button", area.centre() - rt::Point{100, 0}, {middle + rt::Point{60, 0}}, 1},
        {"a drag that ends beside the button", right, {beside(40)}, 0},
        {"a short drag away from the button and back", right, {beside(40), right}, 1},
        {"a long drag away from the button and back", right, {beside(300), right}, 0},
    };
    for (const auto& each : cases) EXPECT_EQ(tapCountAfter(each.from, each.fingerPath), each.taps) << each.what;

    DimensionManager::ButtonsDisable = true;
    EXPECT_EQ(tapCountAfter(middle, {}), 0) << "buttons must not work while the screen rotates";
    DimensionManager::ButtonsDisable = false;
}

TEST_F(ButtonTest, DestroyedButtonSendsNoClick) {
    const auto button = addButton(plainButtonLayout);
    const rt::Point middle = button->boundsIn(rt::stage()).centre();
    driver.hold(middle);
    rt::stage().touch(1, rt::TouchPhase::Ended, middle);
    button->destruct();
    driver.run(1);
    EXPECT_EQ(taps, 0);
}

TEST_F(ButtonTest, ButtonIsHighlightedOnlyUnderTheMouse) {
    const auto button = addButton(plainButtonLayout);
    const rt::Point middle = button->boundsIn(rt::stage()).centre();
    const auto frameAfterTap = [&](int finger) {
        rt::stage().touch(finger, rt::TouchPhase::Began, middle);
        EXPECT_EQ(button->frame(), Button::DOWN);
        rt::stage().touch(finger, rt::TouchPhase::Ended, middle);
        return button->frame();
    };
    constexpr int finger = 1, mouse = rt::Touch::mouseId;
    EXPECT_EQ(frameAfterTap(finger), Button::UP);
    rt::stage().touch(mouse, rt::TouchPhase::Hover, middle);
    EXPECT_EQ(frameAfterTap(mouse), Button::OVER);
    // On a touch screen, the system moves the mouse pointer to the finger. The button must still return to its normal picture.
    EXPECT_EQ(frameAfterTap(finger), Button::UP);
}

TEST_F(ButtonTest, NewButtonCanBeClickedUntilItIsDisabled) {
    const auto button = addButton(plainButtonLayout);
    const rt::Point middle = button->boundsIn(rt::stage()).centre();
    EXPECT_TRUE(button->disabled()) << "disabled() must be true for a new button, although the button can be clicked";
    EXPECT_EQ(tapCountAfter(middle, {}), 1);
    button->setSelected(true);
    EXPECT_EQ(button->frame(), Button::OVER);
    button->setDisabled(false);
    button->setSelected(false);
    EXPECT_EQ(button->frame(), Button::OVER) << "setSelected() must do nothing while disabled() is false";
    button->setDisabled(true);
    EXPECT_EQ(tapCountAfter(middle, {}), 0);
    EXPECT_TRUE(button->filter());
}

TEST_F(ButtonTest, CheckBoxTogglesEvenIfFingerIsLiftedOutside) {
    const auto box = std::dynamic_pointer_cast<BaseCheckBox>(addButton("ui.clips::BaseCheckBox"));
    ASSERT_TRUE(box);
    const rt::Rect area = box->boundsIn(rt::stage());
    EXPECT_EQ(tapCountAfter(area.centre(), {}), 1);
    EXPECT_TRUE(box->isSelected());
    EXPECT_EQ(box->frame(), BaseCheckBox::GREEN);
    EXPECT_EQ(tapCountAfter({area.right(), area.centre().y}, {{area.right() + 40, area.centre().y}}), 0);
    EXPECT_FALSE(box->isSelected());
    box->setRed();
    EXPECT_EQ(tapCountAfter(area.centre(), {}), 0) << "the player must not be able to change a red check box";
    EXPECT_EQ(box->frame(), BaseCheckBox::RED);
}

TEST_F(ButtonTest, IdleButtonPulsesToAttractAttention) {
    const auto button = std::dynamic_pointer_cast<ButtonAnim>(addButton(plainButtonLayout));
    ASSERT_TRUE(button) << "devices with large screens must use animated buttons";
    const rt::Sprite* const animatedPart = button->bg->parent(); // contains everything that the player sees of the button
    const double width = button->localBounds().width;
    double narrowest = width, widest = 0;
    runUntil(
        [&] {
            const double now = animatedPart->width();
            narrowest = std::min(narrowest, now), widest = std::max(widest, now);
            return false;
        },
        2);
    EXPECT_NEAR(widest - narrowest, 8.2, 0.3);
    button->setDisabled(false);
    tapCountAfter(button->boundsIn(rt::stage()).centre(), {});
    driver.run(1);
    EXPECT_FALSE(rt::clock().hasTweens(animatedPart)) << "setDisabled(false) must stop the idle animation";
    Dim::HD = false;
    EXPECT_FALSE(std::dynamic_pointer_cast<ButtonAnim>(addButton(plainButtonLayout)));
    EXPECT_TRUE(std::dynamic_pointer_cast<ButtonAnim>(addButton("ui.clips::BuyButton280")));
    Dim::HD = true;
}
