#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class PopupFbConnection : public UnbuiltDialog<PopupFbConnection> {};

} // namespace hollyfen
