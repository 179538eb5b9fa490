#pragma once

#include "runtime/display/Sprite.h"

#include <functional>

namespace hollyfen {

// The swaying reeds over a cell. Their pivot is their centre. They can be used outside a level, except for collect().
class SwampCell : public rt::Sprite {
public:
    void collect();                                  // lets the reeds fly to their counter and counts them there
    void playRemove(std::function<void()> complete); // enlarges, fades and disposes the reeds, then calls `complete`

protected:
    void created() override;
};

} // namespace hollyfen
