#pragma once

#include "ui/dialogs/UnbuiltDialog.h"

#include <string>

namespace hollyfen {

// Not built yet.
class NoMoreLivesDialog : public UnbuiltDialog<NoMoreLivesDialog> {
public:
    static constexpr int MAP_LEVEL = 1, GAME = 2; // opened from a level of the map, by another try
    static inline bool isShown = false;
    void showAndStart(const std::string&, int) {} // starts the level once a life has been bought
};

} // namespace hollyfen
