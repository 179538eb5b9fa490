#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

#include <memory>

namespace hollyfen {

class SocApiUser;

// Not built yet.
class BeatFriendOnMapDialog : public UnbuiltDialog<BeatFriendOnMapDialog> {
public:
    static void showBeat(const std::shared_ptr<SocApiUser>&) {}
};

} // namespace hollyfen
