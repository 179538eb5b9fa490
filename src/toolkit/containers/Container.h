#pragma once

#include "runtime/display/Picture.h"
#include "toolkit/UIParser.h"

#include <functional>
#include <stdexcept>

namespace hollyfen {

class Button;

// A screen element that is built from a layout. It consists of a picture and named children. A subclass returns the name of its
// layout from `parseUIClass`, or the caller passes the layout's `ParseRecord` to the constructor. The named children exist as
// soon as the base's `created()` has returned. Both `destruct` and `dispose` remove the element for good.
class Container : public rt::Sprite {
public:
    static constexpr int SCROLL_THRESHOLD = 70; // stage pixels that a finger may move before a press becomes a drag

    explicit Container(ParseRecordPtr record = {}) : cfg_(std::move(record)) {}
    ~Container() override;

    rt::PicturePtr bg; // null if the layout has no picture
    NamedChildren children;
    // Contains the picture and the children. This is the element itself, unless a subclass overrides `parseContainer`.
    rt::Sprite* container = nullptr;
    bool animated = false; // true for a button that moves when it is pressed
    std::string hint;
    bool pivotIsInCenter = false; // true if lists must place the element by its centre

    const std::string& frame() const { return frame_; }
    void setFrame(const std::string& name); // keeps the current picture if the layout has no such frame

    bool hasChild(std::string_view name) const { return child(name) != nullptr; }
    template <class T = rt::DisplayObject>
    T* child(std::string_view name) const { // null if there is no such child of this type
        const auto found = children.find(name);
        return found == children.end() ? nullptr : dynamic_cast<T*>(found->second.get());
    }
    template <class T = rt::DisplayObject>
    T& getChild(std::string_view name) const { // throws if there is no such child of this type
        if (T* const found = child<T>(name)) return *found;
        throw std::out_of_range("Child \"" + std::string(name) + "\" " + (hasChild(name) ? "is of another kind" : "not found"));
    }

    void setTextOf(std::string_view name, const std::string& text) const; // sets a text, or the label of a button or header
    // Calls `call` whenever the button is pressed, until the button or this element is destroyed.
    Button& onPress(std::string_view name, std::function<void()> call);
    Button& onPress(std::string_view name, const std::string& label, std::function<void()> call);

    // Marks an object that several containers show in turn. If a container is disposed or rebuilt while it shows the object, it
    // only removes the object and does not dispose it.
    static void shareAmongHosts(rt::DisplayObject& object);

    virtual void destruct();
    void dispose() override;
    void setX(double x) override; // truncated to whole units
    void setY(double y) override;

protected:
    void created() override { parse(std::move(cfg_)); }
    virtual void parse(ParseRecordPtr record = {});
    virtual rt::Sprite& parseContainer() { return *this; }
    virtual std::string parseUIClass() const { return {}; } // class path of the layout; may depend on the screen's orientation
    static std::string byOrientation(const char* portrait, const char* landscape);
    // Disposes all children and builds them again from the current layout. The element itself stays on the stage, and `destruct`
    // is not called.
    void rebuild();

    ParseRecordPtr cfg_;
    std::string frame_;
    bool isParsed_ = false;

private:
    void releaseLayout();
};

} // namespace hollyfen
