#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class ViralityDialog : public UnbuiltDialog<ViralityDialog> {};

} // namespace hollyfen
