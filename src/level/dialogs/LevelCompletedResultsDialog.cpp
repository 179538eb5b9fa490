#include "level/dialogs/LevelCompletedResultsDialog.h"

#include "analytics/PellStatistics.h"
#include "app/Main.h"
#include "base/PivotPoint.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "base/sound/SoundManager.h"
#include "level/EndGameDialogManager.h"
#include "level/Game.h"
#include "level/dialogs/SocialButtons.h"
#include "level/dialogs/Wording.h"
#include "map/Map.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/Login.h"
#include "social/WallPostImageType.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

namespace {

constexpr int maxStars = 3;
constexpr double starGrowSeconds = 0.3, starStartScale = 0.8, starStartAlpha = 0.5;
// After the last star has appeared, the dialog waits at least this many milliseconds before it calls `onComplete`, which reports
// the win to the class Connection.
constexpr double delayAfterLastStar = 200;
constexpr int millisecondsPerFrame = 30; // approximate; TimeoutUtil counts delays in frames
constexpr int firstLevelWithShareButton = 10;

} // namespace

void LevelCompletedResultsDialog::showAtEnd(int, std::shared_ptr<Game> record) {
    game_ = std::move(record);
    score_ = game_->score;
    starCount_ = Map::getStar(score_, game_->scoreTargets);
    WheelOfFortuneManager::instance().checkWinLevel();
    show();
}

// Fills the dialog with the results of a won level. Called before the dialog appears, and again when the screen was rotated. The
// stars appear later.
void LevelCompletedResultsDialog::fillLayout() {
    // Write the score.
    setTextOf("completed_text", LangManager::get("finish_lvl_text"));
    setTextOf("scoreText", LangManager::get("label_score"));
    setTextOf("scoreCountText", pointsText(score_));

    // Show either a button that tells the player's friends about the win, or a button that closes the dialog. Both are at the
    // same place.
    const bool hasShareButton = Main::player.level() >= firstLevelWithShareButton && Login::isPossible();
    onPress("btnShare", LangManager::get("button_say"), [this] { onShare(); }).setVisible(hasShareButton);
    const auto close = [this] { onCloseTriggeredHandler(); };
    onPress("btnContinue", LangManager::get("button_continue_2"), close).setVisible(!hasShareButton);

    // A layout can also contain another button that closes the dialog. At present, no layout does.
    if (hasChild("next_button")) onPress("next_button", LangManager::get("button_continue_2"), close);
}

// -- Stars

void LevelCompletedResultsDialog::beforeShow() {
    for (int i = 1; i <= maxStars; ++i) {
        rt::DisplayObject* const picture = star(i);
        if (!picture) continue;
        PivotPoint::center(*picture);
        picture->setVisible(false);
    }
}

void LevelCompletedResultsDialog::onShowCompleteHandler() {
    startRevealingStars();
    if (const auto reportWin = std::exchange(onComplete, nullptr)) reportWinAfterStarAnimation(reportWin);
    TopFriendsDialog::onShowCompleteHandler();
}

// This dialog shows the results of a won level, and its stars appear one after the other. Calls `reportWin` after the last star,
// even if the player has closed the dialog by then.
void LevelCompletedResultsDialog::reportWinAfterStarAnimation(const std::function<void()>& reportWin) {
    const auto reportAndStartTutorial = [reportWin, level = game_->level] {
        reportWin(); // also unlocks the next level

        // After the first level, a tutorial on the map shows the player how to continue. Start it now if the map is visible. If
        // this dialog still covers the map, the dialog starts the tutorial when it closes.
        const bool isMapVisible = !hasAnyDialog();
        if (isMapVisible) EndGameDialogManager::showMapTutorialAfterFirstWin(level);
    };

    // For example, the delay for three stars is 4 x 250 + 200 = 1200 ms. The timer has a permanent owner, so it also fires if
    // this dialog no longer exists.
    const double delay = SHOW_STAR_INTERVAL * (starCount_ + 1) + delayAfterLastStar;
    rt::timers().afterMilliseconds(delay, rt::permanentCallbackOwner(), reportAndStartTutorial);
}

// Shows the first star immediately, and the others one after the other.
void LevelCompletedResultsDialog::startRevealingStars() {
    for (int i = 1; i < maxStars; ++i)
        TimeoutUtil::callAfterFrames(this, i * SHOW_STAR_INTERVAL / millisecondsPerFrame, [this] { revealNextStar(); });
    nextStar_ = 1;
    revealStar();
}

