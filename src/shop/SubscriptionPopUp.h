#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class SubscriptionPopUp : public UnbuiltDialog<SubscriptionPopUp> {
public:
    static inline bool isShown = false;
};

} // namespace hollyfen
