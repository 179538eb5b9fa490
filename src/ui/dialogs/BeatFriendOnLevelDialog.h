#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class BeatFriendOnLevelDialog : public UnbuiltDialog<BeatFriendOnLevelDialog> {};

} // namespace hollyfen
