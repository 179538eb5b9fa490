#pragma once

#include "runtime/data/Event.h"

#include <memory>
#include <vector>

namespace hollyfen {

// An object that belongs to one level but not to its display tree: a mechanic, an effect, counters, a texture cache. LevelState
// holds it until leave() is called or the level ends. Then all timers, tweens and listeners that the part owns are removed at
// once; its memory is freed at the end of the frame.
class LevelPart : public rt::Dispatcher {
public:
    void leave(); // a second call does nothing

protected:
    virtual void onLeave() {} // undoes the changes that the part has made outside the level
};

// Holds all parts of one level. A new LevelState is created at each start and at each end of a level. Parts that are requested
// between two levels are therefore new and empty, and end when the next level starts.
class LevelState : public rt::Dispatcher {
public:
    // Sent when the level ends. For dialogs and other objects that close with the level but are not a LevelPart.
    static constexpr const char* END = "levelEnd";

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

// Returns the level's only part of this class and creates it on first use. Do not keep the reference: each level has its own
// part.
template <class Part>
Part& ofLevel() {
    return LevelState::present().the<Part>();
}

// Creates another part of a class that may have several parts in one level.
template <class Part, class... Args>
std::shared_ptr<Part> makePart(Args&&... args) {
    auto part = std::make_shared<Part>(std::forward<Args>(args)...);
    LevelState::present().hold(part);
    return part;
}

} // namespace hollyfen
