#pragma once

#include "runtime/display/Picture.h"
#include "toolkit/UIParser.h"

#include <functional>
#include <stdexcept>

namespace hollyfen {

class Button;

// A screen element built from a layout: its picture and its named children. A subclass names its layout in `parseUIClass`, or
// gets a record from whoever makes it, and finds its parts by name in `created()`, after calling that of its base. `destruct`
// tears it down, once; so does freeing it in any other way.
class Container : public rt::Sprite {
public:
    static constexpr int SCROLL_THRESHOLD = 70; // stage pixels that a finger may travel before a press counts as a drag

    explicit Container(ParseRecordPtr record = {}) : cfg_(std::move(record)) {}
    ~Container() override;

    rt::PicturePtr bg; // none when the layout has no picture
    NamedChildren children;
    rt::Sprite* container =
        nullptr;           // holds the picture and the children: the element itself, unless parseContainer says otherwise
    bool animated = false; // a button moves when it is pressed
    std::string hint;
    bool pivotIsInCenter = false; // lists place it accordingly

    const std::string& frame() const { return frame_; }
    void setFrame(const std::string& name); // a name that the layout lacks leaves the picture

    bool hasChild(std::string_view name) const { return child(name) != nullptr; }
    template <class T = rt::DisplayObject>
    T* child(std::string_view name) const { // none when there is no such child
        const auto found = children.find(name);
        return found == children.end() ? nullptr : dynamic_cast<T*>(found->second.get());
    }
    template <class T = rt::DisplayObject>
    T& getChild(std::string_view name) const { // throws when there is no such child
        if (T* const found = child<T>(name)) return *found;
        throw std::out_of_range("Child \"" + std::string(name) + "\" " + (hasChild(name) ? "is of another kind" : "not found"));
    }

    void setTextOf(std::string_view name, const std::string& text) const; // a text, or the label of a button or header
    Button& onPress(std::string_view name, std::function<void()> call);   // for as long as that button and this element live
    Button& onPress(std::string_view name, const std::string& label, std::function<void()> call);

    // An object that several hosts show in turn: one that is torn down or rebuilt gives it back, and does not free it.
    static void shareAmongHosts(rt::DisplayObject& object);

    virtual void destruct();
    void dispose() override;
    void setX(double x) override; // whole units, cut towards zero
    void setY(double y) override;

protected:
    void created() override { parse(std::move(cfg_)); }
    virtual void parse(ParseRecordPtr record = {});
    virtual rt::Sprite& parseContainer() { return *this; }
    virtual std::string parseUIClass() const { return {}; } // class path of the layout; depends on how the screen is held
    static std::string byOrientation(const char* portrait, const char* landscape);
    // Frees all children and builds them again from the present layout. The element itself stays: this is no `destruct`.
    void rebuild();

    ParseRecordPtr cfg_;
    std::string frame_;
    bool isParsed_ = false;

private:
    void releaseLayout();
};

} // namespace hollyfen
