#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class LevelCompletedPopup : public UnbuiltDialog<LevelCompletedPopup> {};

} // namespace hollyfen
