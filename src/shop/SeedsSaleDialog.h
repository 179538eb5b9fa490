#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class SeedsSaleDialog : public UnbuiltDialog<SeedsSaleDialog> {
public:
    static inline bool need_to_show = false;
};

} // namespace hollyfen
