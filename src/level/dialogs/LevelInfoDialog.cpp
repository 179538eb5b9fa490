#include "level/dialogs/LevelInfoDialog.h"

#include "app/Display.h"
#include "app/Main.h"
#include "data/Game.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "map/Map.h"
#include "server/Connection.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

int keptLevel = 1; // a new player's first level starts without this window

void enterLevel() {
    rt::Value level = Game::getLevelById(keptLevel);
    level.set("id", keptLevel);
    Display::switchScreen(Display::GAME_SCREEN, {.timeout = 60, .level = level, .amulets = rt::Value::record()});
}

} // namespace

void LevelInfoDialog::setLevelData(const rt::Value& level) { keptLevel = level["id"].integer(); }

void LevelInfoDialog::createAndShow() {
    if (LevelLoadingPanel::onScreen) return restartLevel();
    LevelLoadingPanel::getInstance().show(&restartLevel);
}

void LevelInfoDialog::restartLevel() {
    Map::creditLives();
    if (Main::player.life < 1) {
        NoMoreLivesDialog::getInstance().showAndStart(std::to_string(keptLevel), NoMoreLivesDialog::GAME);
        if (!Display::isMap()) Display::switchScreen(Display::MAP_SCREEN);
        return;
    }
    Connection::startLevelBeenCalled = false;
    Connection::startLevel(rt::Value::record(), &enterLevel);
}

} // namespace hollyfen
