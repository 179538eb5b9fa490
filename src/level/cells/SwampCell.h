#pragma once

#include "runtime/display/Sprite.h"

#include <functional>

namespace hollyfen {

// Shows the reeds that cover a cell with swamp. The reeds sway. Their pivot is their centre. All functions except collect() also
// work outside a level.
class SwampCell : public rt::Sprite {
public:
    void collect(); // lets the reeds fly to the counter of their level target, and counts them there
    void playRemove(std::function<void()> complete); // enlarges, fades and disposes the reeds, then calls `complete`

protected:
    void created() override;
};

} // namespace hollyfen
