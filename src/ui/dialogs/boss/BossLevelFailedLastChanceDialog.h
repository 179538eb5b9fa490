#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class BossLevelFailedLastChanceDialog : public UnbuiltDialog<BossLevelFailedLastChanceDialog> {};

} // namespace hollyfen
