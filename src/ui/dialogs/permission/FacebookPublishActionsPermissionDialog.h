#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class FacebookPublishActionsPermissionDialog : public UnbuiltDialog<FacebookPublishActionsPermissionDialog> {};

} // namespace hollyfen
