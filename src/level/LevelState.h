#pragma once

#include "runtime/data/Event.h"

#include <memory>
#include <vector>

namespace hollyfen {

// Base class for those objects of a level that are not displayed, such as the SpiderManager, which lets the spiders act. The
// timers, tweens and listeners of these objects end with the level.
class LevelPart : public rt::EventDispatcher {
public:
    // Ends the timers, tweens and listeners of this object. LevelState calls this function when the level ends; you can also call
    // it earlier. A second call has no effect.
    void shutDown();

protected:
    // Called by shutDown(). Override this function to undo changes that the object has made outside the level.
    virtual void onShutDown() {}
};

// Owns all LevelPart objects of one level. Between two levels, an empty LevelState exists, so that current() always returns a
// valid object.
class LevelState : public rt::EventDispatcher {
public:
    // Sent when the level ends. Dialogs can listen to this event to close with the level.
    static constexpr const char* END = "levelEnd";

    static LevelState& current();
    static void reset(); // ends all LevelPart objects of the level, and creates a new, empty LevelState

    void addPart(std::shared_ptr<LevelPart> part);
    template <class Part>
    Part& partOfClass() { // see levelPart()
        static const std::size_t slot = reserveSlotIndex();
        if (!partInSlot(slot)) putPartInSlot(slot, std::make_shared<Part>());
        return static_cast<Part&>(*partInSlot(slot));
    }

private:
    friend class LevelPart;
    static std::size_t reserveSlotIndex();
    LevelPart* partInSlot(std::size_t slot) const { return slot < partSlots_.size() ? partSlots_[slot].get() : nullptr; }
    void putPartInSlot(std::size_t slot, std::shared_ptr<LevelPart> part);
    void removePart(LevelPart& part);

    std::vector<std::shared_ptr<LevelPart>> parts_, partSlots_;
};

// Returns the level's only object of the class `Part`. Do not store the reference, because the next level has another object.
template <class Part>
Part& levelPart() {
    return LevelState::current().partOfClass<Part>();
}

// Creates a new object of the class `Part`, which ends with the level. Use this function if a level can have several such
// objects.
template <class Part, class... Args>
std::shared_ptr<Part> makeLevelPart(Args&&... args) {
    auto part = std::make_shared<Part>(std::forward<Args>(args)...);
    LevelState::current().addPart(part);
    return part;
}

} // namespace hollyfen
