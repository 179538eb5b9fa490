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
constexpr int maxAppendedIcons = 3;

// When one icon is removed and a new icon appears in slot 1, this table tells where the other icons move. For example, if the
// icon in slot 2 is removed, the icon in slot 1 moves to slot 2, and the icon in slot 3 stays there.
// - Row: slot of the removed icon.
// - Column: old slot of an icon.
// - Value: new slot of this icon, or 0 if this is the removed icon.
constexpr int slotAfterReplacement[maxAppendedIcons][maxAppendedIcons] = {{0, 2, 3}, {2, 0, 3}, {2, 3, 0}};

} // namespace

QuestsListView::QuestsListView(rt::Sprite& holder) : listHolder_(holder) {
    QuestManager::instance().on(NetworkEvent::QUEST, this, &QuestsListView::updateList);
    updateList();
}

void QuestsListView::removeAllIcons() {
    stopCallbacks();
    for (const Icon& icon : std::exchange(icons_, {})) icon.view->removeFromParent(true);
    if (QuestManager::hasInstance()) QuestManager::instance().questsList.clear();
}

void QuestsListView::updateList() {
    QuestManager& quests = QuestManager::instance();
    std::shared_ptr<QuestListItemView> newIcon;
    for (const auto& quest : quests.active_quests()) {
        if (std::ranges::count(icons_, quest->quest_id, [](const Icon& icon) { return icon.view->quest().quest_id; })) continue;
        createIcon(quest);
        newIcon = icons_.back().view;
    }
    const int freedSlot = removeIconsOfEndedQuests();
    if (freedSlot > 0 || std::ssize(icons_) > maxAppendedIcons) rearrangeIcons(newIcon.get(), freedSlot);

    quests.questsList.clear();
    for (const Icon& icon : icons_) {
        quests.questsList.push_back(icon.view->bg);
        if (icon.view->quest().quest_id == HelperHF::QUEST_TUTORIAL_LEVEL) isTutorialPending_ |= HelperHF::needTutorQuest();
    }
}

void QuestsListView::createIcon(const std::shared_ptr<QuestItem>& quest) {
    Icon& icon = icons_.emplace_back();
    icon.view = listHolder_.add(QuestListItemView::create(quest));
    const int count = int(icons_.size());
    const double y = assignSlotAndGetY(icon, count > maxAppendedIcons ? 1 : count);
    icon.view->setPosition(startX, y);
    icon.appearTween = rt::clock()
                           .tween(icon.view.get(), 1 - 0.1 * count)
                           .moveTo(columnX, y)
                           .onComplete(this, [this] { onIconArrived(); })
                           .shared_from_this();
}

int QuestsListView::removeIconsOfEndedQuests() {
    int freedSlot = 0;
    std::erase_if(icons_, [&freedSlot](const Icon& icon) {
        const QuestItem& quest = icon.view->quest();
        if (quest.state() != QuestItem::STATE_COMPLETE && QuestManager::instance().activeQuest(quest.quest_id)) return false;
        freedSlot = icon.slot;
        icon.view->removeFromParent(true);
        return true;
    });
    return freedSlot;
}

void QuestsListView::rearrangeIcons(const QuestListItemView* newIcon, int freedSlot) {
    const bool byTable = newIcon && icons_.size() > 2 && freedSlot >= 1 && freedSlot <= maxAppendedIcons;
    int next = newIcon ? 2 : 1;
    for (Icon& icon : icons_) {
        if (icon.view.get() == newIcon) {
            icon.view->setY(assignSlotAndGetY(icon, 1));
            icon.appearTween->setEndValue(std::size_t(1), 0);
            continue;
        }
        if (const int slot = byTable && icon.slot <= maxAppendedIcons ? slotAfterReplacement[freedSlot - 1][icon.slot - 1] : 0)
            next = slot;
        moveIconToSlot(icon, next++);
    }
}

void QuestsListView::moveIconToSlot(Icon& icon, int slot) {
    const auto arrived = [this, appearing = icon.appearTween] {
        rt::clock().remove(appearing); // if `appearing` is still running, it would move the icon back to its first slot
        onIconArrived();
    };
    rt::clock().remove(icon.shiftTween);
    icon.shiftTween = rt::clock()
                          .tween(icon.view.get(), shiftSeconds)
                          .moveTo(columnX, assignSlotAndGetY(icon, slot))
                          .onComplete(this, arrived)
                          .shared_from_this();
}

double QuestsListView::assignSlotAndGetY(Icon& icon, int slot) {
    icon.slot = slot;
    icon.view->setName(std::to_string(slot));
    return (slot - 1) * (icon.view->heightWithoutAnimation() + gap);
}

void QuestsListView::onIconArrived() {
    if (std::exchange(isTutorialPending_, false)) HelperHF::onQuestAppearHelper();
}

} // namespace hollyfen
