#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class RetryLevelDialog : public UnbuiltDialog<RetryLevelDialog> {
public:
    int level = 0;
    bool noPossibleMoves = false; // says so; cleared when it has hidden
};

} // namespace hollyfen
