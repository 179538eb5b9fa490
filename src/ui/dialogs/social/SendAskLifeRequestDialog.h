#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class SendAskLifeRequestDialog : public UnbuiltDialog<SendAskLifeRequestDialog> {};

} // namespace hollyfen
