#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

#include <memory>

namespace hollyfen {

class Game;

// The same for a boss level. Not built yet.
class BossLevelFailedLastChanceDialog : public UnbuiltDialog<BossLevelFailedLastChanceDialog> {
public:
    void showResults(int, const std::shared_ptr<Game>&) { passBy(); }
};

} // namespace hollyfen
