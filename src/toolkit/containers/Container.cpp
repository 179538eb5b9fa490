#include "toolkit/containers/Container.h"

#include "base/log/Log.h"

#include <cmath>

namespace hollyfen {

Container::~Container() {
    if (isParsed_ && cfg_) UIParser::del(cfg_->cls);
}

void Container::parse(ParseRecordPtr record) {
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

void Container::destruct() {
    if (!isParsed_) return;
    isParsed_ = false;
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
    if (cfg_) UIParser::del(cfg_->cls);
    if (!rebuilding_) Sprite::dispose();
}

void Container::dispose() {
    destruct();
    Sprite::dispose();
}

void Container::rebuild() {
    if (disposed()) return;
    rebuilding_ = true;
    destruct();
    rebuilding_ = false;
    parse();
}

void Container::setX(double x) { Sprite::setX(std::trunc(x)); }
void Container::setY(double y) { Sprite::setY(std::trunc(y)); }

} // namespace hollyfen
