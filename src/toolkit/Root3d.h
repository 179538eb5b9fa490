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
    // Children of the game container, not of the root.
    template <class T>
    std::shared_ptr<T> add(std::shared_ptr<T> child) {
        return gameContainer_->add(std::move(child));
    }
    void addChildAt(rt::DisplayPtr child, int index) { gameContainer_->addAt(std::move(child), index); }

    rt::DisplayObject* hitTest(rt::Point local) override;

protected:
    void created() override;

private:
    rt::SpritePtr gameContainer_;
};

} // namespace hollyfen
