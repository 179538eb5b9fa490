#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The root of the game's display tree. The game is inside `gameContainer()`, so that an effect can shake or rotate the whole
// screen.
class Root3d : public rt::Sprite {
public:
    static inline Root3d* instance = nullptr; // null before the game has created the root
    ~Root3d() override;

    rt::Sprite& gameContainer() { return *gameContainer_; }
    // A layer in front of the game, for errors after which the game cannot continue. As soon as frontLayer() was called,
    // `setTouchable(false)` has no effect, so that the player can always touch this layer.
    rt::Sprite& frontLayer();
    void setTouchable(bool on) override { Sprite::setTouchable(on || frontLayer_); }
    // The following functions add and remove children of `gameContainer()`, not of the root itself.
    void addAt(rt::DisplayObjectPtr child, int index) override;
    void removeChild(rt::DisplayObject& child, bool dispose = false) override;
    void removeChildren() { gameContainer_->removeChildren(); }
    void disposeChildren() { gameContainer_->disposeChildren(); }
    template <class T>
    std::shared_ptr<T> add(std::shared_ptr<T> child) {
        return gameContainer_->add(std::move(child));
    }

    rt::DisplayObject* hitTest(rt::Point local) override; // also hits empty places, so that the root receives every touch

protected:
    void onCreated() override;

private:
    rt::SpritePtr gameContainer_, frontLayer_;
};

} // namespace hollyfen
