#pragma once

#include "runtime/display/Sprite.h"

#include <functional>

namespace hollyfen {

// Shows the swaying reeds of a swamp cell. The pivot of this sprite is its centre. collect() must be called only in a running
// level.
class SwampCell : public rt::Sprite {
public:
    void collect();                                  // lets the reeds fly to the counter of collected swamp cells
    void playRemove(std::function<void()> complete); // enlarges, fades and disposes the reeds, then calls `complete`

protected:
    void onCreated() override;
};

} // namespace hollyfen
