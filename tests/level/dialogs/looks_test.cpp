#include "level/dialogs/AroundALevel.h"

#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "data/ShopListItems.h"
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
#include "play/Readable.h"
#include "runtime/data/Json.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "toolkit/buttons/Button.h"

using namespace hollyfen;

namespace {

std::shared_ptr<Game> played(int level) {
    const auto record = std::make_shared<Game>(rt::Value::record({{"level", levelRecord(level)}}));
    record->score = levelRecord(level)["scoreTargets"][1].integer() + 1; // two stars
    return record;
}
rt::Value numbered(int level) { return rt::Value::record({{"id", level}}); }
const SocApiUserPtr& aFriend(std::size_t index = 0) { return FriendsManager::instance().appFriends().at(index); }

std::shared_ptr<FriendData> scorer(std::size_t index, int score) {
    const auto data = std::make_shared<FriendData>(*aFriend(index));
    data->currentLevelScore = score;
    return data;
}

const struct {
    const char* name;
    void (*open)();
    bool needsFriends = false;
} windows[] = {
    {"info", [] { LevelInfoDialog::getInstance().showLevelInfo(numbered(4)); }},
    {"timed", [] { StartLevelOnTime::getInstance().show(); }},
    {"boss", [] { BossIntroDialog::getInstance().startNewGame(numbered(10)); }},
    {"damage", SelectBossDamage::showSelectBossDamage},
    {"results", [] { LevelCompletedResultsDialog::getInstance().showAtEnd(0, played(12)); }},
    {"boss-results", [] { BossLevelCompletedResultsDialog::getInstance().showAtEnd(0, played(15)); }},
    {"beat-level",
     [] {
         BubbleMain::friendMaxScoreOnCurrentLevel = scorer(0, 180);
         BubbleMain::friendBeforeTheTopCurrentLevel = scorer(1, 120);
         BeatFriendOnLevelDialog::showBeat(played(12));
     },
     true},
    {"beat-map", [] { BeatFriendOnMapDialog::showBeat(aFriend()); }, true},
    {"episode", [] { EpisodeCompletedDialog::getInstance().show(); }},
    {"booster",
     [] { BoosterUnlockedDialog::showBooster(ShopListItems::getInstance().getBoosterById(ShopListItems::BOOST_PICK)); }},
    {"gifts",
     [] {
         BoosterUnlockedDialog::showAdLinkGift(
             *rt::json::parse(R"([{"type":"coins","count":50},{"type":"booster","id":5,"count":2}])"));
     }},
    {"chance", [] { LevelFailedLastChanceDialog::getInstance().showResults(BubbleMain::END_GAME_LOSE_MOVE, played(12)); }},
    {"cherry", [] { LevelFailedLastChanceDialog::getInstance().showResults(BubbleMain::END_GAME_CHERRY_BOOM, played(12)); }},
    {"boss-chance",
     [] { BossLevelFailedLastChanceDialog::getInstance().showResults(BubbleMain::END_GAME_CHERRY_BOOM, played(10)); }},
    {"pack", [] { PackLevelFailedLastChanceDialog::getInstance().showResults(BubbleMain::END_GAME_LOSE_MOVE, played(12), 50); }},
    {"no-move", [] { NoMoreCombinationsBossDialog::getInstance().showResults(); }},
    {"retry",
     [] {
         RetryLevelDialog::getInstance().level = 12;
         RetryLevelDialog::getInstance().show();
     }},
    {"boss-lost",
     [] {
         BossLooseDialog::getInstance().game = played(10);
         BossLooseDialog::getInstance().show();
     }},
    {"quit", [] { QuitLevelDialog::getInstance().show(); }},
    {"quit-amulet", [] { QuitLevelWithAmuletDialog::getInstance().show(); }},
    {"lives",
     [] {
         Main::player.life = 0;
         NoMoreLivesDialog::getInstance().show();
     }},
    {"help", [] { HelpJammedFriend::getInstance().showHelp(Game::ON_QUEST, aFriend()->network_id); }, true},
};

// With HOLLYFEN_SHOTS=FOLDER it leaves a picture of each there.
struct WindowLooks : AroundALevel, testing::WithParamInterface<const char*> {
    const char* const folder = std::getenv("HOLLYFEN_SHOTS");

