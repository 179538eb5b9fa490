#include "toolkit/containers/Container.h"

#include "base/Dim.h"
#include "base/log/Log.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/containers/DialogHeader.h"

#include <cmath>

namespace hollyfen {

namespace {
std::vector<rt::Weak<rt::DisplayObject>>& sharedObjects() {
    // The list is never destroyed, because a container may outlive all static objects.
    static auto& objects = *new std::vector<rt::Weak<rt::DisplayObject>>;
    return objects;
}
} // namespace

Container::~Container() {
    if (isParsed_ && layoutRecord_) UIParser::releaseRecord(layoutRecord_->classPath);
}

void Container::parse(LayoutRecordPtr record) {
    if (!record)
        if (const std::string layout = parseUIClass(); !layout.empty()) record = UIParser::acquireRecord(layout);
    layoutRecord_ = std::move(record);
    isParsed_ = true;
    container = &parseContainer();
    if (!layoutRecord_) return;
    if (layoutRecord_->texture) {
        bg = rt::make<rt::Picture>(layoutRecord_->texture);
        container->add(bg);
        bg->setPosition(layoutRecord_->position.x, layoutRecord_->position.y);
        if (!layoutRecord_->frameNames.empty()) setFrame(layoutRecord_->frameNames.front());
    }
    if (layoutRecord_->children) children = UIParser::constructChildren(*container, *layoutRecord_->children);
}

void Container::setFrame(const std::string& name) {
    frame_ = name;
    if (bg && layoutRecord_ && layoutRecord_->frameAtlas && layoutRecord_->frameAtlas->has(name))
        bg->setTexture(layoutRecord_->frameAtlas->find(name));
}

std::string Container::byOrientation(const char* portrait, const char* landscape) {
    return Dim::isPortrait() ? portrait : landscape;
}

void Container::setTextOf(std::string_view name, const std::string& text) const {
    if (Button* const button = findChild<Button>(name)) return button->setLabel(text);
    if (DialogHeader* const header = findChild<DialogHeader>(name)) return header->setLabel(text);
    if (rt::BitmapText* const figures = findChild<rt::BitmapText>(name)) return figures->setText(text);
    getChild<rt::Text>(name).setText(text);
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

void Container::shareAmongContainers(rt::DisplayObject& object) {
    std::erase_if(sharedObjects(), [](const auto& known) { return !known; });
    sharedObjects().emplace_back(&object);
}

void Container::destruct() {
    if (!isParsed_) return;
    releaseLayout();
    Sprite::dispose();
}

void Container::releaseLayout() {
    isParsed_ = false;
    container = this;
    for (const auto lent = sharedObjects(); const auto& object : lent)
        if (object && object.get() != this && object->isInside(*this)) object->removeFromParent();
    const std::vector<rt::DisplayPtr> all = childList();
    for (const rt::DisplayPtr& child : all) {
        try {
            child->dispose();
        } catch (const std::exception& error) {
            Log::i("error delete", child->name(), error);
        }
    }
    bg.reset();
    children.clear();
    if (layoutRecord_) UIParser::releaseRecord(layoutRecord_->classPath);
}

void Container::dispose() {
    destruct();
    Sprite::dispose();
}

void Container::rebuild() {
    if (isDisposed()) return;
    if (isParsed_) releaseLayout();
    parse();
}

void Container::setX(double x) { Sprite::setX(std::trunc(x)); }
void Container::setY(double y) { Sprite::setY(std::trunc(y)); }

} // namespace hollyfen
