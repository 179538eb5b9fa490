#pragma once

#include "level/BubbleEvent.h"
#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// Plays packs of actions. When all actions of a pack have ended, the next pack starts.
class BubbleAnimator {
public:
    static rt::Dispatcher& dispatcher(); // shared by all levels

    // Starts to play actions. Reports from other fields are ignored.
    static void start(rt::OwnerRef field);
    static void stop(); // packs that are added after stop() are discarded
    // While paused, addActionsPack() starts no pack. Running and queued packs continue. One pause(false) ends all pauses.
    static void pause(bool paused);
    static void addActionsPack(BubbleActionsPack pack);
    static void checkAndProcessNextAction();
    static void dispatchBubbleEvent(const std::string& type) { dispatcher().dispatch(BubbleEvent(type)); }
    static bool isIdle(); // true if started, not paused, and nothing is queued or playing
    static int actionsInProcessTotal();
    static std::string getDump();
};

} // namespace hollyfen
