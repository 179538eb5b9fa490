/*
 * Builds a display tree from a parsed layout record and takes it down again. parse fills _cfg, bg
 * and children, destruct undoes that, and rebuild runs both on the same object. _isParsed marks a
 * built tree and keeps the release of the record to once per parse.
 */
#include "ui/containers/Container.h"

#include "utils/Log.h"

#include <cmath>

namespace hollyfen {

Container::~Container() {
    if (_isParsed && _cfg) UIParser::del(_cfg->cls);
}

void Container::parse(ParseRecordPtr record) {
    if (!record)
        if (const std::string layout = parseUIClass(); !layout.empty()) record = UIParser::parse(layout);
    _cfg = std::move(record);
    _isParsed = true;
    container = &parseContainer();
    if (!_cfg) return;
    if (_cfg->texture) {
        bg = rt::make<rt::Picture>(_cfg->texture);
        container->add(bg);
        bg->setPosition(_cfg->position.x, _cfg->position.y);
        if (!_cfg->labels.empty()) setFrame(_cfg->labels.front());
    }
    if (_cfg->children) children = UIParser::constructChildren(*container, *_cfg->children);
}

// The name is kept even when the atlas lacks it; the picture then stays as it was.
void Container::setFrame(const std::string& name) {
    _frame = name;
    if (bg && _cfg && _cfg->_atlas && _cfg->_atlas->has(name)) bg->setTexture(_cfg->_atlas->find(name));
}

void Container::destruct() {
    if (!_isParsed) return;
    _isParsed = false;
    // A copy, since a disposed child may leave the child list during the loop.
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
    if (_cfg) UIParser::del(_cfg->cls);
    if (!rebuilding_) Sprite::dispose();
}

void Container::dispose() {
    destruct();
    Sprite::dispose();
}

void Container::rebuild() {
    if (disposed()) return;
    // Keeps destruct from disposing the sprite itself, which parse fills again.
    rebuilding_ = true;
    destruct();
    rebuilding_ = false;
    parse();
}

// Cuts toward zero: 10.7 becomes 10 and -10.7 becomes -10.
void Container::setX(double x) { Sprite::setX(std::trunc(x)); }
void Container::setY(double y) { Sprite::setY(std::trunc(y)); }

} // namespace hollyfen
