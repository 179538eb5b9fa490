#pragma once

#include "level/BubbleLog.h"
#include "map/Map.h"
#include "play/PlayedLevel.h"
#include "play/WorldTest.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {

// Base class for tests that start on the map and press buttons in the dialogs before, during and after a level.
struct LevelDialogTest : WorldTest {
    LevelPlayer levelPlayer;
    // The results that the game has reported to the server. Each text contains the number of the level and a result code. For
    // example, "12 0" means that the player has won level 12. BubbleMain.h lists the result codes.
    std::vector<std::string> reportedResults;

    LevelDialogTest() {
        BubbleLog::logLineListener = [this](const std::string& line) {
            if (line.starts_with("report "))
                reportedResults.push_back(line.substr(7, line.find(' ', 7) - 7) + line.substr(line.rfind(' ')));
        };
    }
    ~LevelDialogTest() override { BubbleLog::logLineListener = nullptr; }

    void waitUntil(const std::function<bool()>& condition, const std::string& what) {
        for (int tenth = 0; tenth < 300 && !condition(); ++tenth) driver.run(0.1);
        if (!condition())
            throw std::runtime_error("timed out while waiting for " + what + ". Texts on the screen:\n" + driver.visibleTexts());
    }
    template <class Window>
    Window& waitForWindow() {
        waitUntil(
            [] {
                return Window::existingInstance() && Window::existingInstance()->currentState() == Dialog::SHOWED &&
                       !LevelLoadingPanel::shownWithoutCook && !LevelLoadingPanel::getInstance().isOnStage();
            },
            typeid(Window).name());
        return *Window::existingInstance();
    }
    template <class Window>
    void press(const std::string& button) {
        waitForWindow<Window>();
        driver.press(button);
    }
    void waitForMap() {
        waitUntil([] { return Display::isMap() && Map::getInstance().isInited && !LevelLoadingPanel::getInstance().isOnStage(); },
                  "the map");
    }
    void waitForLevel() {
        waitUntil(
            [this] {
                return levelPlayer.isOpen() && levelPlayer.level().canEscapeGame &&
                       levelPlayer.level().gameState != lastLevel_.lock();
            },
            "a level");
        lastLevel_ = levelPlayer.level().gameState;
    }
    void goToMap() {
        driver.press("btnPlay");
        waitForMap();
        driver.run(1);
    }
    bool showsText(const std::string& text) const { return driver.visibleTexts().find(text) != std::string::npos; }

private:
    std::weak_ptr<Game> lastLevel_;
};

} // namespace hollyfen
