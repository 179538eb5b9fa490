#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class PushSettingDialogMobile : public UnbuiltDialog<PushSettingDialogMobile> {};

} // namespace hollyfen
