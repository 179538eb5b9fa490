#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

class Booster;

// Asks before gold is spent. Not built yet.
class PurchaseProofPopUp : public UnbuiltDialog<PurchaseProofPopUp> {
public:
    static inline bool isShown = false;
    static void updateCoinsCounter() {}
    void proof(const Booster&, std::function<void()>, std::function<void()> = {}, bool = false, bool = false, bool = false) {}
};

} // namespace hollyfen
