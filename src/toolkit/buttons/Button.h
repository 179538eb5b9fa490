#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/display/Text.h"
#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// A button from a layout whose frames "1", "2" and "3" are its up, over and down pictures. It springs when it is pressed, tells a
// tap from a drag, and takes touches in a margin around its picture. The picture's corner is the button's origin.
class Button : public Container {
public:
    static constexpr const char* TRIGGERED = "triggered"; // a completed tap
    static constexpr const char* UP = "1";
    static constexpr const char* OVER = "2";
    static constexpr const char* DOWN = "3";
    static constexpr int PADDING = 15;

    using Container::Container;
    static std::shared_ptr<Button> factory(ParseRecordPtr record,
                                           std::string_view classPath); // the kind that the layout asks for
    static void cancel();                                               // the hover goes from the button that has it

    bool isOver = false, isDown = false;
    bool isScalable = true;         // moves under the pointer, where its kind does
    bool overrideFrameLabel = true; // touches change the frame; false where frames mean something else
    double wPadding = PADDING, hPadding = PADDING;
    rt::Weak<rt::Text> txt; // the label

    virtual void setSelected(bool on); // only while `disabled` reads true
    bool isSelected() const { return isSelected_; }
    bool isToggle() const { return isToggle_; }
    // Reads true on a new button, which yet works: only setting it changes anything. Grey and deaf when set.
    bool disabled() const { return disabled_; }
    virtual void setDisabled(bool on);
    std::string label() const { return txt ? txt->text() : std::string(); }
    void setLabel(const std::string& text); // an empty one hides it

    void click();
    void rest();      // neither over nor down: a press that is under way ends without a click
    void dropPress(); // also one that has just ended and has its click to come: it promises something else now
    rt::DisplayObject* hitTest(rt::Point local) override;

protected:
    void parse(ParseRecordPtr record = {}) override;
    virtual void onTouch(rt::TouchEvent& event);
    virtual void aniOver() {}
    virtual void aniOut();
    virtual void aniDown();
    virtual void aniUp(bool clicks);
    rt::Rect hitArea() const; // with the margins, in its own units
    bool draggedFar(const rt::Touch& touch) const;

    double w = 0, h = 0;
    rt::SpritePtr holder; // what moves: picture and children
    rt::Point pressPoint; // stage pixels
    bool disabled_ = true, isSelected_ = false, isToggle_ = false;

private:
    void moveTo(double x, double y, double scale);
    void firstArrival();
    void onRemoved();

    static inline rt::Weak<Button> current; // has the hover
    bool arrived_ = false;
    rt::TimerId click_ = 0;
};

} // namespace hollyfen
