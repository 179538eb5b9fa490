#include "toolkit/Root3d.h"

namespace hollyfen {

void Root3d::onCreated() {
    gameContainer_ = rt::make<rt::Sprite>();
    addAt(gameContainer_, 0);
    instance = this;
}

rt::Sprite& Root3d::frontLayer() {
    if (!frontLayer_) {
        frontLayer_ = rt::make<rt::Sprite>();
        Sprite::addAt(frontLayer_, 1);
    }
    setTouchable(true); // the player must always be able to touch this layer
    return *frontLayer_;
}

// Puts the child into the game container. Only the game container itself becomes a child of the root.
void Root3d::addAt(rt::DisplayObjectPtr child, int index) {
    if (child == gameContainer_)
        Sprite::addAt(std::move(child), index);
    else
        gameContainer_->addAt(std::move(child), index);
}

void Root3d::removeChild(rt::DisplayObject& child, bool dispose) {
    if (&child == gameContainer_.get())
        Sprite::removeChild(child, dispose);
    else
        gameContainer_->removeChild(child, dispose);
}

Root3d::~Root3d() {
    if (instance == this) instance = nullptr;
}

rt::DisplayObject* Root3d::hitTest(rt::Point local) {
    if (!canBeHit()) return nullptr;
    rt::DisplayObject* const hit = rt::Sprite::hitTest(local);
    return hit ? hit : this;
}

} // namespace hollyfen
