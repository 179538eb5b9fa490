#pragma once

#include "runtime/data/Value.h"
#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

class Game;

// Not built yet.
class BoosterUnlockedDialog : public UnbuiltDialog<BoosterUnlockedDialog> {
public:
    void showAdLinkGift(const rt::Value&) {} // list of gifts
    void checkBoosterOpen(const Game&) {}    // after a won level
};

} // namespace hollyfen
