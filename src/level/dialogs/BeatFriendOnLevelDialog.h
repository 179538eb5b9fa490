#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

#include <memory>

namespace hollyfen {

class Game;

// Not built yet.
class BeatFriendOnLevelDialog : public UnbuiltDialog<BeatFriendOnLevelDialog> {
public:
    void showBeat(const std::shared_ptr<Game>&) {}
};

} // namespace hollyfen
