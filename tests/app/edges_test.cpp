#include "minesweeper/MiniGameTest.h"
#include "play/PlayedLevel.h"
#include "toolkit/windows/LevelLoadingPanel.h"

using namespace hollyfen;

namespace {

struct WindowSizes : MiniGameTest {
    WindowSizes() {
        driver.options.renderMode = rt::Renderer::RenderMode::Offscreen;
        driver.resize(1920, 1080, 96); // 96 dpi, like a desktop monitor; the zoom of the map depends on this value
    }
    void expectNoGap(
        const std::string& screen, const std::function<void()>& go = [] {}) {
        constexpr rt::Color gap = 0xffff00ff; // no picture of the game contains this colour
        rt::stage().setBackgroundColor(gap & 0xffffff);
        for (const auto& [width, height] :
             {std::pair{1920, 1080}, {1920, 1200}, {1366, 768}, {1000, 700}, {600, 600}, {541, 963}, {1080, 1920}}) {
            driver.resize(width, height);
            driver.run(0.3);
            go();
            EXPECT_EQ(std::ranges::count(rt::stage().snapshot().readPixels(0, 0, width, height), gap), 0)
                << "the " << screen << " must cover the whole window of " << width << " x " << height << " pixels";
        }
    }
};

} // namespace

TEST_F(WindowSizes, EveryScreenFillsTheWindow) {
    startLoggedIn({.level = 12, .gold = 200});
    expectNoGap("menu");
    LevelLoadingPanel::getInstance().show();
    driver.run(1);
    expectNoGap("loading screen");
    LevelLoadingPanel::getInstance().hide();
    driver.run(2);
    goToMap();
    expectNoGap("lower end of the map", [] { Map::getInstance().mapGo(0, 0, true); });
    openLobby();
    startGame(knownMines);
    expectNoGap("mini-game");
    openLevelOnScreen(driver, levelRecord(5));
    driver.run(3);
    expectNoGap("level");
}