    WindowLooks() {
        if (folder) driver.options.mode = rt::Renderer::Mode::Offscreen;
        driver.options.width = 540, driver.options.height = 960;
    }
    void lookAtAll(
        const std::string& who, const std::function<void()>& expectMore = [] {}) {
        goToMap();
        for (const auto& [name, open, needsFriends] : windows) {
            if (needsFriends && PellSocApi::isNO()) continue;
            SCOPED_TRACE(name);
            open();
            await([] { return Dialog::current() && Dialog::current()->currentState() == Dialog::SHOWED; }, name);
            for (int turn = 0; turn < 2; ++turn) {
                if (turn) driver.resize(Dim::H, Dim::W);
                driver.run(1.2);
                expectReadable(*Dialog::current());
                expectMore();
                if (folder) driver.shot(fmt::format("{}/{}-{}-{}.png", folder, who, Dim::isPortrait() ? "port" : "land", name));
            }
            Dialog::current()->destruct();
        }
    }
};

} // namespace

TEST_P(WindowLooks, EveryWindowFitsBothOrientations) {
    startLoggedIn({.level = 17, .gold = 120});
    LangManager::load(GetParam());
    lookAtAll(GetParam());
}

INSTANTIATE_TEST_SUITE_P(Languages, WindowLooks, testing::Values("en", "de", "ru", "fr", "es", "pt", "it"));

using GuestLooks = WindowLooks;

TEST_F(GuestLooks, NoWindowSpeaksOfFriendsOrKeepsRoomForThemWhereNobodyCanLogIn) {
    driver.devices.social->present = false;
    startAsGuest(17, 120);
    lookAtAll("guest", [this] {
        for (const char* const word : {"INVITE", "CONNECT", "BOAST", "FRIEND", "friend", "ASK", "No network"})
            EXPECT_FALSE(says(word)) << word;
        const Dialog& window = *Dialog::current();
        if (const auto* const list = dynamic_cast<const rt::Sprite*>(window.child("top_holder"))) {
            EXPECT_EQ(window.dialogBounds().width, window.Dialog::dialogBounds().width);
            EXPECT_EQ(window.dialogBounds().height, window.Dialog::dialogBounds().height);
            EXPECT_EQ(list->childCount(), 0);
        }
    });
}

using Boasts = AroundALevel;

TEST_F(Boasts, EachWindowPostsItsOwnPictureAndTheStatisticsHearItsName) {
    world.servers()["analytics"]["partner"].set("test", world.url("/collect/partner/test"));
    startLoggedIn({.level = 17});
    goToMap();
    const struct {
        std::string_view window;
        const char *button, *picture, *counted;
    } cases[] = {{"results", "btnShare", "level_complete_2", "level_complete"},
                 {"boss-results", "btnShare", "lose_level_boss", "level_complete"},
                 {"beat-level", "share_button", "overtake_friend", "beat_friend_score"},
                 {"beat-map", "btnShare", "beat_friend_score", ""},
                 {"booster", "ok_button", "open_booster_pick", ""},
                 {"episode", "play_button", "complete_location_1", "complete_location_1"}};
    for (const auto& [window, button, picture, counted] : cases) {
        SCOPED_TRACE(window);
        world.forgetRequests();
        driver.devices.social->calls.clear();
        std::ranges::find_if(windows, [name = window](const auto& each) { return each.name == name; })->open();
        driver.run(1.5);
        driver.press(button);
        driver.run(8); // a spinner follows the boss's results
        std::string posted, heard;
        for (const auto& [function, arguments] : driver.devices.social->calls)
            if (function == "showFeedDialog") posted += rt::json::write(arguments);
        for (const world::Request& request : world.requests("partner"))
            if (request.query["event"] == "post") heard += request.query["type"];
        EXPECT_NE(posted.find(std::string(picture) + ".png"), std::string::npos) << posted;
        EXPECT_EQ(posted.find('{'), std::string::npos) << posted;
        EXPECT_EQ(heard, counted);
    }
}
