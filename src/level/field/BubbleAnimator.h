#pragma once

#include "level/BubbleEvent.h"
#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// Plays the changes of the field, such as moving and collected pieces. The changes wait in a queue of packs. All actions of a
// pack start together. When all of them have ended, the next pack starts.
class BubbleAnimator {
public:
    static rt::EventDispatcher& dispatcher(); // shared by all levels

    // Starts to play the actions of this field. If an action of another field reports its end, the report is ignored.
    static void start(rt::OwnerRef field);
    static void stop(); // packs that are added after stop() are discarded
    // Keeps addActionsPack() from starting a pack. A running pack and the packs that are queued behind it are still played. One
    // call of setPaused(false) ends all pauses.
    static void setPaused(bool paused);
    static void addActionsPack(BubbleActionsPack pack);
    static void checkAndProcessNextAction();
    static void dispatchBubbleEvent(const std::string& type) { dispatcher().dispatch(BubbleEvent(type)); }
    static bool isIdle(); // true if started, not paused, and nothing is queued or playing
    static int actionsInProcessTotal();
    static std::string getDump();
};

} // namespace hollyfen
