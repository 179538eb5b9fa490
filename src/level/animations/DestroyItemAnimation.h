#pragma once

#include "level/animations/BaseItemAnimation.h"

namespace hollyfen {

// Lets a piece shrink and fade.
class DestroyItemAnimation final : public BaseItemAnimation {
public:
    using BaseItemAnimation::BaseItemAnimation;
    void start(int delay = 0) override; // delay in milliseconds

protected:
    void addItemTweens() override;
};

} // namespace hollyfen
