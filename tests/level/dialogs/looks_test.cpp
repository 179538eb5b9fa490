#include "level/dialogs/LevelDialogTest.h"

#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "play/Gallery.h"
#include "play/Readable.h"
#include "runtime/data/Json.h"
#include "social/PellSocApi.h"
#include "toolkit/buttons/Button.h"

using namespace hollyfen;

namespace {

// Opens each dialog that belongs to a level, in portrait and in landscape. To save screenshots of the dialogs, set the
// environment variable HOLLYFEN_SHOTS to a folder.
struct LevelWindowLayout : LevelDialogTest, testing::WithParamInterface<const char*> {
    const char* const screenshotFolder = std::getenv("HOLLYFEN_SHOTS");

    LevelWindowLayout() {
        if (screenshotFolder) driver.options.renderMode = rt::Renderer::RenderMode::Offscreen;
        driver.options.width = 540, driver.options.height = 960;
    }
    void checkAllWindows(
        const std::string& who, const std::function<void()>& expectMore = [] {}) {
        goToMap();
        for (const auto& [name, open, needsFriends] : gallery::levelWindows()) {
            if (needsFriends && PellSocApi::isNO()) continue;
            SCOPED_TRACE(name);
            open();
            waitUntil([] { return Dialog::currentWindow() && Dialog::currentWindow()->currentState() == Dialog::SHOWED; }, name);
            for (int turn = 0; turn < 2; ++turn) {
                if (turn) driver.resize(Dim::pixelHeight, Dim::pixelWidth);
                driver.run(1.2);
                expectReadable(*Dialog::currentWindow());
                expectMore();
                if (screenshotFolder)
                    driver.saveScreenshot(
                        fmt::format("{}/{}-{}-{}.png", screenshotFolder, who, Dim::isPortrait() ? "port" : "land", name));
            }
            Dialog::currentWindow()->destruct();
        }
    }
};

} // namespace

TEST_P(LevelWindowLayout, EveryWindowFitsInPortraitAndLandscape) {
    startLoggedIn({.level = 17, .gold = 120});
    LangManager::load(GetParam());
    checkAllWindows(GetParam());
}

INSTANTIATE_TEST_SUITE_P(Languages, LevelWindowLayout, testing::ValuesIn(LangManager::ALL));

using LevelWindowsForGuests = LevelWindowLayout;

TEST_F(LevelWindowsForGuests, HideFriendsWhenLoginIsUnavailable) {
    driver.fakeDevice.socialNetwork->isSupported = false;
    startAsGuest(17, 120);
    checkAllWindows("guest", [this] {
        for (const char* const word : {"INVITE", "CONNECT", "BOAST", "FRIEND", "friend", "ASK", "No network"})
            EXPECT_FALSE(showsText(word)) << word;
        const Dialog& window = *Dialog::currentWindow();
        if (const auto* const list = dynamic_cast<const rt::Sprite*>(window.findChild("top_holder"))) {
            EXPECT_EQ(window.dialogBounds().width, window.Dialog::dialogBounds().width);
            EXPECT_EQ(window.dialogBounds().height, window.Dialog::dialogBounds().height);
            EXPECT_EQ(list->childCount(), 0);
        }
    });
}

using TopFriendsList = LevelDialogTest;

TEST_F(TopFriendsList, IgnoresConnectionChangesWhileLevelDialogIsOpen) {
    startLoggedIn({.level = 17});
    goToMap();
    driver.resize(1920, 1080);
    const auto setOnline = [this](bool on) {
        driver.setNetwork(on ? rt::NetworkAccess::Loopback : rt::NetworkAccess::Off);
        driver.run(12);
    };
    for (const bool online : {true, false}) {
        SCOPED_TRACE(online ? "the internet connection is lost" : "the internet connection returns");
        setOnline(online);
        LevelInfoDialog::getInstance().showLevelInfo(levelRecord(12));
        const LevelInfoDialog& window = waitForWindow<LevelInfoDialog>();
        driver.run(1);
        for (int turn = 0; turn < 3; ++turn) {
            const rt::Point middle = window.localToOther(window.Dialog::dialogBounds().centre(), rt::stage());
            const rt::Point aside = middle - rt::Point{Dim::pixelWidth / 2.0, Dim::pixelHeight / 2.0};
            EXPECT_EQ(driver.find("topFriends") != nullptr, online) << "after " << turn << " rotations of the screen";
            EXPECT_EQ(aside.length() > 100, online) << "after " << turn << " rotations of the screen";
            if (turn == 0) setOnline(!online);
            driver.resize(Dim::pixelHeight, Dim::pixelWidth);
            driver.run(1);
        }
        driver.press("close_button");
        driver.run(1);
    }
}

using ShareButtons = LevelDialogTest;

TEST_F(ShareButtons, EachWindowSharesItsOwnPicture) {
    world.serverSettings()["analytics"]["partner"].set("test", world.url("/collect/partner/test"));
    startLoggedIn({.level = 17});
    goToMap();
    const auto open = [this](std::string_view name) {
        std::ranges::find(gallery::levelWindows(), name, &gallery::Window::name)->open();
        driver.run(1.5);
    };
    const auto boasts = [this] {
        std::string outcomes;
        for (const world::Request& request : world.requests("partner"))
            if (request.query["type"] == "level_win_boast") outcomes += request.query["add"];
        return outcomes;
    };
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
        driver.fakeDevice.socialNetwork->calls.clear();
        open(window);
        driver.press(button);
        driver.run(8); // long enough for the loading panel that appears after the results of a boss level
        std::string posted, heard;
        for (const auto& [function, arguments] : driver.fakeDevice.socialNetwork->calls)
            if (function == "showFeedDialog") posted += rt::json::write(arguments);
        for (const world::Request& request : world.requests("partner"))
            if (request.query["event"] == "post") heard += request.query["type"];
        EXPECT_NE(posted.find(std::string(picture) + ".png"), std::string::npos) << posted;
        EXPECT_EQ(posted.find('{'), std::string::npos) << posted;
        EXPECT_EQ(heard, counted);
        EXPECT_EQ(boasts(), window == "results" ? "1" : "");
    }
    driver.fakeDevice.socialNetwork->presetResults.set("showFeedDialog", "cancel");
    open("results");
    driver.press("btnShare");
    driver.run(45);
    EXPECT_EQ(boasts(), "000")
        << "the game must report the result 0 three times: for the boss, for the beaten friend, and for the cancelled post";
}
