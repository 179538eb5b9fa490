#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class EpisodeCompletedDialog : public UnbuiltDialog<EpisodeCompletedDialog> {
public:
    static inline int location_ = 1; // the completed one
};

} // namespace hollyfen
