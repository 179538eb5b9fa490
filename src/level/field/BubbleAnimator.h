#pragma once

#include "level/BubbleEvent.h"
#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// Plays the changes of the field in order: one pack at a time, all its actions together. The next one starts when every action
// has reported its end (BubbleActionComplete); when none is left, "next_step" tells the field to go on.
class BubbleAnimator {
public:
    static rt::Dispatcher& dispatcher(); // the same for every level

    static void start(rt::OwnerRef field); // reports of any other field are dropped
    static void stop();                    // packs handed in from now on are thrown away
    static void pause(bool paused);        // one flag, not a count; only keeps new packs from starting
    static void addActionsPack(BubbleActionsPack pack);
    static void checkAndProcessNextAction();
    static void dispatchBubbleEvent(const std::string& type) { dispatcher().dispatch(BubbleEvent(type)); }
    static bool isIdle(); // has said "next_step" and waits for packs
    static int actionsInProcessTotal();
    static std::string getDump();
};

} // namespace hollyfen
