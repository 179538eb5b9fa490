#include "minesweeper/dialogs/MinerCherryExplode.h"

#include "base/lang/LangManager.h"
#include "base/sound/SoundManager.h"
#include "minesweeper/MinerManager.h"

namespace hollyfen {

void MinerCherryExplode::showLastChance(OwnedCallback<> onContinue, OwnedCallback<> onEnd) {
    MinerCherryExplode& window = instance();
    window.onContinue_ = std::move(onContinue);
    window.onEnd_ = std::move(onEnd);
    window.show();
}

void MinerCherryExplode::fillLayout() {
    setTextOf("header", LangManager::get("title_cherry_explosion"));
    connectPlayButtons("play_btn", "buy_button");
    onPress("tomap_button", LangManager::get("on_map_text"), [this] {
        MinerManager::isGoToMap = true;
        onCloseTriggeredHandler();
    });
}

void MinerCherryExplode::updateOfferText(bool free) {
    getChild("tomap_button").setVisible(!free);
    setTextOf("desc_txt", (free ? LangManager::get("text_cherry_explosion_1") + "\n" : "") + freeGamesText(free));
}

void MinerCherryExplode::onShow() {
    Dialog::onShow();
    SoundManager::playMusicOnce(MSound::MINER_LOOSE);
}

void MinerCherryExplode::play() {
    onContinue_();
    hide();
}

void MinerCherryExplode::onCloseTriggeredHandler() {
    if (isClosingOrClosed()) return;
    onEnd_();
    hide();
}

} // namespace hollyfen
