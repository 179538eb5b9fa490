#include "quests/views/QuestListItemView.h"

#include "base/lang/LangManager.h"
#include "quests/QuestEvent.h"
#include "quests/QuestItem.h"
#include "quests/views/QuestDialog.h"
#include "quests/views/QuestIconStatusArrow.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {
namespace {

constexpr double arrowDistance = 1.1; // distance between arrow and icon, as a multiple of the arrow's width
constexpr double arrowSwingDistance = 30, arrowSwingSeconds = 0.7;
constexpr double hoverScale = 1.02, pressedScale = 0.95, scaleSeconds = 0.5;

} // namespace

std::shared_ptr<QuestListItemView> QuestListItemView::create(std::shared_ptr<QuestItem> quest) {
    return rt::make<QuestListItemView>(std::move(quest));
}

void QuestListItemView::onCreated() {
    Container::onCreated();
    setFrame(quest_->giver);
    if (bg) boundsWithoutAnimation_ = bg->bounds();
    arrow_ = add(rt::make<QuestIconStatusArrow>());
    arrow_->setName("status");
    arrow_->setY(boundsWithoutAnimation_.centre().y - arrow_->height() / 2);
    quest_->on(QuestEvent::QUEST_STATE_CHANGE, this, &QuestListItemView::showQuestState);
    on(TOUCH, this, &QuestListItemView::onTouch);
    showQuestState();
}

void QuestListItemView::showQuestState() {
    const bool isDone = quest_->state() == QuestItem::STATE_DONE, isNew = quest_->state() == QuestItem::STATE_NEW;
    rt::clock().removeTweens(arrow_.get());
    arrow_->setVisible(isDone || isNew);
    if (!arrow_->isVisible()) return;
    arrow_->set_color(isDone ? QuestIconStatusArrow::GREEN : "");
    arrow_->set_text(LangManager::get(isDone ? "ready_quest" : "new"));
    arrow_->setX(-arrowDistance * arrow_->width());
    rt::clock()
        .tween(arrow_.get(), arrowSwingSeconds)
        .moveXTo(arrow_->x() + arrowSwingDistance)
        .repeatForever()
        .alternateDirection();
}

void QuestListItemView::onTouch(rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;
    const bool hasScrolled = pressPoint_ && (touch.globalPosition - *pressPoint_).length() > SCROLL_THRESHOLD;
    if (event.pointerExited || touch.cancelled || hasScrolled) {
        pressPoint_.reset();
        isHovered_ = false;
        animateScale(1, rt::Ease::OutElastic);
    } else if (event.hovers()) {
        if (!isHovered_) animateScale(hoverScale, rt::Ease::OutQuad);
        isHovered_ = true;
    } else if (event.began()) {
        pressPoint_ = touch.globalPosition;
        animateScale(pressedScale, rt::Ease::OutElastic);
    } else if (event.ended() && pressPoint_) {
        pressPoint_.reset();
        animateScale(1, rt::Ease::OutElastic);
        onTap();
    }
}

// If all conditions of a new quest are already met, a single tap starts the quest and offers its reward.
void QuestListItemView::onTap() {
    const auto quest = quest_;
    if (quest->isDestroyed()) return;
    if (quest->state() == QuestItem::STATE_NEW) quest->setState(QuestItem::STATE_ACTIVE);
    if (quest->state() == QuestItem::STATE_DONE) quest->setState(QuestItem::STATE_REWARD);
    QuestDialog::showQuest(quest);
}

// Scales the picture around its centre.
void QuestListItemView::animateScale(double scale, rt::Ease ease) {
    if (!bg) return;
    const rt::Rect& unscaled = boundsWithoutAnimation_;
    const double marginShare = (1 - scale) / 2; // space on each side of the scaled picture, as a share of the unscaled size
    rt::clock().removeTweens(bg.get());
    rt::clock()
        .tween(bg.get(), scaleSeconds, ease)
        .moveTo(unscaled.x + marginShare * unscaled.width, unscaled.y + marginShare * unscaled.height)
        .scaleTo(scale);
}

} // namespace hollyfen
