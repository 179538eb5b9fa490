#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Asks whether to leave the game. Not built yet.
class SeeYouDialog : public UnbuiltDialog<SeeYouDialog> {};

} // namespace hollyfen
