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
    if (isParsed_ && cfg_) UIParser::del(cfg_->classPath);
}

void Container::parse(LayoutRecordPtr record) {
    if (!record)
        if (const std::string layout = parseUIClass(); !layout.empty()) record = UIParser::parse(layout);
    cfg_ = std::move(record);
    isParsed_ = true;
    container = &parseContainer();
    if (!cfg_) return;
    if (cfg_->texture) {
        bg = rt::make<rt::Picture>(cfg_->texture);
        container->add(bg);
        bg->setPosition(cfg_->position.x, cfg_->position.y);
        if (!cfg_->labels.empty()) setFrame(cfg_->labels.front());
    }
    if (cfg_->children) children = UIParser::constructChildren(*container, *cfg_->children);
}

void Container::setFrame(const std::string& name) {
    frame_ = name;
    if (bg && cfg_ && cfg_->atlas_ && cfg_->atlas_->has(name)) bg->setTexture(cfg_->atlas_->find(name));
}

std::string Container::byOrientation(const char* portrait, const char* landscape) {
    return Dim::isPortrait() ? portrait : landscape;
}

void Container::setTextOf(std::string_view name, const std::string& text) const {
    if (Button* const button = child<Button>(name)) return button->setLabel(text);
    if (DialogHeader* const header = child<DialogHeader>(name)) return header->setLabel(text);
    if (rt::BitmapText* const figures = child<rt::BitmapText>(name)) return figures->setText(text);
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
    if (cfg_) UIParser::del(cfg_->classPath);
}

void Container::dispose() {
    destruct();
    Sprite::dispose();
}

void Container::rebuild() {
    if (disposed()) return;
    if (isParsed_) releaseLayout();
    parse();
}

void Container::setX(double x) { Sprite::setX(std::trunc(x)); }
void Container::setY(double y) { Sprite::setY(std::trunc(y)); }

} // namespace hollyfen
