#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

#include <memory>

namespace hollyfen {

class Game;

// A boss level without a possible move. Not built yet.
class NoMoreCombinationsBossDialog : public UnbuiltDialog<NoMoreCombinationsBossDialog> {
public:
    void showResults(const std::shared_ptr<Game>&) { passBy(); }
};

} // namespace hollyfen
