#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class BossLevelCompletedResultsDialog : public UnbuiltDialog<BossLevelCompletedResultsDialog> {};

} // namespace hollyfen
