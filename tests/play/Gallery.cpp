#include "play/Gallery.h"

#include "app/Main.h"
#include "data/ShopListItems.h"
#include "level/BubbleMain.h"
#include "level/EndGameDialogManager.h"
#include "level/dialogs/BeatFriendOnLevelDialog.h"
#include "level/dialogs/BeatFriendOnMapDialog.h"
#include "level/dialogs/BoosterUnlockedDialog.h"
#include "level/dialogs/EpisodeCompletedDialog.h"
#include "level/dialogs/HelpJammedFriend.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelFailedLastChanceDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "level/dialogs/PackLevelFailedLastChanceDialog.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/dialogs/QuitLevelWithAmuletDialog.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "level/dialogs/StartLevelOnTime.h"
#include "level/dialogs/boss/BossIntroDialog.h"
#include "level/dialogs/boss/BossLevelCompletedResultsDialog.h"
#include "level/dialogs/boss/BossLevelFailedLastChanceDialog.h"
#include "level/dialogs/boss/BossLooseDialog.h"
#include "level/dialogs/boss/NoMoreCombinationsBossDialog.h"
#include "level/dialogs/boss/SelectBossDamage.h"
#include "map/RoadBlockDialog.h"
#include "map/RoadBlockDialogFriend.h"
#include "minesweeper/dialogs/MinerCherryExplode.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "minesweeper/dialogs/MinerHelpDialog.h"
#include "minesweeper/dialogs/MinerQuitDialog.h"
#include "minesweeper/dialogs/MinerRules.h"
#include "minesweeper/dialogs/MinerTopListWinner.h"
#include "minesweeper/dialogs/MinerWinGame.h"
#include "notices/CompetitionDialog.h"
#include "notices/PopupFbConnection.h"
#include "notices/PushSettingDialogMobile.h"
#include "notices/RateDialog.h"
#include "notices/SeeYouDialog.h"
#include "notices/SyncDialog.h"
#include "play/PlayedLevel.h"
#include "quests/QuestManager.h"
#include "quests/views/QuestDialog.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "shop/BuySeedsPopup.h"
#include "shop/PurchaseProofPopUp.h"
#include "shop/ReturnGoldPopup.h"
#include "shop/ShopDialog.h"
#include "shop/wheel/WheelDialog.h"
#include "shop/wheel/WheelOfFortunePopup.h"
#include "social/FriendsManager.h"
#include "social/mail/FacebookPublishActionsPermissionDialog.h"
#include "social/mail/FacebookUserFriendsPermissionDialog.h"
#include "social/mail/GiftContentDialog.h"
#include "social/mail/InviteRequestDialogMobile.h"
#include "social/mail/MailDialog.h"
#include "social/mail/SendAskLifeRequestDialog.h"
#include "social/mail/SendOpenLocationRequestDialog.h"
#include "toolkit/windows/CustomPopup.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/MessageDialog.h"

