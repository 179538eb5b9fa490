#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

class Container;

// The first thing on the screen; whoever starts the game puts it on the stage, and everything else follows from it. Shows the
// logo and a turning wheel for a moment and then makes way for the launcher.
class PrePreloaderMobile : public rt::Sprite {
protected:
    void created() override;

private:
    void init();
    void onEnterFrame();
    void startLauncher();

    std::shared_ptr<Container> preloaderLogo_, progressView_;
    rt::DisplayObject* progressWheel_ = nullptr;
};

} // namespace hollyfen
