#include "quests/views/QuestsListView.h"

#include "base/NetworkEvent.h"
#include "quests/QuestItem.h"
#include "quests/QuestManager.h"
#include "quests/views/QuestListItemView.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr double columnX = -250, startX = -500, gap = 11;
constexpr double shiftSeconds = 0.5;
constexpr int columnSize = 3;             // further icons are inserted at the top
constexpr std::size_t yTweenProperty = 1; // index of the property y in a tween with moveTo(x, y)

} // namespace

QuestsListView::QuestsListView(rt::Sprite& holder) : listHolder_(holder) {
    QuestManager::instance().on(NetworkEvent::QUEST, this, &QuestsListView::updateList);
    updateList();
}

void QuestsListView::removeAllIcons() {
    stopCallbacks();
    for (const Icon& icon : std::exchange(icons_, {})) icon.view->removeAndDispose();
    if (QuestManager::hasInstance()) QuestManager::instance().questsList.clear();
}

void QuestsListView::updateList() {
    const std::shared_ptr<QuestListItemView> newIcon = createMissingIcons(); // below the other icons, if there is room
    const std::optional<int> freedSlot = removeIconsOfEndedQuests();
    const bool isColumnTooLong = std::ssize(icons_) > columnSize;
    if (freedSlot || isColumnTooLong) rearrangeIcons(newIcon.get(), freedSlot);
    updateTutorial();
}

// Closes the gap of a removed icon, and puts the new icon, if there is one, on top.
void QuestsListView::rearrangeIcons(const QuestListItemView* newIcon, std::optional<int> freedSlot) {
    const bool isIconReplaced = newIcon && freedSlot && *freedSlot <= columnSize;
    const bool hasOrderToKeep = icons_.size() > 2; // the new icon and at least two others
    if (isIconReplaced && hasOrderToKeep)
        insertKeepingOrder(*newIcon, *freedSlot);
    else
        sortByCreation(newIcon);
}

// Returns the icon that was created last; null: none was missing.
std::shared_ptr<QuestListItemView> QuestsListView::createMissingIcons() {
    std::shared_ptr<QuestListItemView> newIcon;
    for (const auto& quest : QuestManager::instance().active_quests()) {
        const auto questIdOf = [](const Icon& icon) { return icon.view->quest().quest_id; };
        const bool hasIcon = std::ranges::count(icons_, quest->quest_id, questIdOf) > 0;
        if (hasIcon) continue;
        createIcon(quest);
        newIcon = icons_.back().view;
    }
    return newIcon;
}

// Creates the icon of a quest, which slides into the column from the side. The icon is placed below the other icons. If there is
// no room below them, it is placed on top, and updateList() then moves the other icons down.
void QuestsListView::createIcon(const std::shared_ptr<QuestItem>& quest) {
    Icon& icon = icons_.emplace_back();
    icon.view = listHolder_.add(QuestListItemView::create(quest));
    const int iconCount = int(icons_.size());
    const bool hasRoomBelow = iconCount <= columnSize;
    assignSlot(icon, hasRoomBelow ? iconCount : 1);
    icon.view->setPosition(startX, slotY(icon));
    const double seconds = std::max(0.0, 1 - 0.1 * iconCount); // each icon is slightly faster than the previous icon
    icon.appearTween = slideToSlot(icon, seconds, [this] { onIconArrived(); });
}

// Returns the slot of the last removed icon; empty: no icon was removed.
std::optional<int> QuestsListView::removeIconsOfEndedQuests() {
    const auto hasEnded = [](const Icon& icon) {
        const QuestItem& quest = icon.view->quest();
        return quest.state() == QuestItem::STATE_COMPLETE || !QuestManager::instance().activeQuest(quest.quest_id);
    };
    std::optional<int> freedSlot;
    for (const Icon& icon : icons_) {
        if (!hasEnded(icon)) continue;
        freedSlot = icon.slot;
        icon.view->removeAndDispose();
    }
    std::erase_if(icons_, hasEnded);
    return freedSlot;
}

// Arranges all icons from top to bottom: first the new icon, if there is one, then the others in the order of their creation.
void QuestsListView::sortByCreation(const QuestListItemView* newIcon) {
    int slot = newIcon ? 2 : 1;
    for (Icon& icon : icons_) {
        if (icon.view.get() == newIcon)
            putNewIconOnTop(icon);
        else
            moveIconToSlot(icon, slot++);
    }
}

// Puts the new icon on top, after another icon was removed from `freedSlot`. The icons above this gap move down by one slot, and
// the icons below it stay where they are. For example, if icon 2 of 3 was removed, icon 1 moves down to slot 2.
void QuestsListView::insertKeepingOrder(const QuestListItemView& newIcon, int freedSlot) {
    int previousSlot = 1; // the new icon is in slot 1
    for (Icon& icon : icons_) {
        if (icon.view.get() == &newIcon) {
            putNewIconOnTop(icon);
            continue;
        }
        int slot = icon.slot;
        // If there were more icons than slots, some icons had no place in the column. Put each of them below the previous icon.
        const bool hadNoPlace = slot > columnSize || slot == freedSlot;
        if (hadNoPlace)
            slot = previousSlot + 1;
        else if (slot < freedSlot)
            slot = icon.slot + 1;
        moveIconToSlot(icon, slot);
        previousSlot = slot;
    }
}

void QuestsListView::putNewIconOnTop(Icon& icon) {
    assignSlot(icon, 1);
    icon.view->setY(slotY(icon));
    icon.appearTween->setEndValue(yTweenProperty, slotY(icon)); // the icon is still sliding in
}

// Lets the icon slide to another slot, also if it is still moving.
void QuestsListView::moveIconToSlot(Icon& icon, int slot) {
    assignSlot(icon, slot);
    rt::clock().remove(icon.shiftTween);
    // A new icon may still be sliding in. Let this first tween run on, because the tutorial can start at its end. It does not
    // disturb the second tween, which is newer and so decides where the icon is.
    const auto onArrived = [this, appearTween = icon.appearTween] {
        rt::clock().remove(appearTween); // from now on, it would move the icon away
        onIconArrived();
    };
    icon.shiftTween = slideToSlot(icon, shiftSeconds, onArrived);
}

std::shared_ptr<rt::Tween> QuestsListView::slideToSlot(const Icon& icon, double seconds, std::function<void()> onArrived) {
    return rt::clock()
        .tween(icon.view.get(), seconds)
        .moveTo(columnX, slotY(icon))
        .onComplete(this, std::move(onArrived))
        .shared_from_this();
}

void QuestsListView::assignSlot(Icon& icon, int slot) {
    icon.slot = slot;
    icon.view->setName(std::to_string(slot));
}

double QuestsListView::slotY(const Icon& icon) { return (icon.slot - 1) * (icon.view->heightWithoutAnimation() + gap); }

// The tutorial points at the pictures in `questsList`.
void QuestsListView::updateTutorial() {
    QuestManager& quests = QuestManager::instance();
    quests.questsList.clear();
    for (const Icon& icon : icons_) {
        quests.questsList.push_back(icon.view->bg);
        const int tutorialQuestId = HelperHF::QUEST_TUTORIAL_LEVEL; // in spite of its name, not a level
        const bool isTutorialQuest = icon.view->quest().quest_id == tutorialQuestId;
        if (isTutorialQuest && HelperHF::needTutorQuest()) isTutorialPending_ = true; // starts when the icon has arrived
    }
}

void QuestsListView::onIconArrived() {
    if (!isTutorialPending_) return;
    isTutorialPending_ = false;
    HelperHF::onQuestAppearHelper();
}

} // namespace hollyfen