namespace hollyfen::gallery {
namespace {

std::shared_ptr<Game> createWonGame(int level) {
    const auto record = std::make_shared<Game>(rt::Value::record({{"level", levelRecord(level)}}));
    record->score = levelRecord(level)["scoreTargets"][1].integer() + 1; // two stars
    return record;
}
rt::Value levelRecordWithId(int level) { return rt::Value::record({{"id", level}}); }
const SocApiUserPtr& aFriend(std::size_t index = 0) { return FriendsManager::instance().appFriends().at(index); }

std::shared_ptr<FriendData> createFriendWithScore(std::size_t index, int score) {
    const auto data = std::make_shared<FriendData>(*aFriend(index));
    data->currentLevelScore = score;
    return data;
}

template <class Shown>
void show() {
    Shown::getInstance().show();
}

constexpr bool needsFriends = true; // for the member of Window with this name

} // namespace

std::span<const Window> levelWindows() {
    static constexpr Window windows[] = {
        {"info", [] { LevelInfoDialog::getInstance().showLevelInfo(levelRecordWithId(4)); }},
        {"timed", show<StartLevelOnTime>},
        {"boss", [] { BossIntroDialog::getInstance().startNewGame(levelRecordWithId(10)); }},
        {"damage", SelectBossDamage::showSelectBossDamage},
        {"results", [] { LevelCompletedResultsDialog::getInstance().showAtEnd(0, createWonGame(12)); }},
        {"boss-results", [] { BossLevelCompletedResultsDialog::getInstance().showAtEnd(0, createWonGame(15)); }},
        {"beat-level",
         [] {
             BubbleMain::friendMaxScoreOnCurrentLevel = createFriendWithScore(0, 180);
             BubbleMain::friendBeforeTheTopCurrentLevel = createFriendWithScore(1, 120);
             BeatFriendOnLevelDialog::showBeat(createWonGame(12));
         },
         needsFriends},
        {"beat-map", [] { BeatFriendOnMapDialog::showBeat(aFriend()); }, needsFriends},
        {"episode", show<EpisodeCompletedDialog>},
        {"booster",
         [] { BoosterUnlockedDialog::showBooster(ShopListItems::getInstance().getBoosterById(ShopListItems::BOOST_PICK)); }},
        {"gifts",
         [] {
             BoosterUnlockedDialog::showAdLinkGift(
                 *rt::json::parse(R"([{"type":"coins","count":50},{"type":"booster","id":5,"count":2}])"));
         }},
        {"chance",
         [] { LevelFailedLastChanceDialog::getInstance().showResults(BubbleMain::END_GAME_LOSE_MOVE, createWonGame(12)); }},
        {"cherry",
         [] { LevelFailedLastChanceDialog::getInstance().showResults(BubbleMain::END_GAME_CHERRY_BOOM, createWonGame(12)); }},
        {"boss-chance",
         [] { BossLevelFailedLastChanceDialog::getInstance().showResults(BubbleMain::END_GAME_CHERRY_BOOM, createWonGame(10)); }},
        {"pack",
         [] {
             PackLevelFailedLastChanceDialog::getInstance().showResults(BubbleMain::END_GAME_LOSE_MOVE, createWonGame(12), 50);
         }},
        {"no-move",
         [] {
             // Set a result of the level, because the game reports the result to the server when the player closes the window.
             EndGameDialogManager::setEndGameData(createWonGame(10), BubbleMain::END_GAME_NO_POSSIBLES, false);
             NoMoreCombinationsBossDialog::getInstance().showResults();
         }},
        {"retry",
         [] {
             RetryLevelDialog::getInstance().level = 12;
             RetryLevelDialog::getInstance().show();
         }},
        {"boss-lost",
         [] {
             BossLooseDialog::getInstance().game = createWonGame(10);
             BossLooseDialog::getInstance().show();
         }},
        {"quit", show<QuitLevelDialog>},
        {"quit-amulet", show<QuitLevelWithAmuletDialog>},
        {"lives",
         [] {
             Main::player.life = 0;
             NoMoreLivesDialog::getInstance().show();
         }},
        {"help", [] { HelpJammedFriend::getInstance().showHelp(Game::ON_QUEST, aFriend()->network_id); }, needsFriends},
    };
    return windows;
}

std::span<const Window> noticeWindows() {
    static constexpr Window windows[] = {
        {"mail", show<MailDialog>},
        {"ask", show<SendAskLifeRequestDialog>},
        {"gate", show<SendOpenLocationRequestDialog>},
        {"invite", show<InviteRequestDialogMobile>},
        {"publish", show<FacebookPublishActionsPermissionDialog>},
        {"friends", show<FacebookUserFriendsPermissionDialog>},
        {"login", show<PopupFbConnection>},
        {"push", show<PushSettingDialogMobile>},
        {"rate", show<RateDialog>},
        {"mine-prize",
         [] {
             MinerTopListWinner::setPrize(rt::Value::record({{"place", 1}, {"count", 500}}));
             show<MinerTopListWinner>();
         }},
        {"competition",
         [] {
             // The game opens the dialog by itself when there is a new invitation.
             CompetitionDialog::setParam(rt::Value::record({{"time", 1}, {"text", "Who grows the biggest pumpkin?"}}));
         }},
    };
    return windows;
}

std::span<const Window> otherWindows() {
    static constexpr Window windows[] = {
        {"shop", show<ShopDialog>},
        {"bank", show<BuySeedsPopup>},
        {"proof",
         [] {
             PurchaseProofPopUp::getInstance().askToBuy(*ShopListItems::getInstance().getBoosterById(ShopListItems::BOOST_PICK),
                                                        {});
         }},
        {"skip",
         [] {
             PurchaseProofPopUp::getInstance().buyQuest({3, 20, "quest_dialog_cat"}, {});
         }},
        {"refund",
         [] {
             Connection::refundMoneyAmount = 40;
             show<ReturnGoldPopup>();
         }},
        {"wheel", [] { WheelDialog::getInstance().addToShow(); }},
        {"prize",
         [] {
             WheelOfFortunePopup::getInstance().showPrize({0, "seeds", 25});
         }},
        {"gift", [] { rt::make<GiftContentDialog>(*rt::json::parse(R"({"content": {"seeds": 250, "life": 1}})"))->show(); }},
        {"quest", [] { QuestDialog::showQuest(QuestManager::instance().active_quests().at(0)); }},
        {"road-block", [] { RoadBlockDialog::getInstance().initAndShow(rt::Value::list()); }},
        {"road-open", show<RoadBlockDialogFriend>},
        {"saves",
         [] {
             SyncDialog::getInstance().initDeviceInfo1(17, 4, 120, "0");
             SyncDialog::getInstance().initDeviceInfo2(42, 11, 1250, "1");
             show<SyncDialog>();
         }},
        {"message", [] { MessageDialog::getInstance().showMessage("Hollyfen", "The pumpkins are ripe."); }},
        {"pop-up", [] { CustomPopup::getInstance().showMessage("The pumpkins are ripe."); }},
        {"exit", show<SeeYouDialog>},
        {"lobby",
         [] {
             Connection::getTopMinerGame([] {
                 LevelLoadingPanel::getInstance().hideWithoutCook();
                 show<MinerDialog>();
             });
         }},
    };
    return windows;
}

std::span<const Window> miniGameWindows() {
    static constexpr Window windows[] = {
        {"rules", MinerRules::showInGame},
        {"mine-quit", show<MinerQuitDialog>},
        {"mine-help", [] { MinerHelpDialog::showLastChance({}, {}); }},
        {"mine-lost", [] { MinerCherryExplode::showLastChance({}, {}); }},
        {"mine-won", show<MinerWinGame>},
    };
    return windows;
}

} // namespace hollyfen::gallery
