#pragma once

#include "data/Value.h"
#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class BoosterUnlockedDialog : public UnbuiltDialog<BoosterUnlockedDialog> {
public:
    void showAdLinkGift(const rt::Value&) {} // list of gifts
};

} // namespace hollyfen
