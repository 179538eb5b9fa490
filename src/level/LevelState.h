#pragma once

#include "runtime/data/Event.h"

#include <memory>
#include <vector>

namespace hollyfen {

// Base class of a level's invisible objects. Their timers and listeners end with the level.
class LevelPart : public rt::Dispatcher {
public:
    void leave(); // ends this object early; a second call has no effect

protected:
    // Called when this object ends. Override this function to undo changes that the object has made outside the level.
    virtual void onLeave() {}
};

// Owns all LevelPart objects of one level. One LevelState always exists, even between levels.
class LevelState : public rt::Dispatcher {
public:
    // Sent when the level ends. Dialogs can listen to this event to close with the level.
    static constexpr const char* END = "levelEnd";

    static LevelState& present();
    static void renew(); // ends all parts and replaces the present LevelState

    void hold(std::shared_ptr<LevelPart> part);
    template <class Part>
    Part& the() { // see levelPart()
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

// Returns the level's only `Part`. Do not store the reference: each level has its own `Part`.
template <class Part>
Part& levelPart() {
    return LevelState::present().the<Part>();
}

// Creates a `Part` that ends with the level. One level can have several.
template <class Part, class... Args>
std::shared_ptr<Part> makePart(Args&&... args) {
    auto part = std::make_shared<Part>(std::forward<Args>(args)...);
    LevelState::present().hold(part);
    return part;
}

} // namespace hollyfen
