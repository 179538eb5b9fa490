#pragma once

#include "runtime/display/Sprite.h"

#include <functional>

namespace hollyfen {

// The swaying reeds over a cell, with their pivot in their middle. They need no level, unless they are collected.
class SwampCell : public rt::Sprite {
public:
    void collect();                                  // flies to the swamp target and counts there
    void playRemove(std::function<void()> complete); // grows and fades; it is freed before the call

protected:
    void created() override;
};

} // namespace hollyfen
