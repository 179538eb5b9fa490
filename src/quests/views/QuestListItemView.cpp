#include "quests/views/QuestListItemView.h"

#include "base/lang/LangManager.h"
#include "quests/QuestEvent.h"
#include "quests/QuestItem.h"
#include "quests/views/QuestDialog.h"
#include "quests/views/QuestIconStatusArrow.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {
namespace {

constexpr double arrowDistanceInWidths = 1.1; // distance between arrow and icon, as a multiple of the arrow's width
constexpr double arrowSwingDistance = 30, arrowSwingSeconds = 0.7;
constexpr double hoverScale = 1.02, pressedScale = 0.95, scaleSeconds = 0.5;

} // namespace

std::shared_ptr<QuestListItemView> QuestListItemView::create(std::shared_ptr<QuestItem> quest) {
    return rt::make<QuestListItemView>(std::move(quest));
}

// Called when a quest's icon on the map was created. Shows the character who gives the quest, and makes the icon react to the
// player and to the quest.
void QuestListItemView::onCreated() {
    Container::onCreated(); // creates `bg`, the icon's picture

    // Let the picture show the character who gives the quest, for example the cat.
    setFrame(quest_->giver);

    // animateScale() later changes the picture's size and position. So store them now, before the first animation.
    if (bg) boundsWithoutAnimation_ = bg->bounds();

    // Add an arrow beside the icon. showQuestState() shows it if the quest is new or done.
    arrow_ = add(rt::make<QuestIconStatusArrow>());
    arrow_->setName("status");
    arrow_->setY(boundsWithoutAnimation_.centre().y - arrow_->height() / 2);

    quest_->on(QuestEvent::QUEST_STATE_CHANGE, this, &QuestListItemView::showQuestState);
    on(TOUCH, this, &QuestListItemView::onTouch);
    showQuestState();
}

// Called when the quest has changed its state. If the quest is new or done, shows an arrow with the text "New" or "Done" beside
// the icon.
void QuestListItemView::showQuestState() {
    const bool isDone = quest_->state() == QuestItem::STATE_DONE, isNew = quest_->state() == QuestItem::STATE_NEW;
    rt::clock().removeTweens(arrow_.get()); // stops the arrow's previous animation
    arrow_->setVisible(isDone || isNew);
    if (!arrow_->isVisible()) return;

    // Set the arrow's colour and text.
    arrow_->set_color(isDone ? QuestIconStatusArrow::GREEN : ""); // without a colour, the arrow is yellow
    arrow_->set_text(LangManager::get(isDone ? "ready_quest" : "new"));

    // Place the arrow to the left of the icon, and let it swing to and fro.
    arrow_->setX(-arrowDistanceInWidths * arrow_->width());
    rt::clock()
        .tween(arrow_.get(), arrowSwingSeconds)
        .moveXTo(arrow_->x() + arrowSwingDistance)
        .repeatForever()
        .alternateDirection();
}

// Called when the player touches the icon, or moves the mouse over it. Animates the icon's size. A tap opens the quest's window.
void QuestListItemView::onTouch(rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;
    const bool hasScrolled = pressPoint_ && (touch.globalPosition - *pressPoint_).length() > SCROLL_THRESHOLD;
    if (event.pointerExited || touch.cancelled || hasScrolled) {
        // The mouse has left the icon, or the finger has moved too far for a tap.
        pressPoint_.reset();
        isHovered_ = false;
        animateScale(1, rt::Ease::OutElastic);
    } else if (event.pointerHovers()) {
        // The mouse is over the icon. This event is repeated, but the animation must start only once.
        if (!isHovered_) animateScale(hoverScale, rt::Ease::OutQuad);
        isHovered_ = true;
    } else if (event.began()) {
        // The player has pressed the icon.
        pressPoint_ = touch.globalPosition;
        animateScale(pressedScale, rt::Ease::OutElastic);
    } else if (event.ended() && pressPoint_) {
        // The player has released the icon, which completes the tap.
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

// Lets the icon's picture grow or shrink around its centre. `scale` 1 is the normal size.
void QuestListItemView::animateScale(double scale, rt::Ease ease) {
    if (!bg) return; // there is no picture

    // The picture's position is its upper left corner. So to keep the centre in place, the picture must also move. For example,
    // at a scale of 0.9, it moves by 5 % of its normal size to the right and down.
    const rt::Rect& unscaled = boundsWithoutAnimation_;
    const double marginShare = (1 - scale) / 2;

    // Replace the previous animation.
    rt::clock().removeTweens(bg.get());
    rt::clock()
        .tween(bg.get(), scaleSeconds, ease)
        .moveTo(unscaled.x + marginShare * unscaled.width, unscaled.y + marginShare * unscaled.height)
        .scaleTo(scale);
}

} // namespace hollyfen
