#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// The gold bank. Not built yet.
class BuySeedsPopup : public UnbuiltDialog<BuySeedsPopup> {
public:
    static inline bool isShown = false;
    void showWithCallback(std::function<void()>) {}
    static void buySeedsCallBack() {}
};

} // namespace hollyfen
