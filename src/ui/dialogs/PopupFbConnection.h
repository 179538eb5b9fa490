#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class PopupFbConnection : public UnbuiltDialog<PopupFbConnection> {};

} // namespace hollyfen
