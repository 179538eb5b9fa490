#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

class QuestItem;
class QuestListItemView;

// The column of the active quests, to the left of its holder's origin. Up to three stack downwards as they come; any further one
// comes in at the top. Each icon bears the number of its slot as its name.
class QuestsListView : public rt::Owner {
public:
    explicit QuestsListView(rt::Sprite& holder); // which outlasts it, or calls `destructor`
    void updateList();
    void destructor();

private:
    struct Icon {
        std::shared_ptr<QuestListItemView> view;
        std::shared_ptr<rt::Tween> appearing, shifting;
        int slot = 0; // from 1
    };

    void create(const std::shared_ptr<QuestItem>& quest);
    int removeEnded(); // gives the slot of the last one, or 0
    void rearrange(const QuestListItemView* newIcon, int freedSlot);
    void shift(Icon& icon, int slot);
    static double assign(Icon& icon, int slot); // gives its y
    void onIconArrived();

    rt::Sprite& listHolder_;
    std::vector<Icon> icons_; // in the order of their making
    bool tutorialArmed_ = false;
};

} // namespace hollyfen
