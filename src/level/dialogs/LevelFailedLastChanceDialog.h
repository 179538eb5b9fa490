#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

#include <memory>

namespace hollyfen {

class Game;

// Offers more moves or time for a lost level. Who takes them clears `onHideComplete`. Not built yet.
class LevelFailedLastChanceDialog : public UnbuiltDialog<LevelFailedLastChanceDialog> {
public:
    void showResults(int, const std::shared_ptr<Game>&) { passBy(); }
};

} // namespace hollyfen
