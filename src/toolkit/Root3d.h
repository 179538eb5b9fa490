#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The root of the display tree. Everything that the game shows is inside one container, so that an effect can shake or rotate the
// whole screen by moving a single object. A listener on the root gets every touch on the screen, unless the root is not
// touchable.
class Root3d : public rt::Sprite {
public:
    static inline Root3d* instance = nullptr; // null until the display engine has started
    ~Root3d() override;

    rt::Sprite& gameContainer() { return *gameContainer_; }
    // Returns a layer above the game, for messages after which the game cannot continue. Once this layer exists, the root always
    // stays touchable.
    rt::Sprite& front();
    void setTouchable(bool on) override { Sprite::setTouchable(on || front_); }
    // These functions add and remove children of the game container, not of the root itself.
    void addAt(rt::DisplayPtr child, int index) override;
    void removeChild(rt::DisplayObject& child, bool dispose = false) override;
    void removeChildren(bool dispose = false, int from = 0, int to = -1) { gameContainer_->removeChildren(dispose, from, to); }
    template <class T>
    std::shared_ptr<T> add(std::shared_ptr<T> child) {
        return gameContainer_->add(std::move(child));
    }

    rt::DisplayObject* hitTest(rt::Point local) override;

protected:
    void created() override;

private:
    rt::SpritePtr gameContainer_, front_;
};

} // namespace hollyfen
