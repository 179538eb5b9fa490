#include "toolkit/buttons/Button.h"

#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/sound/SoundManager.h"
#include "runtime/anim/Clock.h"
#include "toolkit/buttons/BaseCheckBox.h"
#include "toolkit/buttons/ButtonWithPrice.h"
#include "toolkit/buttons/CheckBoxRow.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr double springSeconds = 0.5;

// Layouts of the buttons that must *not* move while they are idle, in spite of the list's name. All other buttons are animated.
constexpr std::string_view aniBtnClsList[] = {"ui.clips::SettingsPanelMobile",
                                              "ui.clips::btnSettings2",
                                              "ui.clips::btnSettings",
                                              "assets.mobile_ui::btnSettings2",
                                              "assets.mobile_ui::btnSettings",
                                              "assets.mobile_ui::BaseCheckBoxMobile",
                                              "assets.mobile_ui::BaseCheckBoxNotif",
                                              "assets.mobile_ui::BaseCheckBoxLang",
                                              "assets.mobile_ui::BaseCheckBoxMusic",
                                              "assets.mobile_ui::BaseCheckBoxSound",
                                              "assets.mobile_ui::CloseButtonMobile"};
// Layouts of the buttons that keep their picture when they are touched. Most of these pictures show a setting, for example that
// music is on.
constexpr std::string_view frameBtnClsList[] = {"assets.mobile_ui::BaseCheckBoxNotif", "assets.mobile_ui::BaseCheckBoxMobile",
                                                "assets.mobile_ui::BaseCheckBoxLang",  "assets.mobile_ui::BaseCheckBoxMusic",
                                                "assets.mobile_ui::BaseCheckBoxSound", "assets.mobile_ui::CloseButtonMobile"};

// Layouts of check boxes. The other layouts whose names contain "BaseCheckBox" are normal buttons.
constexpr std::string_view checkBoxLayouts[] = {"ui.clips::BaseCheckBox", "ui.clips::BaseCheckBoxMobile"};
constexpr std::string_view layoutWithoutPressAnimation = "assets.mobile_ui::BaseCheckBoxMobile";

bool isIn(const auto& list, std::string_view classPath) { return std::ranges::find(list, classPath) != std::end(list); }
bool isCheckBox(std::string_view classPath) { return isIn(checkBoxLayouts, classPath); }
bool isCheckBoxRow(std::string_view classPath) { return classPath.starts_with("ui.clips::CheckRow"); }
bool isPriceButton(std::string_view classPath) {
    return classPath.find("BuyButton") != std::string_view::npos || classPath == "BuyExpensiveButton";
}
// In spite of its name, `aniBtnClsList` contains the buttons that stand still.
bool standsStillWhileIdle(std::string_view classPath) { return isIn(aniBtnClsList, classPath); }
bool changesPictureWhenTouched(std::string_view classPath) { return !isIn(frameBtnClsList, classPath); }

} // namespace

// Creates a button from the layout in `record`. The layout's name, `classPath`, decides which kind of button is created. Called
// for each button in a window or panel.
std::shared_ptr<Button> Button::create(LayoutRecordPtr record, std::string_view classPath) {
    // Check boxes, buttons with a price, and check rows have their own classes.
    if (isCheckBox(classPath)) return rt::make<BaseCheckBox>(std::move(record));
    if (isPriceButton(classPath)) return rt::make<ButtonWithPrice>(std::move(record));
    if (isCheckBoxRow(classPath)) return rt::make<CheckBoxRow>(std::move(record));

    // All other buttons are normal buttons. Most of them move slightly all the time, so that the player notices them. The class
    // ButtonAnim does this.
    const bool showsAllAnimations = Dim::HD; // false on small or old devices
    const bool movesWhileIdle = showsAllAnimations && !standsStillWhileIdle(classPath);
    const std::shared_ptr<Button> button =
        movesWhileIdle ? rt::make<ButtonAnim>(std::move(record)) : rt::make<Button>(std::move(record));

    // Decide how the button reacts to a press.
    button->movesWhenPressed = classPath != layoutWithoutPressAnimation;
    button->setChangesPictureWhenTouched(changesPictureWhenTouched(classPath));
    return button;
}

// Called when the button is created or rebuilt. Creates its picture and its label from the layout, and lets the button react to
// touches.
void Button::buildFromLayout(LayoutRecordPtr record) {
    setLayout(std::move(record)); // only stores the layout's data
    movesWhenPressed = true;

    // Create the visible parts. They are inside `animatedContent`, which moves when the button is animated.
    createVisibleParts();
    measureNormalSize(); // sets `normalWidth` and `normalHeight`
    labelField = findChild<rt::Text>("txt");

    // Add an invisible area behind the visible parts. It receives the touches, and keeps its size during animations.
    const auto touchArea = add(rt::make<rt::Quad>(normalWidth, normalHeight));
    touchArea->setAlpha(0);
    add(animatedContent);

    on(TOUCH, this, &Button::onTouch);
    on(ADDED_TO_STAGE, this, &Button::onFirstAddedToStage); // starts the idle animation
    on(REMOVED_FROM_STAGE, this, &Button::onRemoved);       // stops all animations
}

// Creates everything that the player sees of the button.
void Button::createVisibleParts() {
    animatedContent = rt::make<rt::Sprite>();
    animatedContent->setTouchable(false); // the button itself handles the touches
    if (!layout_) return;
    bg = animatedContent->add(rt::make<rt::Picture>(layout_->texture));
    setFrame(UP);
    if (layout_->children) children = UIParser::constructChildren(*animatedContent, *layout_->children);
}

