#pragma once

#include "level/animations/BaseItemAnimation.h"

namespace hollyfen {

// A piece shrinks and fades.
class DestroyItemAnimation final : public BaseItemAnimation {
public:
    using BaseItemAnimation::BaseItemAnimation;
    void start(int delay = 0) override; // milliseconds

protected:
    void addItemTweens() override;
};

} // namespace hollyfen
