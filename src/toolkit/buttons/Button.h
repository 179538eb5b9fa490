#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/display/Text.h"
#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// A button that is built from a layout. Its origin is the upper left corner of its picture.
class Button : public Container {
public:
    static constexpr const char* TRIGGERED = "triggered"; // event: the button was tapped
    // Names of the layout's frames that show the normal button, the button under the mouse and the pressed button.
    static constexpr const char* UP = "1";
    static constexpr const char* OVER = "2";
    static constexpr const char* DOWN = "3";
    static constexpr int PADDING = 15;

    using Container::Container;
    // Creates a button from the layout in `record`. The layout's name, `classPath`, decides which subclass of Button is created.
    static std::shared_ptr<Button> create(LayoutRecordPtr record, std::string_view classPath);
    static void resetHoveredButton(); // puts the button under the mouse back into its normal state

    void setChangesPictureWhenTouched(bool on) { overrideFrameLabel = on; }

    bool isOver = false;    // true while the mouse is over the button
    bool isDown = false;    // true while the button is pressed
    bool isScalable = true; // true if the button may be animated when the mouse enters it
    // True if touches change the button's picture. False if the picture shows a setting, for example that the music is on.
    bool overrideFrameLabel = true;
    double wPadding = PADDING, hPadding = PADDING; // margins around the picture that also react to touches
    rt::Weak<rt::Text> labelField;                 // the button's label; null: none

    // Shows the button as selected or not selected. Attention: this works only while disabled() returns true. This is the case
    // for a new button, but not after `setDisabled(false)`.
    virtual void setSelected(bool on);
    bool isSelected() const { return isSelected_; }
    bool isToggle() const { return isToggle_; }
    // Attention: also returns true for a new button, although a new button can be clicked. Only `setDisabled(true)` makes a
    // button grey and lets it ignore touches.
    bool disabled() const { return disabled_; }
    virtual void setDisabled(bool isDisabled);
    std::string label() const { return labelField ? labelField->text() : std::string(); }
    void setLabel(const std::string& text); // an empty text hides the label

    void click();
    // Puts the button back into its normal state. If the button is pressed at the moment, this press does not become a click.
    void reset();
    // Cancels the current press or click. Must be called when the button's price changes. Otherwise, the player could pay a price
    // that they have not seen.
    void cancelPress();
    rt::DisplayObject* hitTest(rt::Point local) override;

protected:
    void buildFromLayout(LayoutRecordPtr record = {}) override;
    virtual void onTouch(rt::TouchEvent& event);
    // These functions start the animations of the button.
    virtual void aniOver() {}           // the mouse has entered the button
    virtual void aniOut();              // the mouse has left the button, or the press was cancelled
    virtual void aniDown();             // a press has begun
    virtual void aniUp(bool isClicked); // the press has ended; `isClicked`: also calls click() a moment later
    bool isOnButton(const rt::Touch& touch) const;
    bool isDraggedFar(const rt::Touch& touch) const;

    double normalWidth = 0, normalHeight = 0; // size of the button while it is not animated
    rt::SpritePtr animatedContent;            // contains the picture and the children; animations move only this object
    rt::Point pressPoint;                     // point at which the current press began, in stage pixels
    bool disabled_ = true, isSelected_ = false, isToggle_ = false;

private:
    void createVisibleParts();
    void measureNormalSize();
    void onMouseEntered();
    void startPress(const rt::Touch& touch);
    void endPress(const rt::Touch& touch);
    void showTouchState(const char* frame);          // `frame`: UP, OVER or DOWN
    rt::Rect hitArea() const;                        // the area that reacts to touches, in the button's own coordinates
    void springTo(double x, double y, double scale); // moves and scales `animatedContent` with an elastic animation
    void onFirstAddedToStage();
    void onRemoved();

    static inline rt::Weak<Button> hoveredButton; // the button under the mouse
    bool wasOnStage_ = false;
    rt::TimerId clickTimer_ = 0;
};

} // namespace hollyfen
