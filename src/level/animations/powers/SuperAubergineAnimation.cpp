#include "level/animations/powers/SuperAubergineAnimation.h"

#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/animations/powers/Lightning.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

namespace hollyfen {

namespace {
// Average number of milliseconds between the lightning strike on one quarter of the field and the strike on the next quarter.
constexpr int strikeIntervalMilliseconds = 200;
} // namespace

// Called when a super aubergine takes effect. Lightning strikes one quarter of the field after another.
void SuperAubergineAnimation::start() {
    double strikeDelay = 0;
    int quarterNumber = 0;
    for (const Positions& quarter : sortTargetsByQuarters()) {
        // Choose the time of the strike: the first quarter is struck after 0 to 200 ms, the second after 200 to 400 ms, and so
        // on. Use rt::gameplayRandom(), because this time also changes the duration of the turn. With the same random seed, a
        // turn must always take the same time.
        strikeDelay = strikeIntervalMilliseconds * (quarterNumber + rt::gameplayRandom().fraction());
        ++quarterNumber;

        // Plan the lightning from the aubergine to the pieces in this quarter, and show it at the chosen time.
        const auto lightning = rt::make<Lightning>(epicentre_.pos(), quarter);
        rt::timers().afterMilliseconds(strikeDelay, this, [this, lightning] { lightning->strike(fieldContainer_); });
    }

    // When the last lightning has disappeared, let the turn continue.
    const double lastStrikeDelay = strikeDelay;
    rt::timers().afterMilliseconds(lastStrikeDelay + Lightning::LIFE_TIME, this, [this] { reportCompletionAndShutDown(); });

    SoundManager::addPostSound(MSound::USE_SUPER_AUBERGINE);
}

// A super aubergine strikes many cells with lightning. Returns these cells in up to four groups, one for each quarter of the
// field. The aubergine is where the quarters meet.
std::vector<Positions> SuperAubergineAnimation::sortTargetsByQuarters() const {
    std::vector<Positions> quarters(4); // upper left, upper right, lower left, lower right
    for (const BubblePosition& at : *affectedCells_) {
        const std::size_t row = at.y >= epicentre_.y ? 1 : 0, column = at.x >= epicentre_.x ? 1 : 0;
        quarters[2 * row + column].push_back(at);
    }

    // Leave out the quarters without any target.
    std::erase_if(quarters, [](const Positions& quarter) { return quarter.empty(); });
    return quarters;
}

} // namespace hollyfen
