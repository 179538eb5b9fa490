#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class UrgentUpdateDialog : public UnbuiltDialog<UrgentUpdateDialog> {
public:
    static inline bool needUpdate = false;
    void showDialog() {}
};

} // namespace hollyfen
