#include "minesweeper/dialogs/MinerWinGame.h"

#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "base/sound/SoundManager.h"
#include "level/dialogs/SocialButtons.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "runtime/data/Utf8.h"
#include "social/WallPostImageType.h"

namespace hollyfen {

void MinerWinGame::fillLayout() {
    setTextOf("header", LangManager::get("cherry_boom_complite"));
    setTextOf("desc_text", LangManager::get("text_win_cherry_boom"));
    SocialButtons::setUpShareButton(*this, "share_button", "button_share"_text, [this] { onShare(); });
}

void MinerWinGame::onShow() {
    Dialog::onShow();
    SoundManager::doSilenceMusic();
    SoundManager::playSound(MSound::MINER_WIN);
}

void MinerWinGame::onShare() {
    if (isClosingOrClosed() || !SocialButtons::ensureFriendsReachable(*this, "share_button")) return;
    const std::string difficulty = LangManager::get(MinesweeperManager::getTitleKey(MinesweeperManager::getComplexity()));
    SocialButtons::post(*this, {LangManager::getText("post_win_cherry_boom", rt::utf8::lower(difficulty)),
                                &WallPostImageType::WINESWEEPER_WIN, "minerWin"});
}

void MinerWinGame::onHideCompleteHandler() {
    SoundManager::doLoudMusic();
    Dialog::onHideCompleteHandler();
    MinerDialog::reopen();
}

} // namespace hollyfen
