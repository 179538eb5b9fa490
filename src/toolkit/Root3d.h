#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The root of all that the game shows. Everything lies in one inner container, so that an effect can shake or turn the whole
// picture by moving a single object. A listener on the root hears every touch of the screen; an untouchable root takes none.
class Root3d : public rt::Sprite {
public:
    static inline Root3d* instance = nullptr; // from the start of the display engine on
    ~Root3d() override;

    rt::Sprite& gameContainer() { return *gameContainer_; }
    rt::Sprite& front(); // over the game, for what ends all play; from then on the root stays touchable
    void setTouchable(bool on) override { Sprite::setTouchable(on || front_); }
    // What is added to the root or taken from it is a child of the game container.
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
