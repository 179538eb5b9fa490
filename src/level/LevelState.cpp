#include "level/LevelState.h"

#include <algorithm>
#include <utility>

namespace hollyfen {

namespace {

// Never destroy the last LevelState. When the program exits, its textures would be destroyed after the renderer that they need.
std::shared_ptr<LevelState>& currentState() {
    static auto& present = *new std::shared_ptr<LevelState>(std::make_shared<LevelState>());
    return present;
}

} // namespace

void LevelPart::shutDown() {
    if (!isAlive()) return;
    stopCallbacks();
    removeAllListeners();
    onShutDown();
    LevelState::current().removePart(*this);
}

LevelState& LevelState::current() { return *currentState(); }

// Called when a level ends, and before the next level is created. Ends all parts of the old level. A part is an object that
// belongs to a level but is not displayed itself, such as the object that lets the spiders act.
void LevelState::reset() {
    const std::shared_ptr<LevelState> old = currentState();
    old->dispatch(END); // for example, ends the lesson of the tutorial

    // End the newest part first, because it may use older parts. releaseLater() destroys a part after the current game step,
    // because one of the part's functions may still be running.
    while (!old->parts_.empty()) {
        const std::shared_ptr<LevelPart> part = std::move(old->parts_.back());
        old->parts_.pop_back();
        part->shutDown(); // ends the part's timers and listeners
        rt::releaseLater(part);
    }
    rt::releaseLater(old);

    // Create an empty state for the next level.
    currentState() = std::make_shared<LevelState>();
}

void LevelState::addPart(std::shared_ptr<LevelPart> part) { parts_.push_back(std::move(part)); }

// Called when a part of the level ends before the level itself, for example an explosion. Removes the part from the level.
void LevelState::removePart(LevelPart& part) {
    const auto held = std::ranges::find(parts_, &part, &std::shared_ptr<LevelPart>::get);
    if (held == parts_.end()) return;   // the level itself is ending, and reset() releases the part
    rt::releaseLater(std::move(*held)); // do not destroy the part immediately, because one of its functions may still be running
    parts_.erase(held);
}

std::size_t LevelState::reserveSlotIndex() {
    static std::size_t slots = 0;
    return slots++;
}

void LevelState::putPartInSlot(std::size_t slot, std::shared_ptr<LevelPart> part) {
    partSlots_.resize(std::max(partSlots_.size(), slot + 1));
    partSlots_[slot] = part;
    addPart(std::move(part));
}

} // namespace hollyfen
