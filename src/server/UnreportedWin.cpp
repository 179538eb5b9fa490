#include "server/UnreportedWin.h"

#include "data/Userlevels.h"
#include "quests/QuestManager.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {

constexpr const char *quests = "quests", *untold = "untold_win";

rt::Value recordIn(const rt::Value& save) { return save[std::string_view(UnreportedWin::RECORD)]; }

} // namespace

void UnreportedWin::setQuests(const rt::Value& counts) {
    const rt::Value save = Connection::load();
    rt::Value win = recordIn(save);
    // If the player has switched to another account, the current save does not contain the win.
    if (!win.isRecord()) return;
    win.set(quests, counts);
    Connection::save(save);
}

void UnreportedWin::countQuests(const std::string& network) {
    rt::Value save = Connection::load(network), win = recordIn(save);
    const rt::Value counts = win[std::string_view(quests)];
    if (!counts.isList()) return;
    win.remove(quests);
    if (!counts.empty()) save.set(QuestManager::WON, counts);
    Connection::save(save, network);
    if (network == PellSocApi::network()) QuestManager::instance().countWon();
}

void UnreportedWin::storeUnseenWin(rt::Value save) {
    const rt::Value win = recordIn(save);
    const int level = win["level"].integer();
    const bool isFirst =
        level == save["user"]["level"].integer() && Userlevels::getLevelById(level, save["levels"])["score"].integer() == 0;
    // After the player has seen the level's result, endGame() removes the member `quests` from the record of the win. So if this
    // member still exists, the player has not seen what the win has unlocked.
    if (isFirst && win.has(quests)) save.set(untold, level);
}

int UnreportedWin::takeUnseenWin() {
    rt::Value save = Connection::load();
    const int level = save[std::string_view(untold)].integer();
    if (save.remove(untold)) Connection::save(save);
    return level;
}

} // namespace hollyfen
