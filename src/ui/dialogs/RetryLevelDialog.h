#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class RetryLevelDialog : public UnbuiltDialog<RetryLevelDialog> {};

} // namespace hollyfen
