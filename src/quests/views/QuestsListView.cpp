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
    const std::shared_ptr<QuestListItemView> newIcon = createMissingIcons();
    const std::optional<int> freedSlot = removeIconsOfEndedQuests();
    const bool hasTooManyIcons = std::ssize(icons_) > columnSize; // a new icon is then in slot 1, which was already occupied
    if (freedSlot || hasTooManyIcons) rearrangeIcons(newIcon.get(), freedSlot);
    updateTutorial();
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

void QuestsListView::createIcon(const std::shared_ptr<QuestItem>& quest) {
    Icon& icon = icons_.emplace_back();
    icon.view = listHolder_.add(QuestListItemView::create(quest));
    const int iconCount = int(icons_.size());
    const bool fitsBelowOthers = iconCount <= columnSize;
    assignSlot(icon, fitsBelowOthers ? iconCount : 1); // if the icon gets slot 1, rearrangeIcons() moves the others down
    const double y = slotY(icon);
    const double seconds = 1 - 0.1 * iconCount; // each icon slides in slightly faster than the previous icon
    icon.view->setPosition(startX, y);
    icon.appearTween = rt::clock()
                           .tween(icon.view.get(), seconds)
                           .moveTo(columnX, y)
                           .onComplete(this, [this] { onIconArrived(); })
                           .shared_from_this();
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

// Puts the new icon, if there is one, into slot 1, and the other icons below it in the order of their creation. But if the new
// icon replaces one of the first three icons, the other icons keep their order, and only the icons above the gap move down.
void QuestsListView::rearrangeIcons(const QuestListItemView* newIcon, std::optional<int> freedSlot) {
    const bool fillsGap = newIcon && icons_.size() > 2 && freedSlot && *freedSlot <= columnSize;
    int previousSlot = newIcon ? 1 : 0;
    for (Icon& icon : icons_) {
        if (icon.view.get() == newIcon) {
            putNewIconOnTop(icon);
            continue;
        }
        const bool isAboveGap = fillsGap && icon.slot < *freedSlot;
        const bool isBelowGap = fillsGap && icon.slot > *freedSlot && icon.slot <= columnSize;
        int slot = previousSlot + 1;
        if (isAboveGap) slot = icon.slot + 1;
        if (isBelowGap) slot = icon.slot;
        moveIconToSlot(icon, slot);
        previousSlot = slot;
    }
}

void QuestsListView::putNewIconOnTop(Icon& icon) {
    assignSlot(icon, 1);
    icon.view->setY(slotY(icon));
    icon.appearTween->setEndValue(yTweenProperty, slotY(icon)); // the icon is still sliding in
}

void QuestsListView::moveIconToSlot(Icon& icon, int slot) {
    // If the icon is still sliding in, both tweens run at the same time. The newer `shiftTween` determines the icon's position,
    // because it is applied last. When it ends, also end `appearTween`, which would move the icon back to its first slot.
    const auto onArrived = [this, appearTween = icon.appearTween] {
        rt::clock().remove(appearTween);
        onIconArrived();
    };
    assignSlot(icon, slot);
    rt::clock().remove(icon.shiftTween);
    icon.shiftTween = rt::clock()
                          .tween(icon.view.get(), shiftSeconds)
                          .moveTo(columnX, slotY(icon))
                          .onComplete(this, onArrived)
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
        const bool isTutorialQuest = icon.view->quest().quest_id == HelperHF::QUEST_TUTORIAL_LEVEL;
        if (isTutorialQuest && HelperHF::needTutorQuest()) isTutorialPending_ = true; // starts when the icon has arrived
    }
}

void QuestsListView::onIconArrived() {
    if (!isTutorialPending_) return;
    isTutorialPending_ = false;
    HelperHF::onQuestAppearHelper();
}

} // namespace hollyfen
