#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class ShopDialog : public UnbuiltDialog<ShopDialog> {
public:
    void updateCoinsCounter() {}
};

} // namespace hollyfen
