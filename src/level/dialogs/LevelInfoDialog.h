#pragma once

#include "runtime/data/Value.h"
#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// What a level asks for, and the way into it. It keeps its level for another try. Not built yet: nobody sees it, and its level
// starts as soon as it is asked for.
class LevelInfoDialog : public UnbuiltDialog<LevelInfoDialog> {
public:
    static void setLevelData(const rt::Value& level); // the "new_game" record: `id`, `top`
    static void createAndShow();
    static void restartLevel(); // behind the loading screen
};

} // namespace hollyfen
