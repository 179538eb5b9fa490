#include "src/GameTest.h"

#include "lang/LangManager.h"
#include "play/PlayedLevel.h"
#include "ui/panels/SettingsPanelMobile.h"
#include "utils/SoundManager.h"

#include <algorithm>

using namespace hollyfen;

namespace {

struct MenuTest : GameTest {
    void press(const char* name, double seconds = 1) {
        driver.press(name);
        driver.run(seconds);
    }
    bool isOpen() const { return Main::settingsPanelInstance->panelShown && Main::settingsPanelInstance->visible(); }
    bool reads(const char* text) const { return driver.texts().find(text) != std::string::npos; }
    template <class Condition>
    bool waitFor(Condition holds, int seconds = 20) {
        for (; seconds > 0 && !holds(); --seconds) driver.run(1);
        return holds();
    }
};

} // namespace

TEST_F(MenuTest, SettingsWorkAtOnceAndSurviveARestart) {
    start();
    press("btnSettings");
    for (const char* const button : {"btnMusic", "btnSound", "btnLang"}) press(button);
    EXPECT_TRUE(isOpen());
    EXPECT_FALSE(SoundManager::isMusicEnabled());
    EXPECT_FALSE(SoundManager::isSoundEnabled());
    EXPECT_TRUE(reads("SPIELEN"));
    driver.quit();

    start();
    EXPECT_FALSE(SoundManager::isMusicEnabled());
    EXPECT_FALSE(SoundManager::isSoundEnabled());
    EXPECT_TRUE(reads("SPIELEN"));
}

TEST_F(MenuTest, TheSettingsCloseWhereverATouchEndsOutside) {
    start();
    press("btnSettings");
    EXPECT_TRUE(isOpen());
    press("btnSettings");
    EXPECT_FALSE(isOpen()) << "the touch closes them, and the button must not open them again";
    press("btnSettings");
    driver.tap({100, 300});
    driver.run(1);
    EXPECT_FALSE(isOpen());
}

TEST_F(MenuTest, ALevelThatIsLeftCostsALifeAndCanBePlayedAgain) {
    start();
    press("btnPlay", 7);
    ASSERT_TRUE(Display::isGame());
    EXPECT_EQ(Main::player.life, 4);
    driver.key("back");
    driver.run(2);
    press("btnCancel", 3);
    press("ok_button", 7); // try again
    ASSERT_TRUE(Display::isGame());
    EXPECT_EQ(Main::player.life, 3);
    driver.key("back");
    driver.run(2);
    press("btnCancel", 3);
    press("close_button", 5);
    EXPECT_TRUE(Display::isMenu());
}
