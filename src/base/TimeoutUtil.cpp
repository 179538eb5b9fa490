#include "base/TimeoutUtil.h"

#include "runtime/anim/Time.h"
#include "runtime/data/Guard.h"
#include "runtime/display/Stage.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace hollyfen {
namespace {

struct Entry {
    double framesLeft = 0; // at BASE_FPS frames per second
    rt::OwnerRef owner;
    std::function<void()> call; // empty after the call was made or dropped; runDueCalls() then removes the entry
    TimeoutUtil::Cancellable cancellable = TimeoutUtil::Cancellable::Yes;
};
std::vector<Entry> queue;
// Game step in which runDueCalls() last ran. runDueCalls() runs only once per step, even if several TimeoutUtil objects call it.
std::uint64_t stepOfLastRun = 0;

// Called in every game step. TimeoutUtil::callAfterFrames() plans calls and adds them to `queue`. This function makes the planned
// calls whose delay is over.
void runDueCalls() {
    // Run only once in each game step, even if several TimeoutUtil objects call this function.
    const std::uint64_t step = rt::steps::currentStepNumber();
    const bool hasRunInThisStep = stepOfLastRun == step;
    if (hasRunInThisStep) return;
    stepOfLastRun = step;

    // Delays are counted in frames of 1/30 s. If the game runs with 60 steps per second, each step is half a frame.
    const double framesPerStep = double(TimeoutUtil::BASE_FPS) / std::max(1, int(TimeoutUtil::frameRate));

    const std::size_t count = queue.size(); // calls that are added below must wait for the next step
    for (std::size_t i = 0; i < count; ++i) {
        // If the delay is not over, only shorten it.
        if (queue[i].framesLeft > 0) {
            queue[i].framesLeft -= framesPerStep;
            continue;
        }

        // Make the call, unless its owner no longer exists. First replace the entry by an empty one, because the call itself may
        // change the queue.
        const Entry due = std::exchange(queue[i], {});
        if (due.call && due.owner) rt::runGuarded("frame-counted delay", due.call);
    }

    // Remove the empty entries.
    std::erase_if(queue, [](const Entry& entry) { return !entry.call; });
}

} // namespace

void TimeoutUtil::callAfterFrames(rt::CallbackOwner* owner, int frames, std::function<void()> call, Cancellable cancellable) {
    queue.push_back({double(frames), rt::weakRefOf(owner), std::move(call), cancellable});
    sharedInstance().init();
}

void TimeoutUtil::clearQueue() {
    // Empty the entries of the cancelled calls, but do not erase them, because runDueCalls() may be running.
    for (Entry& entry : queue)
        if (entry.cancellable == Cancellable::Yes) entry = {};
}

void TimeoutUtil::init() { rt::stage().on(rt::DisplayObject::FRAME, this, &TimeoutUtil::onFrame); }

void TimeoutUtil::onFrame() {
    runDueCalls();
    const bool isShared = this == &sharedInstance();
    if (isShared && queue.empty()) rt::stage().off(rt::DisplayObject::FRAME, this, &TimeoutUtil::onFrame);
}

TimeoutUtil& TimeoutUtil::sharedInstance() {
    static TimeoutUtil instance;
    return instance;
}

} // namespace hollyfen
