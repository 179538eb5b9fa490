#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class ViralityDialog : public UnbuiltDialog<ViralityDialog> {};

} // namespace hollyfen
