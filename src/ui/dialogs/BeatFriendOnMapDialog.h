#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class BeatFriendOnMapDialog : public UnbuiltDialog<BeatFriendOnMapDialog> {};

} // namespace hollyfen
