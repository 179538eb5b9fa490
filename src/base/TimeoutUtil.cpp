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
    double remaining = 0; // frames at BASE_FPS
    rt::OwnerRef owner;
    std::function<void()> call; // empty if called or dropped; walk() then removes the entry
    TimeoutUtil::OnClear onClear = TimeoutUtil::OnClear::Drop;
};
std::vector<Entry> queue;
// The game step in which walk() last ran: each step counts once, even if several instances call walk().
std::uint64_t walkedIn = 0;

void walk() {
    if (std::exchange(walkedIn, rt::steps::current()) == rt::steps::current()) return;
    const double step = double(TimeoutUtil::BASE_FPS) / std::max(1, int(TimeoutUtil::frameRate));
    const std::size_t count = queue.size(); // delays that are added by the calls below start with the next frame
    for (std::size_t i = 0; i < count; ++i) {
        if (queue[i].remaining > 0) {
            queue[i].remaining -= step;
            continue;
        }
        const Entry due = std::exchange(queue[i], {}); // remove it first, or a call that throws would be repeated in every frame
        if (due.call && due.owner) rt::guarded("frame-counted delay", due.call);
    }
    std::erase_if(queue, [](const Entry& entry) { return !entry.call; });
}

} // namespace

void TimeoutUtil::timeout(rt::Owner* owner, int frames, std::function<void()> call, OnClear onClear) {
    queue.push_back({double(frames), rt::refOf(owner), std::move(call), onClear});
    whilePending().init();
}

void TimeoutUtil::clearQueue() {
    for (Entry& entry : queue) // do not erase entries, because walk() may be running
        if (entry.onClear == OnClear::Drop) entry = {};
}

void TimeoutUtil::init() { rt::stage().on(rt::DisplayObject::FRAME, this, &TimeoutUtil::onFrame); }

void TimeoutUtil::onFrame() {
    walk();
    if (queue.empty() && this == &whilePending()) rt::stage().off(rt::DisplayObject::FRAME, this, &TimeoutUtil::onFrame);
}

TimeoutUtil& TimeoutUtil::whilePending() {
    static TimeoutUtil instance;
    return instance;
}

} // namespace hollyfen
