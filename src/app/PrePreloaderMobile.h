#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

class Container;

// Add this object to the stage to start the game. It shows the logo and a spinning wheel for a moment, then replaces itself with
// the launcher.
class PrePreloaderMobile : public rt::Sprite {
protected:
    void onCreated() override;

private:
    void init();
    void onEnterFrame();
    void startLoadingGame();

    std::shared_ptr<Container> preloaderLogo_, progressView_;
    rt::DisplayObject* progressWheel_ = nullptr;
};

} // namespace hollyfen
