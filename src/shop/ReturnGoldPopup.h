#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class ReturnGoldPopup : public UnbuiltDialog<ReturnGoldPopup> {};

} // namespace hollyfen
