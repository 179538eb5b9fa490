#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class EpisodeCompletedDialog : public UnbuiltDialog<EpisodeCompletedDialog> {
public:
    static inline int _location = 1; // the completed one
};

} // namespace hollyfen
