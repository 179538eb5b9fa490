#pragma once

#include "runtime/display/Picture.h"
#include "toolkit/UIParser.h"

#include <functional>
#include <stdexcept>

namespace hollyfen {

class Button;

// An element of the user interface: a picture with named children. The layout comes from `parseUIClass` or from the constructor's
// argument.
class Container : public rt::Sprite {
public:
    // A press can become a drag after the finger has moved by more than this many screen pixels.
    static constexpr int SCROLL_THRESHOLD = 70;

    explicit Container(LayoutRecordPtr record = {}) : layout_(std::move(record)) {}
    ~Container() override;

    rt::PicturePtr bg;             // null if the layout has no picture
    NamedChildren children;        // exist as soon as `Container::onCreated()` has returned
    bool movesWhenPressed = false; // true if the element is a button that moves when it is pressed
    std::string hint;
    bool pivotIsInCenter = false; // true if the element's position is that of its centre, not of its upper left corner

    const std::string& frame() const { return frameName_; }
    void setFrame(const std::string& name); // shows the layout's picture `name`; does nothing if there is no such picture

    bool hasChild(std::string_view name) const { return findChild(name) != nullptr; }
    template <class T = rt::DisplayObject>
    T* findChild(std::string_view name) const { // returns null if there is no child `name`, or if it is not a T
        const auto found = children.find(name);
        return found == children.end() ? nullptr : dynamic_cast<T*>(found->second.get());
    }
    template <class T = rt::DisplayObject>
    T& getChild(std::string_view name) const { // throws an exception if there is no child `name`, or if it is not a T
        if (T* const found = findChild<T>(name)) return *found;
        throw std::out_of_range("Child \"" + std::string(name) + "\" " + (hasChild(name) ? "is of another kind" : "not found"));
    }

    void setTextOf(std::string_view name, const std::string& text) const; // sets the text of a text field, button or header
    // Calls `call` whenever the player presses the button `name`. `label` becomes the button's label.
    Button& onPress(std::string_view name, std::function<void()> call);
    Button& onPress(std::string_view name, const std::string& label, std::function<void()> call);

    // Must be called for an object that several containers show one after the other. Otherwise, the first container would dispose
    // the object.
    static void markAsReusable(rt::DisplayObject& object);

    virtual void destruct(); // removes the element for good, like `dispose`
    void dispose() override;
    void setX(double x) override; // cuts off the decimals of `x`
    void setY(double y) override;

protected:
    void onCreated() override { buildFromLayout(std::move(layout_)); }
    // Creates the picture and the named children. `record`: the data of the layout; null: the layout that `parseUIClass` returns.
    virtual void buildFromLayout(LayoutRecordPtr record = {});
    void setLayout(LayoutRecordPtr record); // the first step of `buildFromLayout`: only stores the layout's data
    // Returns the object that will contain the picture and the children. Usually, this is the element itself.
    virtual rt::Sprite& parseContainer() { return *this; }
    virtual std::string parseUIClass() const { return {}; } // returns the layout's name, which may depend on the orientation
    static std::string byOrientation(const char* portrait, const char* landscape);
    // Disposes all children and builds them again from the layout that `parseUIClass` returns. The element itself stays on the
    // stage, and `destruct` is not called.
    void rebuild();

    LayoutRecordPtr layout_;
    std::string frameName_;
    bool isParsed_ = false; // true while the element has its picture and its children

private:
    void disposeChildren();
};

} // namespace hollyfen
