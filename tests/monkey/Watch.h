#pragma once

#include "monkey/Ledger.h"

namespace monkey {

// Looks for bugs after each action of the monkey: errors in the log, ignored touches, and lost possessions (see Ledger). Reports
// a bug by throwing a Find.
class Watch {
public:
    Watch(Habitat& habitat, const rt::Value& memory) : habitat_(habitat), memory_(memory), ledger_(habitat, memory) {}

    void glance() { ledger_.followStarts(); } // must be called in each frame
    void look(double now);                    // `now`: seconds that the game has spent in the foreground in this run
    void readLog();
    void keep() { ledger_.keep(); } // must be called at the end of a run; prepares the constructor's `memory` for the next run

    // Returns true if the game seems to hang. The monkey must then only touch the screen, because a key press or restart could
    // hide the bug.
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
