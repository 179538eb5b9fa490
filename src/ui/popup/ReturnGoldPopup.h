#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class ReturnGoldPopup : public UnbuiltDialog<ReturnGoldPopup> {};

} // namespace hollyfen
