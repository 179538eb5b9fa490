#include "map/SaleBadge.h"

#include "base/GameUtils.h"
#include "base/lang/LangManager.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"
#include "runtime/display/Text.h"
#include "shop/BuySeedsPopupMobile.h"
#include "toolkit/containers/Container.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <cmath>

namespace hollyfen {
namespace {

constexpr double slideSeconds = 1;
constexpr double secondsBetweenUpdates = 0.2; // seconds; with 1 second, the countdown would sometimes skip a number
constexpr rt::Point sparklePosition{24, 28};

} // namespace

// This badge appears on the map while packs of gold are on sale. It is below the panel with the player's gold (`goldPanel`).
// `onGone` is called when the sale has ended and the badge has disappeared.
SaleBadge::SaleBadge(Container& goldPanel, std::function<void()> onGone)
    : goldPanel_(goldPanel), badge_(goldPanel.getChild<Container>("coins_saleBadge")), fullyVisibleY_(badge_.y()),
      titleWidth_(badge_.getChild<rt::Text>("tfSaleTitle").boxWidth()), onGone_(std::move(onGone)) {
    // Hide the badge until update() finds a sale. When the badge appears, it slides out from behind the rest of the panel.
    goldPanel_.setIndexOf(badge_, 0); // behind the other parts of the panel
    badge_.setVisible(false);

    // Update the badge five times per second. Use the game clock and not a timer: a timer would also create sparkles while the
    // game is in the background.
    rt::clock().everySeconds(secondsBetweenUpdates, this, [this] {
        update();
        showSparkles();
    });
}

// Adds the sparkles to the panel, not to the badge. Otherwise, the sparkles would make the badge higher and move the list of
// quests.
void SaleBadge::showSparkles() {
    if (!hasAppeared_) return;
    const bool isSkipped = rt::visualRandom().integerBelow(2) == 0; // show sparkles in every second update on average
    if (isSkipped) return;
    const rt::Point at = badge_.position() + sparklePosition;
    ParticleManager::createParticles(goldPanel_, ParticlesPreset::SEEDS_SALE_DUST, at.x, at.y);
}

double SaleBadge::visibleHeight() const { return badge_.isVisible() ? badge_.height() : 0; }

// This badge appears on the map while packs of gold are on sale. Called several times per second. Shows how long the sale still
// lasts, and lets the badge appear or disappear.
void SaleBadge::update() {
    const double secondsLeft = BuySeedsPopupMobile::saleSecondsLeft(); // 0 if there is no sale
    const bool isSaleOn = secondsLeft > 0;
    // Find out whether the sale has begun or ended since the last call.
    const bool hasBegun = isSaleOn && !hasAppeared_, hasEnded = !isSaleOn && hasAppeared_;
    hasAppeared_ = isSaleOn;

    showTimeLeft(secondsLeft);
    if (isSaleOn) badge_.setVisible(true);

    // At the beginning of the sale, the badge slides into view. At the end, it slides out again.
    if (hasBegun) slideIntoView();
    if (hasEnded && badge_.isVisible()) slideOutOfView();
}

// Called several times per second. Shows how long the sale still lasts. `secondsLeft`: infinite if the sale has no time limit
void SaleBadge::showTimeLeft(double secondsLeft) {
    auto &title = badge_.getChild<rt::Text>("tfSaleTitle"), &time = badge_.getChild<rt::Text>("tfSaleTime");
    title.setText(LangManager::get("action"));
    const bool hasTimeLimit = std::isfinite(secondsLeft);
    if (hasTimeLimit) {
        // Show the title on the left and the time on the right.
        title.setBoxSize(titleWidth_, title.boxHeight());
        time.setText(
            GameUtils::convertSecondsToTime(std::int64_t(secondsLeft), {.hours = true, .minutes = true, .seconds = true}));
    } else {
        // Show only the title. It also gets the space of the time.
        const double fullWidth = time.x() + time.boxWidth() - title.x();
        title.setBoxSize(fullWidth, title.boxHeight());
        time.setText("");
    }
}

void SaleBadge::slideIntoView() {
    rt::clock().removeTweens(&badge_);
    badge_.setY(goldPanel_.y()); // at first, the badge is hidden behind the panel's background
    rt::clock().tween(&badge_, slideSeconds, rt::Ease::OutBack).moveYTo(fullyVisibleY_);
}

void SaleBadge::slideOutOfView() {
    rt::clock().removeTweens(&badge_);
    rt::clock().tween(&badge_, slideSeconds, rt::Ease::InBack).moveYTo(goldPanel_.y()).onComplete(this, [this] {
        badge_.setVisible(false);
        badge_.setY(fullyVisibleY_);
        onGone_();
    });
}

} // namespace hollyfen
