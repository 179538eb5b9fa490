#include "map/Map.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "data/LocationList.h"
#include "level/Textures.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "server/Connection.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr int lastLevel = 15;      // the next ones are not made yet
constexpr int quietUntilMenu = 45; // frames after a window: the next may still be on its way

rt::TexturePtr pictureOf(int location) {
    const std::string name = Root3dAsset::TEXTURE_MAP_ + std::to_string(location);
    return textureOf(name, name);
}

} // namespace

void Map::redrawTextures() {
    if (location_) return;
    rt::TexturePtr picture = pictureOf(LocationList::getInstance().levelOfLocation(std::min(Main::player.level(), lastLevel)));
    location_ = add(rt::make<rt::Picture>(picture ? picture : pictureOf(1)));
    onResize();
    returns_ = true;
    quietFrames_ = quietUntilMenu; // nothing to wait for when the level's end was told before
    on(FRAME, this, &Map::returnToMenu);
}

void Map::unloadData() {
    off(FRAME, this);
    if (location_) location_->dispose();
    location_ = nullptr;
}

void Map::onResize(bool) {
    setPosition(0, 0);
    if (!location_ || Dim::mapScale == 0) return;
    const double width = Dim::W_S / Dim::mapScale, height = Dim::H_S / Dim::mapScale; // the zoom changes nothing yet
    location_->setScale(1);
    location_->setScale(std::max(width / location_->width(), height / location_->height()));
    location_->setPosition((width - location_->width()) / 2, height - location_->height());
}

// Not before the server, or the save, knows how the level has ended: the next one could not start.
void Map::returnToMenu() {
    const bool windows = !Dialog::createdDialogs().empty() || !Dialog::queue().empty() || NoMoreLivesDialog::existing();
    quietFrames_ = windows || Connection::startLevelBeenCalled ? 0 : quietFrames_ + 1;
    if (!returns_ || !Display::isMap() || quietFrames_ < quietUntilMenu) return;
    returns_ = false;
    Display::getInstance().initSplash();
}

void Map::creditLives() {
    const rt::Value user = Connection::load()["user"];
    Main::player.life = user["life"].integer();
    Main::player.setTimeLeftForNewLife(user["my_time"].integer());
}

void Map::showLevelInfo(const std::string& level, bool) {
    creditLives();
    if (Main::player.life >= 1) return startLevelInfo(level);
    LevelLoadingPanel::getInstance().hide();
    NoMoreLivesDialog::getInstance().showAndStart(level, NoMoreLivesDialog::MAP_LEVEL);
}

void Map::startLevelInfo(const std::string& level) {
    LevelInfoDialog::setLevelData(rt::Value::record({{"id", std::min(std::stoi(level), lastLevel)}}));
    const auto start = [] {
        Display::getInstance().startLoadingLevel();
        LevelInfoDialog::createAndShow();
    };
    if (LevelLoadingPanel::onScreen)
        start();
    else
        LevelLoadingPanel::getInstance().show(start);
}

} // namespace hollyfen