// Stores the size that the button has while it is not animated.
void Button::measureNormalSize() {
    // Some buttons have no picture of their own. They consist only of smaller elements, the layout's children. Then `bg` is null
    // or a single transparent pixel.
    constexpr int minPictureWidth = 5;
    const bool hasPicture = bg && int(bg->width()) >= minPictureWidth;

    if (hasPicture) {
        normalWidth = int(bg->width());
        normalHeight = int(bg->height());
    } else { // measure all children together
        normalWidth = int(animatedContent->width());
        normalHeight = int(animatedContent->height());
    }
}

void Button::onFirstAddedToStage() {
    if (wasOnStage_) return;
    wasOnStage_ = true;
    aniOut(); // starts the idle animation, if the button has one
}

void Button::onRemoved() { rt::clock().removeTweens(animatedContent.get()); } // stops all animations

void Button::resetHoveredButton() {
    if (hoveredButton) hoveredButton->reset();
    hoveredButton = {};
}

void Button::reset() {
    isDown = isOver = false;
    if (movesWhenPressed) aniOut();
    if (overrideFrameLabel) setFrame(UP);
}

void Button::cancelPress() {
    rt::timers().cancel(clickTimer_);
    if (isDown) reset();
}

// Called whenever a finger or the mouse touches the button, moves or is released. Also called when the mouse moves over the
// button.
void Button::onTouch(rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;
    if (event.pointerExited || touch.cancelled)
        reset(); // the mouse has left the button, or the touch was interrupted: show the normal button again
    else if (event.pointerHovers() && !isOver)
        onMouseEntered(); // highlights the button
    else if (event.began() && !isDown)
        startPress(touch); // shows the pressed button
    else if (event.moved() && isDown && isDraggedFar(touch) && !isOnButton(touch))
        reset(); // the finger has left the button, so this press does not become a click
    else if (event.ended() && isDown)
        endPress(touch); // clicks the button if the finger is still on it
}

void Button::onMouseEntered() {
    resetHoveredButton();
    hoveredButton = this;
    isOver = true;
    showTouchState(OVER);
    if (movesWhenPressed && isScalable) aniOver();
}

void Button::startPress(const rt::Touch& touch) {
    if (movesWhenPressed) aniDown();
    isDown = true;
    showTouchState(DOWN);
    pressPoint = touch.globalPosition;
}

// Called when the player releases the button. This is a click if the finger or the mouse is still on the button.
void Button::endPress(const rt::Touch& touch) {
    // Show the button as no longer pressed. If the mouse is over the button, the button stays highlighted.
    isDown = false;
    showTouchState(isOver ? OVER : UP);

    // click() tells the game that the button was clicked.
    const bool isClicked = isOnButton(touch);
    if (movesWhenPressed)
        aniUp(isClicked); // lets the button return to its normal size, and calls click() a moment later if `isClicked` is true
    else if (isClicked)
        click();
}

void Button::showTouchState(const char* frame) {
    const bool canTouchChangePicture = overrideFrameLabel; // false if the picture shows a setting, for example "music on"
    if (canTouchChangePicture) setFrame(frame);
}

bool Button::isOnButton(const rt::Touch& touch) const { return hitArea().contains(toLocal(touch.globalPosition)); }

bool Button::isDraggedFar(const rt::Touch& touch) const {
    return (touch.globalPosition - pressPoint).length() > SCROLL_THRESHOLD;
}

void Button::springTo(double x, double y, double scale) {
    rt::clock().removeTweens(animatedContent.get());
    rt::clock().tween(animatedContent.get(), springSeconds, rt::Ease::OutElastic).moveTo(x, y).scaleTo(scale);
}

void Button::aniOut() { springTo(0, 0, 1); }
void Button::aniDown() { springTo(0.1 * normalWidth, 0.1 * normalHeight, 0.8); } // the button shrinks towards its centre

// Called when the player releases the button. The button returns to its normal size. `isClicked` is false if the finger has left
// the button before.
void Button::aniUp(bool isClicked) {
    springTo(0, 0, 1);

    // A click may add or remove objects under the finger. This must not happen while the touch is still being handled. So call
    // click() a moment later.
    constexpr double shortDelay = 0.5; // milliseconds
    if (isClicked) clickTimer_ = rt::timers().afterMilliseconds(shortDelay, this, [this] { click(); });
}

void Button::click() {
    if (DimensionManager::ButtonsDisable) return;
    dispatch(TRIGGERED);
    SoundManager::playSound(MSound::CLICK);
}

void Button::setSelected(bool on) {
    if (!disabled_) return; // this function only works while disabled() returns true, as for a new button
    setFrame(on ? OVER : UP);
    isSelected_ = on;
}

void Button::setDisabled(bool isDisabled) {
    disabled_ = isDisabled;
    off(TOUCH, this, &Button::onTouch); // also if the button is enabled, so that it never has two listeners
    if (!isDisabled) on(TOUCH, this, &Button::onTouch);
    constexpr double grey = -1;
    setFilter(isDisabled ? rt::Filter::saturation(grey) : nullptr);
}

void Button::setLabel(const std::string& text) {
    if (!labelField) return;
    labelField->setText(text);
    labelField->setVisible(!text.empty());
}

rt::Rect Button::hitArea() const {
    const rt::Rect area = localBounds();
    return {area.x - wPadding, area.y - hPadding, area.width + 2 * wPadding, area.height + 2 * hPadding};
}

rt::DisplayObject* Button::hitTest(rt::Point local) { return canBeHit() && hitArea().contains(local) ? this : nullptr; }

} // namespace hollyfen
