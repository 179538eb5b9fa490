#pragma once

#include "monkey/Ledger.h"

namespace monkey {

// Looks at the game after each deed, and throws what it finds: an error line, a screen that has stopped answering, a loss.
class Watch {
public:
    Watch(Habitat& habitat, const rt::Value& memory) : habitat_(habitat), memory_(memory), ledger_(habitat, memory) {}

    void glance() { ledger_.followStarts(); } // in each frame
    void look(double now);                    // seconds in the foreground
    void readLog();
    void keep() { ledger_.keep(); } // in the memory, for the next run

    // The game has asked nothing of the player for suspiciously long. A key, a turn or a kill would only hide that.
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
