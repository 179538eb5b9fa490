#include "drive/Gallery.h"

#include "base/Dim.h"
#include "drive/Console.h"
#include "runtime/display/Picture.h"
#include "toolkit/Root3d.h"
#include "toolkit/WebBrowser.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>

namespace drive {

using namespace hollyfen;

namespace {

// Closes everything that the previous gallery page has opened.
void closeWindows() {
    if (WebBrowser::webView) WebBrowser::close();
    for (const auto& windows : {Dialog::queue(), Dialog::createdDialogs()})
        for (const auto& window : windows) window->destruct();
    NotificationToaster::getInstance().dispose();
    LevelLoadingPanel::getInstance().hideWithoutCook(LevelLoadingPanel::discardSuperImmortal);
    if (LevelLoadingPanel::onScreen) LevelLoadingPanel::getInstance().hide();
}

// Starts the game and waits until the menu is shown and the loading screen has faded out.
void startGame(Driver& driver) {
    if (!driver.isRunning()) driver.start();
    constexpr int timeout = 60; // seconds of game time
    for (int i = 0; i < timeout && !(Root3d::instance && Dim::autoOrient && !LevelLoadingPanel::onScreen); ++i) driver.run(1);
    if (!Root3d::instance) throw ActionError("the game has not finished loading");
}

} // namespace

std::string openGallery(Driver& driver, const std::string& page) {
    std::vector<GalleryPage> pages;
    for (const auto& more : {widgetPages(), effectPages()}) pages.insert(pages.end(), more.begin(), more.end());
    const auto wanted = std::ranges::find(pages, page, &GalleryPage::name);
    if (wanted == pages.end()) {
        std::string list;
        for (const GalleryPage& each : pages) list += fmt::format("{:<10}{}\n", each.name, each.description);
        if (!page.empty()) throw ActionError("the gallery has no page " + page);
        return list;
    }
    static rt::SpritePtr last;
    if (last) closeWindows();
    startGame(driver);
    if (last) last->dispose();
    rt::Sprite& game = Root3d::instance->gameContainer();
    last = game.add(rt::make<rt::Sprite>());
    last->setName("gallery");
    last->setScale(Dim::guiScale);
    last->add(rt::make<rt::Quad>(5000, 5000, 0x8bbf5a));
    game.add(Dialog::layer());
    wanted->open(*last);
    return {};
}

} // namespace drive
