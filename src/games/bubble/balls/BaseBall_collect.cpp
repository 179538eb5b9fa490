/*
 * Takes a piece off the field: collect() waits out the delay and 200 ms more, reports COLLECT and
 * then removes the piece, so collect(300) ends after 500 ms. playDestroy() counts the piece on the
 * counter panel as collecting does, while playEliminate() removes it uncounted.
 */
#include "games/bubble/BubbleField.h"
#include "games/bubble/balls/BaseBall.h"
#include "ui/panels/CounterPanel.h"

// How a piece leaves the field. Not built yet.
namespace hollyfen {

void BaseBall::collect(int delay) {
    if (delay > 0) {
        rt::timers().after(delay, BubbleField::getInstance(), [self = shared<BaseBall>()] { self->collect(); });
        return;
    }
    rt::timers().after(200, BubbleField::getInstance(), [self = shared<BaseBall>()] {
        self->finalizeBubbleAction(BubbleAction::COLLECT);
        self->onCollectCompleteHandler();
    });
}

void BaseBall::playEliminate() { onDestroyCompleteHandler(); }
void BaseBall::playDestroy() { onCollectCompleteHandler(); }
void BaseBall::hideIngridentOnBottom() {}
void BaseBall::onCollectCompleteHandler() {
    if (CounterPanel::instance) CounterPanel::instance->addCollectedItem(*this);
    remove();
}
void BaseBall::onDestroyCompleteHandler() { remove(); }
void BaseBall::remove() { dispose(); }

} // namespace hollyfen
