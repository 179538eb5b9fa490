#include "level/animations/powers/SuperAubergineAnimation.h"

#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/animations/powers/Lightning.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <array>

namespace hollyfen {

namespace {
// Average number of milliseconds between the lightning strike on one quarter of the field and the strike on the next quarter.
constexpr int strikeIntervalMilliseconds = 200;
} // namespace

void SuperAubergineAnimation::start() {
    double delay = 0;
    int number = 0;
    for (const Positions& quarter : sortTargetsByQuarters()) {
        // The duration of a turn must be the same for the same random seed. So use the random numbers of rt::gameplayRandom(),
        // not those of rt::visualRandom().
        delay = strikeIntervalMilliseconds * (number++ + rt::gameplayRandom().fraction());
        const auto lightning = rt::make<Lightning>(epicentre_.pos(), quarter);
        rt::timers().afterMilliseconds(delay, this, [this, lightning] { lightning->strike(fieldContainer_); });
    }
    rt::timers().afterMilliseconds(delay + Lightning::LIFE_TIME, this, [this] { sendCompleteAndRelease(); });
    SoundManager::addPostSound(MSound::USE_SUPER_AUBERGINE);
}

std::vector<Positions> SuperAubergineAnimation::sortTargetsByQuarters() const {
    std::array<Positions, 4> quarters;
    for (const BubblePosition& at : *affectedCells_)
        quarters[std::size_t(2 * (at.y >= epicentre_.y) + (at.x >= epicentre_.x))].push_back(at);
    std::vector<Positions> filled(quarters.begin(), quarters.end());
    std::erase_if(filled, [](const Positions& quarter) { return quarter.empty(); });
    return filled;
}

} // namespace hollyfen
