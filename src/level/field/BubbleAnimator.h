#pragma once

#include "level/BubbleEvent.h"
#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// Plays the queued changes of the field, one pack at a time. All actions of a pack start together. When every action of the pack
// has reported its end (BubbleActionComplete), the next pack starts. When the queue is empty, the event NEXT_STEP tells the field
// to continue.
class BubbleAnimator {
public:
    static rt::Dispatcher& dispatcher(); // shared by all levels

    // Starts to play the actions of this field. If an action of another field reports its end, the report is ignored.
    static void start(rt::OwnerRef field);
    static void stop(); // packs that are added after stop() are discarded
    // While the animator is paused, addActionsPack() does not start a pack. But if a pack is already running, it continues, and
    // all queued packs follow it. One call of pause(false) ends the pause, even after several calls of pause(true).
    static void pause(bool paused);
    static void addActionsPack(BubbleActionsPack pack);
    static void checkAndProcessNextAction();
    static void dispatchBubbleEvent(const std::string& type) { dispatcher().dispatch(BubbleEvent(type)); }
    static bool isIdle(); // true if started, not paused, and nothing is queued or playing
    static int actionsInProcessTotal();
    static std::string getDump();
};

} // namespace hollyfen
