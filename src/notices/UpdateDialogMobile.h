#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// What is new in this version. Not built yet.
class UpdateDialogMobile : public UnbuiltDialog<UpdateDialogMobile> {};

} // namespace hollyfen
