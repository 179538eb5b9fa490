#pragma once

#include "runtime/data/Value.h"
#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// The choice between the save of this device and that of the server. Not built yet.
class SyncDialog : public UnbuiltDialog<SyncDialog> {
public:
    static inline bool isSync = false;
    static inline rt::Value rewriteFromServer; // an answer that waits until the map is shown
    static void checkRewriteFromServer() {}
};

} // namespace hollyfen
