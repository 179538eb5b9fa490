#pragma once

#include "runtime/data/Event.h"

#include <memory>
#include <vector>

namespace hollyfen {

// Whatever belongs to one level and has no place in its display tree: a mechanic, an effect, counts, a cache of pictures. The
// level holds it until it leaves, or until the level ends. Then every timer, tween and listener that names it is dropped at once;
// its memory goes at the end of the frame.
class LevelPart : public rt::Dispatcher {
public:
    void leave(); // a second time is harmless

protected:
    virtual void onLeave() {} // takes away what it has put outside the level, and restores what it has changed there
};

// All parts of one level. Each start makes a new one, and so does each end: what is asked for between two levels finds
// everything empty, and is gone when the next one starts.
class LevelState : public rt::Dispatcher {
public:
    static constexpr const char* END = "levelEnd"; // for windows and others that go with the level without being a part of it

    static LevelState& present();
    static void renew();

    void hold(std::shared_ptr<LevelPart> part);
    template <class Part>
    Part& the() {
        static const std::size_t slot = newSlot();
        if (!single(slot)) setSingle(slot, std::make_shared<Part>());
        return static_cast<Part&>(*single(slot));
    }

private:
    friend class LevelPart;
    static std::size_t newSlot();
    LevelPart* single(std::size_t slot) const { return slot < singles_.size() ? singles_[slot].get() : nullptr; }
    void setSingle(std::size_t slot, std::shared_ptr<LevelPart> part);
    void release(LevelPart& part);

    std::vector<std::shared_ptr<LevelPart>> parts_, singles_;
};

// The level's one part of a class, made when it is first asked for. Ask anew each time.
template <class Part>
Part& ofLevel() {
    return LevelState::present().the<Part>();
}

// One more part of a class that may have many.
template <class Part, class... Args>
std::shared_ptr<Part> makePart(Args&&... args) {
    auto part = std::make_shared<Part>(std::forward<Args>(args)...);
    LevelState::present().hold(part);
    return part;
}

} // namespace hollyfen
