#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class NoMoreCombinationsBossDialog : public UnbuiltDialog<NoMoreCombinationsBossDialog> {};

} // namespace hollyfen
