#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The icons of the active quests. Not built yet.
class QuestsListView {
public:
    explicit QuestsListView(rt::Sprite&) {}
    void destructor() {}
};

} // namespace hollyfen
