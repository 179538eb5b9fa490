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

// Lightning strikes one quarter of the field after another.
void SuperAubergineAnimation::start() {
    double strikeDelay = 0;
    int quarterNumber = 0;
    for (const Positions& quarter : sortTargetsByQuarters()) {
        // The duration of a turn must be the same for the same random seed. So use the random numbers of rt::gameplayRandom(),
        // not those of rt::visualRandom().
        strikeDelay = strikeIntervalMilliseconds * (quarterNumber + rt::gameplayRandom().fraction());
        ++quarterNumber;
        const auto lightning = rt::make<Lightning>(epicentre_.pos(), quarter);
        rt::timers().afterMilliseconds(strikeDelay, this, [this, lightning] { lightning->strike(fieldContainer_); });
    }
    const double lastStrikeDelay = strikeDelay;
    rt::timers().afterMilliseconds(lastStrikeDelay + Lightning::LIFE_TIME, this, [this] { sendCompleteAndRelease(); });
    SoundManager::addPostSound(MSound::USE_SUPER_AUBERGINE);
}

std::vector<Positions> SuperAubergineAnimation::sortTargetsByQuarters() const {
    std::vector<Positions> quarters(4); // upper left, upper right, lower left, lower right
    for (const BubblePosition& at : *affectedCells_) {
        const std::size_t row = at.y >= epicentre_.y ? 1 : 0, column = at.x >= epicentre_.x ? 1 : 0;
        quarters[2 * row + column].push_back(at);
    }
    std::erase_if(quarters, [](const Positions& quarter) { return quarter.empty(); });
    return quarters;
}

} // namespace hollyfen
