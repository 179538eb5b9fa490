#include "runtime/device/AlertBox.h"

#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "runtime/display/Text.h"

#include <algorithm>

namespace rt {

namespace {

constexpr Color boxColor = 0xfffdf6, titleColor = 0x2b2b2b, messageColor = 0x5a5a5a, buttonColor = 0x4f8f2f;

// Returns a picture of a rectangle with round corners, for the message box and its buttons. `radius` is the size of the corners.
// All sizes are in pixels.
TexturePtr makeRoundRect(double width, double height, double radius, Color color) {
    const auto draw = [=] {
        Bitmap plate(std::max(1, int(width)), std::max(1, int(height)));
        plate.fillRoundRect({0, 0, double(plate.width()), double(plate.height())}, radius, color);
        return plate;
    };
    TexturePtr texture = Texture::fromBitmap(draw());

    // The graphics card may lose the picture later. Then draw it again.
    texture->onRestore([draw](const Texture& same) { same.upload(draw()); });
    return texture;
}

std::shared_ptr<Text> makeText(const std::string& text, double width, TextFormat format) {
    format.align = Align::Center;
    auto object = make<Text>(width, format.size, text, format);
    object->setFit(TextFit::GrowHeight);
    object->setTouchable(false);
    return object;
}

} // namespace

AlertBox::AlertBox(std::string title, std::string message, std::vector<std::string> buttons, std::function<void(int)> pressed)
    : title_(std::move(title)), message_(std::move(message)), buttons_(std::move(buttons)), onButtonPressed_(std::move(pressed)) {
    if (buttons_.empty()) buttons_.push_back("OK");
}

void AlertBox::onCreated() {
    setName("alert");
    stage().on(Stage::RESIZE, this, &AlertBox::buildContents);
    buildContents();
}

// Builds the message box: a title, a message, and the buttons below each other. Called when the box opens, and again when the
// window's size has changed.
void AlertBox::buildContents() {
    disposeChildren(); // removes the old parts if the size has changed

    // All sizes depend on the size of the window. `unit` is about the height of a line of text.
    const double screenWidth = stage().pixelWidth(), screenHeight = stage().pixelHeight();
    const double unit = std::min(screenWidth, screenHeight) / 24;
    const double width = std::min(screenWidth - 2 * unit, 21 * unit), contentWidth = width - 3 * unit;
    const double buttonHeight = 2.4 * unit;

    // Darken the game behind the box.
    constexpr Color black = 0;
    auto shade = make<Quad>(screenWidth, screenHeight, black);
    shade->setAlpha(0.5);
    add(shade);
    auto box = add(make<Sprite>());

    // Add the parts of the box from top to bottom. `y` is the upper edge of the next part. `gap` is the space below a part.
    double y = 1.5 * unit;
    const auto addBelow = [&](const DisplayObjectPtr& part, double gap) {
        part->setPosition((width - part->width()) / 2, y);
        box->add(part);
        y += part->height() + gap;
    };
    if (!title_.empty())
        addBelow(makeText(title_, contentWidth, {.size = 1.3 * unit, .color = titleColor, .bold = true}), 0.6 * unit);
    if (!message_.empty()) addBelow(makeText(message_, contentWidth, {.size = unit, .color = messageColor}), 1.2 * unit);
    for (std::size_t i = 0; i < buttons_.size(); ++i) {
        // A button consists of a coloured plate and a label in its middle.
        auto button = make<Sprite>();
        button->setName(buttons_[i]);
        button->customData = int(i); // tells onPress() which button the player has pressed
        button->add(make<Picture>(makeRoundRect(contentWidth, buttonHeight, 0.6 * unit, buttonColor)));
        auto label = button->add(makeText(buttons_[i], contentWidth, {.size = 1.1 * unit, .color = boxColor, .bold = true}));
        label->setY((buttonHeight - label->height()) / 2);
        button->on(TOUCH, this, &AlertBox::onPress);
        addBelow(button, 0.6 * unit);
    }

    // Now the height of the box is known. Add its background behind all other parts, and move the box to the middle of the
    // window.
    box->addAt(make<Picture>(makeRoundRect(width, y + 0.9 * unit, unit, boxColor)), 0);
    box->setPosition((screenWidth - width) / 2, (screenHeight - box->height()) / 2);
}

void AlertBox::onPress(TouchEvent& event) {
    const auto* button = dynamic_cast<DisplayObject*>(event.currentTarget);
    const bool isTap = button && event.ended() && !event.touch.cancelled && event.touch.isOn(*button);
    if (isTap) pressButton(std::any_cast<int>(button->customData));
}

void AlertBox::pressButton(int button) {
    const auto pressed = onButtonPressed_; // a copy, because dispose() may destroy this object
    dispose();
    pressed(button);
}

} // namespace rt
