#pragma once

#include "monkey/Habitat.h"

#include <stdexcept>

namespace monkey {

struct Find : std::runtime_error {
    using runtime_error::runtime_error;
};

// Looks at the game after each deed, and throws what it finds: an error line, a screen that has stopped answering, a loss.
class Watch {
public:
    Watch(const Habitat& habitat, rt::Value memory) : habitat_(habitat), memory_(std::move(memory)) {}

    void look(double now); // seconds in the foreground
    void readLog();
    void keep(); // in the memory, for the next run

    // The game has asked nothing of the player for suspiciously long. A key, a turn or a kill would only hide that.
    bool isWorried() const;

private:
    void checkAnswers();
    void checkPossessions();
    void checkWin();
    bool awaitsPlayer() const;

    const Habitat& habitat_;
    rt::Value memory_;
    std::streamoff logRead_ = 0;
    std::string view_;
    double now_ = 0, lastAwaited_ = 0, lastChange_ = 0, lastShownRight_ = 0, lastExcuseForWin_ = 0;
    double lastChanceToPay_ = -1e9, lastChanceToUse_ = -1e9, lastChoiceOfSave_ = -1e9;
};

inline void countIn(rt::Value tally, std::string_view what) { tally.set(what, tally[what].integer() + 1); }

} // namespace monkey
