#include "level/dialogs/LevelNavigation.h"

#include "app/Display.h"
#include "app/Main.h"
#include "level/Game.h"
#include "level/hud/GamePanel.h"
#include "map/Map.h"
#include "server/Connection.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {

namespace {
constexpr int levelOpenDelayFrames = 60, mapOpenDelayFrames = 30; // in frames of 1/30 s
}

bool LevelNavigation::hasLife() {
    Map::updateLivesFromSave(); // a life may have regenerated during the level
    return Main::player.life > 0;
}

void LevelNavigation::spendLifeForLevel(OwnedCallback<> then) {
    // If the end of the previous level was not reported, this flag is still true, and startLevel() would do nothing.
    Connection::startLevelBeenCalled = false;
    Connection::startLevel(rt::Value::record(), std::move(then));
}

void LevelNavigation::openLevel(const rt::Value& level) {
    const int number = level["id"].integer();
    rt::Value record = Game::getLevelById(number);
    record.set("id", number);
    Display::switchScreen(Display::GAME_SCREEN,
                          {.delayFrames = levelOpenDelayFrames, .level = record, .amulets = rt::Value::record()});
    passFriendScoresToPanel(level);
}

void LevelNavigation::passFriendScoresToPanel(const rt::Value& level) {
    GamePanel::friendScores = level["top"].isList() ? level["top"] : rt::Value();
}

void LevelNavigation::openMap(std::function<void()> then) {
    const auto switchToMap = [then = std::move(then)] {
        Display::switchScreen(Display::MAP_SCREEN, {.delayFrames = mapOpenDelayFrames});
        if (then) then();
    };
    LevelLoadingPanel::getInstance().show(switchToMap, mapOpenDelayFrames);
}

} // namespace hollyfen
