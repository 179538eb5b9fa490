#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

#include <functional>
#include <optional>
#include <vector>

namespace hollyfen {

class QuestItem;
class QuestListItemView;

// The column of icons for the active quests on the map. The first three icons fill the column from top to bottom. Each further
// icon is inserted at the top, and moves the other icons down.
// Usually, a fourth icon appears when a quest has ended and has started the next quest. It then replaces the ended quest's icon.
class QuestsListView : public rt::CallbackOwner {
public:
    // The holder must exist until `removeAllIcons` is called or this list is destroyed.
    explicit QuestsListView(rt::Sprite& holder);
    void updateList();
    void removeAllIcons();

private:
    struct Icon {
        std::shared_ptr<QuestListItemView> view;
        // Lets the icon slide in. Keeps running while `shiftTween` moves the icon, because its end may start the tutorial.
        std::shared_ptr<rt::Tween> appearTween;
        std::shared_ptr<rt::Tween> shiftTween; // moves the icon to another slot; has priority, because it is newer
        int slot = 0;                          // place in the column; 1 is the top
    };

    std::shared_ptr<QuestListItemView> createMissingIcons();
    void createIcon(const std::shared_ptr<QuestItem>& quest);
    std::optional<int> removeIconsOfEndedQuests();
    void rearrangeIcons(const QuestListItemView* newIcon, std::optional<int> freedSlot);
    void sortIconsWithNewOnTop(const QuestListItemView* newIcon);
    void insertKeepingOrder(const QuestListItemView& newIcon, int freedSlot);
    void putNewIconOnTop(Icon& icon);
    void moveIconToSlot(Icon& icon, int slot);
    void endAppearAnimation(const std::shared_ptr<rt::Tween>& appearTween);
    std::shared_ptr<rt::Tween> slideToSlot(const Icon& icon, double seconds, std::function<void()> onArrived);
    void updatePicturesForTutorial();
    void scheduleTutorialIfNeeded();
    static void assignSlot(Icon& icon, int slot);
    static double slotY(const Icon& icon); // returns the y position of the icon's slot
    void onIconArrived();

    rt::Sprite& listHolder_;
    std::vector<Icon> icons_;              // in order of creation
    bool startsTutorialOnArrival_ = false; // true: the tutorial about quests starts when an icon has reached its slot
};

} // namespace hollyfen
