#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

class Container;

// Starts the game when it is added to the stage. Shows the logo first.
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
