#include "runtime/device/AlertBox.h"

#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "runtime/display/Text.h"

#include <algorithm>

namespace rt {

namespace {

constexpr Color boxColor = 0xfffdf6, titleColor = 0x2b2b2b, messageColor = 0x5a5a5a, buttonColor = 0x4f8f2f;

TexturePtr makeRoundRect(double width, double height, double radius, Color color) {
    const auto draw = [=] {
        Bitmap plate(std::max(1, int(width)), std::max(1, int(height)));
        plate.fillRoundRect({0, 0, double(plate.width()), double(plate.height())}, radius, color);
        return plate;
    };
    TexturePtr texture = Texture::fromBitmap(draw());
    texture->onRestore([draw](const Texture& same) { same.upload(draw()); });
    return texture;
}

std::shared_ptr<Text> makeText(const std::string& text, double width, double size, Color color, bool bold) {
    TextFormat format;
    format.size = size;
    format.color = color;
    format.bold = bold;
    format.align = Align::Center;
    auto line = make<Text>(width, size, text, format);
    line->setFit(TextFit::GrowHeight);
    line->setTouchable(false);
    return line;
}

} // namespace

AlertBox::AlertBox(std::string title, std::string message, std::vector<std::string> buttons, std::function<void(int)> pressed)
    : title_(std::move(title)), message_(std::move(message)), buttons_(std::move(buttons)), onButtonPressed_(std::move(pressed)) {
    if (buttons_.empty()) buttons_.push_back("OK");
}

void AlertBox::onCreated() {
    setName("alert");
    stage().on(Stage::RESIZE, this, &AlertBox::build);
    build();
}

void AlertBox::build() {
    removeChildren(true);
    const double screenWidth = stage().pixelWidth(), screenHeight = stage().pixelHeight();
    const double unit = std::min(screenWidth, screenHeight) / 24; // about the height of a line of text; all sizes depend on it
    const double width = std::min(screenWidth - 2 * unit, 21 * unit), inner = width - 3 * unit;

    auto shade = make<Quad>(screenWidth, screenHeight, 0);
    shade->setAlpha(0.5);
    add(shade);
    auto box = add(make<Sprite>());

    double y = 1.5 * unit;
    const auto stack = [&](const DisplayPtr& part, double gap) {
        part->setPosition((width - part->width()) / 2, y);
        box->add(part);
        y += part->height() + gap;
    };
    if (!title_.empty()) stack(makeText(title_, inner, 1.3 * unit, titleColor, true), 0.6 * unit);
    if (!message_.empty()) stack(makeText(message_, inner, unit, messageColor, false), 1.2 * unit);
    for (std::size_t i = 0; i < buttons_.size(); ++i) {
        auto button = make<Sprite>();
        button->setName(buttons_[i]);
        button->data = int(i);
        button->add(make<Picture>(makeRoundRect(inner, 2.4 * unit, 0.6 * unit, buttonColor)));
        auto label = button->add(makeText(buttons_[i], inner, 1.1 * unit, boxColor, true));
        label->setY((2.4 * unit - label->height()) / 2);
        button->on(TOUCH, this, &AlertBox::onPress);
        stack(button, 0.6 * unit);
    }
    box->addAt(make<Picture>(makeRoundRect(width, y + 0.9 * unit, unit, boxColor)), 0);
    box->setPosition((screenWidth - width) / 2, (screenHeight - box->height()) / 2);
}

void AlertBox::onPress(TouchEvent& event) {
    const auto* button = dynamic_cast<DisplayObject*>(event.currentTarget);
    if (button && event.ended() && !event.touch.cancelled && event.touch.isOn(*button))
        pressButton(std::any_cast<int>(button->data));
}

void AlertBox::pressButton(int button) {
    const auto pressed = onButtonPressed_; // a copy, because dispose() may destroy this object
    dispose();
    pressed(button);
}

} // namespace rt
