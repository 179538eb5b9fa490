#pragma once

#include "monkey/Ledger.h"

namespace monkey {

// Checks the game after each deed. Throws a Find if there is an error in the log, a screen that no longer responds, or a loss
// (see Ledger).
class Watch {
public:
    Watch(Habitat& habitat, const rt::Value& memory) : habitat_(habitat), memory_(memory), ledger_(habitat, memory) {}

    void glance() { ledger_.followStarts(); } // must be called in each frame
    void look(double now);                    // `now`: seconds in the foreground
    void readLog();
    void keep() { ledger_.keep(); } // saves the state in `memory` for the next run

    // True if the game has accepted no input for suspiciously long. The monkey then uses no keys, screen turns or kills,
    // because they could hide the bug.
    bool isWorried() const;

private:
    void checkAnswers();
    bool awaitsPlayer() const;

    const Habitat& habitat_;
    rt::Value memory_;
    Ledger ledger_;
    std::streamoff logRead_ = 0;
    std::string view_;
    double now_ = 0, lastAwaited_ = 0, lastChange_ = 0;
};

inline void countIn(rt::Value tally, std::string_view what) { tally.set(what, tally[what].integer() + 1); }

} // namespace monkey
