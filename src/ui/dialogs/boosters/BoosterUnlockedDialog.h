#pragma once

#include "data/Value.h"
#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

class Game;

// Not built yet.
class BoosterUnlockedDialog : public UnbuiltDialog<BoosterUnlockedDialog> {
public:
    void showAdLinkGift(const rt::Value&) {} // list of gifts
    void checkBoosterOpen(const Game&) {}    // after a won level
};

} // namespace hollyfen
