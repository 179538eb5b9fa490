#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class LevelCompletedResultsDialog : public UnbuiltDialog<LevelCompletedResultsDialog> {};

} // namespace hollyfen