void LevelCompletedResultsDialog::revealNextStar() {
    if (!onScreen()) return;
    // Called for the place of the third star. The score is sent to the device's game service even if the player has only two
    // stars.
    if (nextStar_ == maxStars) MobileNetworkingManager::submitScore(nextStar_);
    if (nextStar_ <= starCount_) revealStar();
}

// The earned stars appear one after the other. Shows the next star, with an animation, sparks and a sound.
void LevelCompletedResultsDialog::revealStar() {
    rt::DisplayObject* const picture = star(nextStar_);
    if (!picture) return;

    // Let the star grow to its normal size and fade in.
    const double finalScale = picture->scaleX();
    picture->setVisible(true);
    picture->setScale(starStartScale * finalScale);
    picture->setAlpha(starStartAlpha);
    rt::clock().tween(picture, starGrowSeconds, rt::Ease::OutBack).scaleTo(finalScale).alphaTo(1);

    // Show sparks at the star. They are in front of everything except the close button, which is the topmost child.
    rt::Sprite& holder = *picture->parent();
    const auto sparks = rt::make<rt::Sprite>();
    sparks->setPosition(picture->x(), picture->y());
    sparks->setTouchable(false);
    const int topmostChild = holder.childCount() - 1;
    holder.addAt(sparks, topmostChild);
    ParticleManager::createParticles(*sparks, ParticlesPreset::GET_PROGRESS_STAR_IN_RESULT);
    ParticleManager::createParticles(*sparks, ParticlesPreset::PROGRESS_STAR_RESULT_MIST);

    SoundManager::playSound(MSound::GET_STAR_IN_DIALOG);
    ++nextStar_; // the next call shows the next star
}

// Shows all earned stars at once, without an animation.
void LevelCompletedResultsDialog::showEarnedStars() {
    for (int i = 1; i <= starCount_; ++i)
        if (rt::DisplayObject* const picture = star(i)) picture->setVisible(true);
}

void LevelCompletedResultsDialog::onResize() {
    TopFriendsDialog::onResize(); // may build the window again, with hidden stars
    if (currentState() == SHOWED) showEarnedStars();
}

TopFriendsDialog::TopFriendsData LevelCompletedResultsDialog::topFriendsData() const { return {game_->level, score_}; }

// -- Sharing

// Called when the player presses the button that tells their friends about the won level.
void LevelCompletedResultsDialog::onShare() {
    // A guest must log in to a social network first. In this case, ensureFriendsReachable() replaces the pressed button with a
    // connect button, and returns false.
    if (!NetworkChecker::getInstance().networkAvailable() || !SocialButtons::ensureFriendsReachable(*this, "btnShare")) return;

    // Write for example "Level 7: a harvest of 110% and one star!". The score is a percentage: the collected part of the level's
    // targets, plus a bonus.
    const std::string harvest = std::to_string(score_) + "%";
    const std::string message =
        LangManager::getText("posting_i_have_harvest_" + std::to_string(starCount_), harvest, game_->level);

    // Post the text with a picture, and close the dialog.
    SocialButtons::post(*this, {message, WallPostImageType::ofLevelWithStars(starCount_), "levelComplete", game_->level});
}

// -- Closing

void LevelCompletedResultsDialog::hide() {
    if (isClosingOrClosed()) return;
    TopFriendsDialog::hide();
    if (isClosingOrClosed() && game_) Main::player.setCurrentLevel(game_->level);
}

// Called when the dialog with the results of a won level has closed.
void LevelCompletedResultsDialog::onHideCompleteHandler() {
    const auto self = sharedPointer<LevelCompletedResultsDialog>(); // keeps this object alive until the end of this function

    // Usually, the win is reported after the last star has appeared. If the player closed the dialog while it was still sliding
    // in, report the win now.
    if (const auto reportWin = std::exchange(onComplete, nullptr)) reportWin();
    Dialog::onHideCompleteHandler();
    if (!game_) return;

    // After the first level, start the tutorial about the map.
    EndGameDialogManager::showMapTutorialAfterFirstWin(game_->level);

    // Report the win to the statistics, which follow the player through the first levels.
    constexpr int won = 1; // the value 0 is sent when a level starts
    PellStatistics::trackFirstLevels(game_->level, won, "_win");
}

} // namespace hollyfen
