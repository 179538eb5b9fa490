#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class BossLooseDialog : public UnbuiltDialog<BossLooseDialog> {};

} // namespace hollyfen
