#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// How hard the boss is hit from the start; then his level begins. Not built yet.
class SelectBossDamage : public UnbuiltDialog<SelectBossDamage> {};

} // namespace hollyfen
