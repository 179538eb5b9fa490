#pragma once

#include "data/Value.h"
#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class LevelInfoDialog : public UnbuiltDialog<LevelInfoDialog> {
public:
    static void setLevelData(const rt::Value&) {} // the "new_game" record: `id`, `top`
    static void createAndShow() {}
};

} // namespace hollyfen
