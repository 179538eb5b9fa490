#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class FacebookPublishActionsPermissionDialog : public UnbuiltDialog<FacebookPublishActionsPermissionDialog> {};

} // namespace hollyfen
