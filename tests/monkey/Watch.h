#pragma once

#include "monkey/Ledger.h"

namespace monkey {

// Looks for bugs after everything that the monkey does. Throws a Find if the log contains an error, if the screen no longer
// reacts to touches, or if the player has lost something (see Ledger).
class Watch {
public:
    Watch(Habitat& habitat, const rt::Value& memory) : habitat_(habitat), memory_(memory), ledger_(habitat, memory) {}

    void glance() { ledger_.followStarts(); } // must be called in each frame
    void look(double now);                    // `now`: seconds that the game has spent in the foreground in this run
    void readLog();
    void keep() { ledger_.keep(); } // must be called at the end of a run; saves in `memory` what the next run needs

    // Returns true if the game has not accepted any input for several seconds, which may be a bug. The monkey must then only
    // touch the screen. Keys, a rotation of the screen or a restart could hide the bug.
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
