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
constexpr int maxAppendedIcons = 3;       // further icons are inserted at the top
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
    QuestManager& quests = QuestManager::instance();
    std::shared_ptr<QuestListItemView> newIcon;
    for (const auto& quest : quests.active_quests()) {
        const auto questIdOf = [](const Icon& icon) { return icon.view->quest().quest_id; };
        const bool hasIcon = std::ranges::count(icons_, quest->quest_id, questIdOf) > 0;
        if (hasIcon) continue;
        createIcon(quest);
        newIcon = icons_.back().view;
    }
    const int freedSlot = removeIconsOfEndedQuests();
    const bool isIconRemoved = freedSlot > 0; // the first slot has the number 1
    // createIcon() puts the fourth icon and all later icons into slot 1, so the other icons must move down.
    const bool mayShareSlot = std::ssize(icons_) > maxAppendedIcons;
    if (isIconRemoved || mayShareSlot) rearrangeIcons(newIcon.get(), freedSlot);

    quests.questsList.clear(); // the tutorial points at the pictures in this list
    for (const Icon& icon : icons_) {
        quests.questsList.push_back(icon.view->bg);
        const bool isTutorialQuest = icon.view->quest().quest_id == HelperHF::QUEST_TUTORIAL_LEVEL;
        if (isTutorialQuest && HelperHF::needTutorQuest()) isTutorialPending_ = true;
    }
}

void QuestsListView::createIcon(const std::shared_ptr<QuestItem>& quest) {
    Icon& icon = icons_.emplace_back();
    icon.view = listHolder_.add(QuestListItemView::create(quest));
    const int iconCount = int(icons_.size());
    const bool isAppended = iconCount <= maxAppendedIcons; // later icons are inserted at the top, see rearrangeIcons()
    assignSlot(icon, isAppended ? iconCount : 1);
    const double y = slotY(icon);
    const double seconds = 1 - 0.1 * iconCount; // each icon slides in slightly faster than the previous icon
    icon.view->setPosition(startX, y);
    icon.appearTween = rt::clock()
                           .tween(icon.view.get(), seconds)
                           .moveTo(columnX, y)
                           .onComplete(this, [this] { onIconArrived(); })
                           .shared_from_this();
}

// Returns the slot of the last removed icon, or 0 if no icon was removed.
int QuestsListView::removeIconsOfEndedQuests() {
    const auto hasEnded = [](const Icon& icon) {
        const QuestItem& quest = icon.view->quest();
        return quest.state() == QuestItem::STATE_COMPLETE || !QuestManager::instance().activeQuest(quest.quest_id);
    };
    int freedSlot = 0;
    for (const Icon& icon : icons_) {
        if (!hasEnded(icon)) continue;
        freedSlot = icon.slot;
        icon.view->removeAndDispose();
    }
    std::erase_if(icons_, hasEnded);
    return freedSlot;
}

// Puts the new icon into slot 1 and moves the other icons into the slots below it. Without a new icon, the other icons fill the
// column from slot 1 on.
void QuestsListView::rearrangeIcons(const QuestListItemView* newIcon, int freedSlot) {
    // Usually, the icons are arranged in the order of their creation. But if the new icon replaces one of the first three icons,
    // the other two keep their order: an icon above the gap moves down by one slot, and an icon below the gap stays in its slot.
    const bool replacesIcon = newIcon && icons_.size() > 2 && freedSlot >= 1 && freedSlot <= maxAppendedIcons;
    int nextSlot = newIcon ? 2 : 1;
    for (Icon& icon : icons_) {
        if (icon.view.get() == newIcon) {
            assignSlot(icon, 1);
            icon.view->setY(slotY(icon));
            icon.appearTween->setEndValue(yTweenProperty, slotY(icon)); // the icon is still sliding in
            continue;
        }
        const bool isAboveGap = icon.slot < freedSlot;
        const bool isBelowGap = icon.slot > freedSlot && icon.slot <= maxAppendedIcons;
        if (replacesIcon && isAboveGap) nextSlot = icon.slot + 1;
        if (replacesIcon && isBelowGap) nextSlot = icon.slot;
        moveIconToSlot(icon, nextSlot);
        ++nextSlot;
    }
}

void QuestsListView::moveIconToSlot(Icon& icon, int slot) {
    // The icon may still be sliding in. Let this first tween run until the icon has arrived in its new slot. Then remove the
    // tween, because it would move the icon back to its first slot.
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

void QuestsListView::onIconArrived() {
    if (!isTutorialPending_) return;
    isTutorialPending_ = false;
    HelperHF::onQuestAppearHelper();
}

} // namespace hollyfen
