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
constexpr int slotCount = 3;             // further icons are inserted at the top
constexpr std::size_t tweenIndexOfY = 1; // index of the property y in a tween with moveTo(x, y)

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
    const bool isColumnTooLong = std::ssize(icons_) > slotCount;
    if (freedSlot || isColumnTooLong) rearrangeIcons(newIcon.get(), freedSlot);
    updatePicturesForTutorial();
    scheduleTutorialIfNeeded();
}

// Closes the gap of a removed icon, and puts the new icon, if there is one, on top.
void QuestsListView::rearrangeIcons(const QuestListItemView* newIcon, std::optional<int> freedSlot) {
    const bool isIconReplaced = newIcon && freedSlot && *freedSlot <= slotCount;
    const bool hasOrderToKeep = icons_.size() > 2; // the new icon and at least two others
    if (isIconReplaced && hasOrderToKeep)
        insertKeepingOrder(*newIcon, *freedSlot);
    else
        sortIconsWithNewOnTop(newIcon);
}

// Called when the player's quests have changed. Creates an icon on the map for each active quest that has none. Returns the icon
// that was created last, or null if no icon was missing.
std::shared_ptr<QuestListItemView> QuestsListView::createMissingIcons() {
    std::shared_ptr<QuestListItemView> newIcon;
    for (const auto& quest : QuestManager::instance().active_quests()) {
        // Skip the quests that already have an icon.
        const auto questIdOf = [](const Icon& icon) { return icon.view->quest().quest_id; };
        const bool hasIcon = std::ranges::count(icons_, quest->quest_id, questIdOf) > 0;
        if (hasIcon) continue;

        createIcon(quest); // adds the icon at the end of `icons_`
        newIcon = icons_.back().view;
    }
    return newIcon;
}

// Called for each quest that has no icon yet. Creates its icon. The map shows the icons in a column at its edge, which has room
// for three icons. The new icon slides into this column from the side.
void QuestsListView::createIcon(const std::shared_ptr<QuestItem>& quest) {
    Icon& icon = icons_.emplace_back();
    icon.view = listHolder_.add(QuestListItemView::create(quest));

    // Choose the icon's slot, that is, its place in the column. Slot 1 is at the top. If the column has room, the new icon gets
    // the slot below the others. If the column is full, the new icon gets slot 1. updateList() then moves the other icons down.
    const int iconCount = int(icons_.size()); // includes the new icon
    const bool hasRoomBelow = iconCount <= slotCount;
    assignSlot(icon, hasRoomBelow ? iconCount : 1);

    // Let the icon slide in. If several icons appear together, each is slightly faster than the previous one: the first icon
    // needs 0.9 seconds, the second icon 0.8 seconds.
    icon.view->setPosition(startX, slotY(icon));
    const double seconds = std::max(0.0, 1 - 0.1 * iconCount);
    icon.appearTween = slideToSlot(icon, seconds, [this] { onIconArrived(); });
}

// Removes the icons of quests that have ended. Returns the slot of the icon that was removed last, that is, its place in the
// column. Returns an empty value if no icon was removed.
std::optional<int> QuestsListView::removeIconsOfEndedQuests() {
    const auto hasEnded = [](const Icon& icon) {
        const QuestItem& quest = icon.view->quest();
        return quest.state() == QuestItem::STATE_COMPLETE || !QuestManager::instance().activeQuest(quest.quest_id);
    };

    // Take the icons off the screen.
    std::optional<int> freedSlot;
    for (const Icon& icon : icons_) {
        if (!hasEnded(icon)) continue;
        freedSlot = icon.slot;
        icon.view->removeAndDispose();
    }

    // Remove them from the list.
    std::erase_if(icons_, hasEnded);
    return freedSlot;
}

// The map shows a column of icons, one for each active quest. Arranges them from top to bottom: first the new icon, if there is
// one, then the others in the order of their creation.
void QuestsListView::sortIconsWithNewOnTop(const QuestListItemView* newIcon) {
    int slot = newIcon ? 2 : 1; // slot 1 is the top of the column
    for (Icon& icon : icons_) { // in the order of their creation
        if (icon.view.get() == newIcon)
            putNewIconOnTop(icon);
        else
            moveIconToSlot(icon, slot++);
    }
}

// Called when a quest has ended and another quest has started. The map shows the quests' icons in a column, and slot 1 is its
// top. Puts the new icon there. The icons above `freedSlot`, the slot of the ended quest, move down by one slot to make room. For
// example, if slot 2 is free, the icon in slot 1 moves there, and the icon in slot 3 stays.
void QuestsListView::insertKeepingOrder(const QuestListItemView& newIcon, int freedSlot) {
    int slotBelowPreviousIcon = 2;
    for (Icon& icon : icons_) {
        if (icon.view.get() == &newIcon) {
            putNewIconOnTop(icon);
            continue;
        }

        int slot = icon.slot;
        if (icon.slot < freedSlot)
            ++slot;
        else if (icon.slot == freedSlot || icon.slot > slotCount) // several icons can have the same slot
            slot = slotBelowPreviousIcon;
        moveIconToSlot(icon, slot);
        slotBelowPreviousIcon = slot + 1;
    }
}

void QuestsListView::putNewIconOnTop(Icon& icon) {
    assignSlot(icon, 1);
    icon.view->setY(slotY(icon));
    icon.appearTween->setEndValue(tweenIndexOfY, slotY(icon)); // the icon is still sliding in
}

// Lets the icon slide to another slot.
void QuestsListView::moveIconToSlot(Icon& icon, int slot) {
    assignSlot(icon, slot);
    rt::clock().remove(icon.shiftTween); // the icon may still be on its way to the previous slot
    icon.shiftTween =
        slideToSlot(icon, shiftSeconds, [this, appearTween = icon.appearTween] { endAppearAnimation(appearTween); });
}

// Called when an icon has reached another slot. If the icon is new, it may not have finished sliding in. Ends this slower
// movement now, because it would move the icon away from its slot.
void QuestsListView::endAppearAnimation(const std::shared_ptr<rt::Tween>& appearTween) {
    rt::clock().remove(appearTween);
    onIconArrived();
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

// Called when the icons have changed. The tutorial points at the first icon. It finds the icons' pictures in `questsList`.
void QuestsListView::updatePicturesForTutorial() {
    auto& pictures = QuestManager::instance().questsList;
    pictures.clear();
    for (const Icon& icon : icons_) pictures.push_back(icon.view->bg);
}

// If the player needs the tutorial about quests, starts it as soon as an icon has reached its slot.
void QuestsListView::scheduleTutorialIfNeeded() {
    const auto isFirstQuest = [](const Icon& icon) { return HelperHF::isTutorialQuest(icon.view->quest().quest_id); };
    const bool hasFirstQuest = std::ranges::any_of(icons_, isFirstQuest);
    if (hasFirstQuest && HelperHF::needTutorQuest()) startsTutorialOnArrival_ = true; // see onIconArrived()
}

void QuestsListView::onIconArrived() {
    if (!startsTutorialOnArrival_) return;
    startsTutorialOnArrival_ = false;
    HelperHF::onQuestAppearHelper();
}

} // namespace hollyfen
