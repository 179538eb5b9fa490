#include "games/bubble/animations/SuperAubergineAnimation.h"

#include "data/Random.h"
#include "games/bubble/BubbleField.h"
#include "games/bubble/animations/Lightning.h"
#include "modules/MSound.h"
#include "utils/SoundManager.h"

#include <array>

namespace hollyfen {

namespace {
constexpr int showInterval = 200; // milliseconds; each quarter strikes at some moment of its own interval
}

void SuperAubergineAnimation::start() {
    double delay = 0;
    int number = 0;
    for (const Positions& quarter : sortTargetsByQuarters()) {
        delay =
            showInterval * (number++ + rt::rules().unit()); // not a mere sight: a level's time runs on until the last has struck
        const auto lightning = rt::make<Lightning>(_epicentre.pos(), quarter);
        rt::timers().after(delay, this, [this, lightning] { lightning->strike(_fieldContainer); });
    }
    rt::timers().after(delay + Lightning::LIFE_TIME, this, [this] { completeAndLeave(); });
    SoundManager::addPostSound(MSound::USE_SUPER_AUBERGINE);
}

std::vector<Positions> SuperAubergineAnimation::sortTargetsByQuarters() const {
    std::array<Positions, 4> quarters;
    for (const BubblePosition& at : *_affectedCells)
        quarters[std::size_t(2 * (at.y >= _epicentre.y) + (at.x >= _epicentre.x))].push_back(at);
    std::vector<Positions> filled(quarters.begin(), quarters.end());
    std::erase_if(filled, [](const Positions& quarter) { return quarter.empty(); });
    return filled;
}

} // namespace hollyfen
