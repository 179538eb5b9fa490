#include "toolkit/containers/Container.h"

#include "base/Dim.h"
#include "base/log/Log.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/containers/DialogHeader.h"

#include <cmath>

namespace hollyfen {

namespace {
// The objects that several containers show one after the other, for example the panel with the settings.
std::vector<rt::Weak<rt::DisplayObject>>& reusableObjects() {
    // The list is never destroyed, because a container may outlive all static objects.
    static auto& objects = *new std::vector<rt::Weak<rt::DisplayObject>>;
    return objects;
}

// Takes the reusable objects out of the container, so that they are not disposed together with it.
void detachReusableObjects(const rt::Sprite& container) {
    const std::vector<rt::Weak<rt::DisplayObject>> shared = reusableObjects(); // a copy, because listeners can change the list
    for (const auto& object : shared) {
        const bool isDescendant = object && object.get() != &container && object->isInside(container);
        if (isDescendant) object->removeFromParent();
    }
}
} // namespace

Container::~Container() {
    if (isParsed_ && layout_) UIParser::releaseLayout(layout_->classPath);
}

void Container::setLayout(LayoutRecordPtr record) {
    if (!record) {
        const std::string name = parseUIClass();
        if (!name.empty()) record = UIParser::loadLayoutRecord(name);
    }
    layout_ = std::move(record);
    isParsed_ = true;
}

// Called when an element of the user interface is created or rebuilt. Adds the picture and the children that the element's layout
// describes. `record`: the data of this layout; null: the element's class chooses the layout, by overriding parseUIClass().
void Container::buildFromLayout(LayoutRecordPtr record) {
    setLayout(std::move(record)); // stores the data of the layout in `layout_`

    // Usually, the picture and the children are added to the element itself. A class can also override parseContainer(), to add
    // them to an inner object.
    rt::Sprite& container = parseContainer();
    if (!layout_) return; // an element without a layout stays empty

    // Add the picture. If the layout has several pictures (frames), show the first one.
    if (layout_->texture) {
        bg = rt::make<rt::Picture>(layout_->texture);
        container.add(bg);
        bg->setPosition(layout_->position.x, layout_->position.y);
        if (!layout_->frameNames.empty()) setFrame(layout_->frameNames.front());
    }

    // Create the children, such as buttons and texts, in front of the picture.
    if (layout_->children) children = UIParser::constructChildren(container, *layout_->children);
}

void Container::setFrame(const std::string& name) {
    frameName_ = name;
    if (!bg || !layout_) return;
    const rt::AtlasPtr& frames = layout_->frameAtlas;
    if (frames && frames->has(name)) bg->setTexture(frames->find(name));
}

std::string Container::byOrientation(const char* portrait, const char* landscape) {
    return Dim::isPortrait() ? portrait : landscape;
}

// Shows `text` in the child with this name. The child can be a button, the title of a window (DialogHeader), or a text field.
void Container::setTextOf(std::string_view name, const std::string& text) const {
    // findChild() returns null if the child is of another kind.
    if (Button* const button = findChild<Button>(name))
        button->setLabel(text);
    else if (DialogHeader* const header = findChild<DialogHeader>(name))
        header->setLabel(text);
    else if (rt::BitmapText* const bitmapText = findChild<rt::BitmapText>(name))
        bitmapText->setText(text);
    else
        getChild<rt::Text>(name).setText(text); // throws an exception if there is no text field with this name
}

Button& Container::onPress(std::string_view name, std::function<void()> call) {
    Button& button = getChild<Button>(name);
    button.on(Button::TRIGGERED, this, std::move(call));
    return button;
}

Button& Container::onPress(std::string_view name, const std::string& label, std::function<void()> call) {
    setTextOf(name, label);
    return onPress(name, std::move(call));
}

void Container::markAsReusable(rt::DisplayObject& object) {
    std::erase_if(reusableObjects(), [](const auto& shared) { return !shared; }); // remove the objects that no longer exist
    reusableObjects().emplace_back(&object);
}

void Container::destruct() {
    if (!isParsed_) return;
    disposeChildren();
    Sprite::dispose();
}

// Removes everything that buildFromLayout() has created. Called when the element is destroyed, and also before it is built again.
// Must only be called while `isParsed_` is true, so that the layout is released only once.
void Container::disposeChildren() {
    isParsed_ = false; // the element no longer has its picture and its children

    // Some objects, for example the login panel, are shown by several screens. Take them out first, so that they are not
    // disposed.
    detachReusableObjects(*this);

    // Dispose all other children. If this fails for one child, continue with the next child.
    const std::vector<rt::DisplayObjectPtr> allChildren = childList(); // a copy, because listeners can change the list
    for (const rt::DisplayObjectPtr& child : allChildren) {
        try {
            child->dispose();
        } catch (const std::exception& error) {
            Log::i("error delete", child->name(), error);
        }
    }
    bg.reset();
    children.clear(); // this map contains only the children with a name

    // Tell UIParser that this element no longer needs the layout. UIParser may now free the layout's pictures.
    if (layout_) UIParser::releaseLayout(layout_->classPath);
}

void Container::dispose() {
    destruct();
    Sprite::dispose();
}

void Container::rebuild() {
    if (isDisposed()) return;
    if (isParsed_) disposeChildren();
    buildFromLayout();
}

void Container::setX(double x) { Sprite::setX(std::trunc(x)); }
void Container::setY(double y) { Sprite::setY(std::trunc(y)); }

} // namespace hollyfen
