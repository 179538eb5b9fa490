#include "map/SaleBadge.h"

#include "base/GameUtils.h"
#include "base/lang/LangManager.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"
#include "shop/BuySeedsPopupMobile.h"
#include "toolkit/containers/Container.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <algorithm>

namespace hollyfen {
namespace {

using Bank = BuySeedsPopupMobile;

constexpr double slideSeconds = 1;
constexpr double sparkleEvery = 200; // milliseconds
constexpr rt::Point sparklePlace{24, 28};

} // namespace

SaleBadge::SaleBadge(Container& goldPanel, std::function<void()> onGone)
    : panel_(goldPanel), badge_(goldPanel.getChild<Container>("coins_saleBadge")), restingY_(badge_.y()),
      onGone_(std::move(onGone)) {
    panel_.setIndexOf(badge_, 0);
    rt::timers().every(sparkleEvery, this, [this] { sparkle(); });
}

// In the panel: the badge's own height tells the quests where to stand.
void SaleBadge::sparkle() {
    if (!counting_ || rt::looks().below(2) == 0) return;
    const rt::Point at = badge_.position() + sparklePlace;
    ParticleManager::createParticles(panel_, ParticlesPreset::SEEDS_SALE_DUST, at.x, at.y);
}

double SaleBadge::shownHeight() const { return badge_.visible() ? badge_.height() : 0; }

void SaleBadge::update() {
    if (GameUtils::isEmptyObject(Bank::stock)) {
        badge_.setVisible(false);
        hasComeOut_ = false;
        rt::timers().cancel(counting_);
        return;
    }
    badge_.setTextOf("tfSaleTitle", LangManager::get("action"));
    badge_.setVisible(true);
    if (!std::exchange(hasComeOut_, true)) comeOut();
    if (const double stopped = std::exchange(stoppedAt_, 0))
        Bank::setBiggestActionTimeSec(Bank::biggestActionTimeSec() - std::max(0, int(rt::wallClock() - stopped)));
    if (!counting_) counting_ = rt::timers().every(1000, this, [this] { tick(); });
    showTime();
}

void SaleBadge::comeOut() {
    rt::clock().removeTweens(&badge_);
    badge_.setY(panel_.y()); // as near to the top within the panel as that is on the screen: behind its plate
    rt::clock().tween(&badge_, slideSeconds, rt::Ease::OutBack).y(restingY_);
}

void SaleBadge::tick() {
    Bank::setBiggestActionTimeSec(Bank::biggestActionTimeSec() - 1);
    for (const rt::Value before = Bank::actionTime.copy(); const auto& [product, left] : before.members())
        Bank::actionTime.set(product, left.number() - 1);
    showTime();
}

void SaleBadge::showTime() {
    const int left = Bank::biggestActionTimeSec();
    badge_.setTextOf("tfSaleTime", GameUtils::convertSecondsToTime(left, false, true, true, true));
    if (left >= 1) return;
    stopCounting();
    Bank::clearStock();
    hasComeOut_ = false;
    rt::clock().removeTweens(&badge_);
    rt::clock().tween(&badge_, slideSeconds, rt::Ease::InBack).y(panel_.y()).onComplete(this, [this] {
        badge_.setVisible(false);
        badge_.setY(restingY_);
        onGone_();
    });
}

void SaleBadge::stopCounting() {
    if (counting_) stoppedAt_ = rt::wallClock();
    rt::timers().cancel(counting_);
}

} // namespace hollyfen
