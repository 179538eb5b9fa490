#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class SendOpenLocationRequestDialog : public UnbuiltDialog<SendOpenLocationRequestDialog> {};

} // namespace hollyfen
