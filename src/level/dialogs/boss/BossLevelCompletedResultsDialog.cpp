#include "level/dialogs/boss/BossLevelCompletedResultsDialog.h"

#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "level/EndGameDialogManager.h"
#include "level/Game.h"
#include "level/dialogs/SocialButtons.h"
#include "level/dialogs/Wording.h"
#include "social/WallPostImageType.h"

namespace hollyfen {

namespace {
constexpr int firstLevelWithShareButton = 11;
constexpr double winReportDelay = 300; // time between the opening of the dialog and the report of the win
} // namespace

void BossLevelCompletedResultsDialog::showAtEnd(int endCode, const std::shared_ptr<Game>& record) {
    Log::add("[BossLevelCompletedResultsDialog] showAtEnd ::", endCode);
    level_ = record->level;
    score_ = record->score;
    show();
}

// This dialog appears when the player has defeated a boss. Writes its texts and connects its button.
void BossLevelCompletedResultsDialog::fillLayout() {
    setTextOf("healder_text", levelTitle(level_));
    setTextOf("title_text", LangManager::get("boss_dead"));
    setTextOf("score_text", LangManager::get("label_score"));
    setTextOf("scoreCountText", pointsText(score_));

    // In higher levels, the button tells the player's friends about the win. In lower levels, it only closes the dialog.
    if (level_ >= firstLevelWithShareButton)
        SocialButtons::setUpShareButton(*this, "btnShare", "button_share"_text, [this] { onShare(); });
    else
        SocialButtons::setUpContinueButton(*this, "btnShare");
}

void BossLevelCompletedResultsDialog::onShowCompleteHandler() {
    // Every win must be reported, even if this dialog no longer exists. So the owner of the timer is
    // rt::permanentCallbackOwner().
    if (const auto reportWin = std::exchange(onComplete, nullptr))
        rt::timers().afterMilliseconds(winReportDelay, rt::permanentCallbackOwner(), reportWin);
    TopFriendsDialog::onShowCompleteHandler();
}

void BossLevelCompletedResultsDialog::onShare() {
    if (isClosingOrClosed() || !SocialButtons::ensureFriendsReachable(*this, "btnShare")) return;
    SocialButtons::post(*this, {LangManager::getText("posting_boss_complete", level_), &WallPostImageType::LEVEL_COMPLETE_BOSS,
                                "bossComplete", level_});
}

void BossLevelCompletedResultsDialog::onHideCompleteHandler() {
    // If the player closed the dialog while it was sliding in, the win has not been reported yet.
    if (const auto reportWin = std::exchange(onComplete, nullptr)) reportWin();
    Dialog::onHideCompleteHandler();
    EndGameDialogManager::showSpinnerUntilResponse();
}

} // namespace hollyfen
