#include "monkey/Sight.h"

#include "app/Display.h"
#include "app/HollyfenLauncherMobile.h"
#include "app/Main.h"
#include "level/balls/BaseBall.h"
#include "map/MapLevel.h"
#include "minesweeper/MinesweeperManager.h"
#include "notices/UrgentUpdateDialog.h"
#include "play/PlayedLevel.h"
#include "runtime/display/Stage.h"
#include "toolkit/Root3d.h"
#include "toolkit/WebBrowser.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/ErrorDialog.h"
#include "tutorial/HelperHF.h"

#include <fmt/ranges.h>

namespace monkey::sight {
namespace {

using namespace hollyfen;

void collectTouchTargets(const rt::DisplayObject& object, const std::string& above, std::vector<TouchTarget>& found) {
    if (!object.isVisible() || !object.isTouchable() || object.alpha() <= 0 || dynamic_cast<const BaseBall*>(&object)) return;
    const std::string& name = object.name();
    const std::string path = dynamic_cast<const Dialog*>(&object) ? drive::className(object)
                             : name.empty()                       ? above
                                                                  : above + "/" + name;
    if (object.hasListener(rt::DisplayObject::TOUCH) && &object != Root3d::instance) {
        if (const auto place = findTouchPoint(object)) {
            const auto* const level = dynamic_cast<const MapLevel*>(&object);
            if (!level)
                found.push_back({name.empty() ? path + "/" + drive::className(object) : path, *place,
                                 dynamic_cast<const Button*>(&object) != nullptr});
            else if (level->enabled)
                found.push_back({level->numberLevel() == Main::player.level() ? "next level" : "level " + name, *place, true});
        }
    }
    if (const auto* const sprite = dynamic_cast<const rt::Sprite*>(&object))
        for (const rt::DisplayObjectPtr& child : sprite->childList()) collectTouchTargets(*child, path, found);
}

} // namespace

bool isLoading() { return !Main::instance || HollyfenLauncherMobile::isLoading(); }

bool isPlayBlocked() { return ErrorDialog::isShown() || UrgentUpdateDialog::needUpdate; }

std::vector<std::string> windowNames() {
    constexpr const char* screens[] = {"menu", "map", "level", "mini-game"};
    if (isLoading()) return {"loading"};
    std::vector<std::string> names{screens[Display::getInstance().currentScreen()]};
    for (const auto& window : Dialog::createdDialogs()) names.push_back(drive::className(*window));
    if (HelperHF::onScreen) names.push_back("HelperHF");
    if (WebBrowser::onScreen) names.push_back("WebBrowser");
    if (ErrorDialog::isShown()) names.push_back("ErrorDialog");
    return names;
}

std::string windowNamesText() { return fmt::format("{}", fmt::join(windowNames(), " ")); }

bool canMakeMove() { return !isLoading() && Display::isGame() && Dialog::createdDialogs().empty() && LevelPlayer().isOpen(); }

bool canOpenMineCell() {
    return MinesweeperManager::activeGame() && Dialog::createdDialogs().empty() && !MinesweeperManager::engineisLockField();
}

rt::Point centreOfCell(int column, int row) {
    BubbleField& field = LevelPlayer().field();
    return field.toGlobal(field.cellAt(column, row).getCenterPoint());
}

std::optional<rt::Point> findTouchPoint(const rt::DisplayObject& object) {
    rt::Stage& stage = rt::stage();
    const rt::Rect area = object.boundsIn(stage).intersected({0, 0, double(stage.pixelWidth()), double(stage.pixelHeight())});
    if (area.empty()) return {};
    constexpr rt::Point shares[] = {{0.5, 0.5}, {0.25, 0.25}, {0.75, 0.75}, {0.25, 0.75}, {0.75, 0.25}};
    for (const rt::Point share : shares) {
        const rt::Point place{area.x + area.width * share.x, area.y + area.height * share.y};
        if (const rt::DisplayObject* const hit = stage.hitTest(place); hit && hit->isInside(object)) return place;
    }
    return {};
}

std::vector<TouchTarget> touchTargets() {
    std::vector<TouchTarget> found;
    for (const rt::DisplayObjectPtr& layer : rt::stage().childList()) collectTouchTargets(*layer, {}, found);
    return found;
}

} // namespace monkey::sight
