#include "server/UnreportedWin.h"

#include "data/Userlevels.h"
#include "quests/QuestManager.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {

constexpr const char *questProgressKey = "quests", *unseenWinKey = "untold_win";

rt::Value winRecord(const rt::Value& save) { return save[std::string_view(UnreportedWin::RECORD_KEY)]; }

} // namespace

void UnreportedWin::setQuestProgress(const rt::Value& counts) {
    const rt::Value save = Connection::load();
    rt::Value win = winRecord(save);
    // If the player has switched to another account, the current save does not contain the win.
    if (!win.isRecord()) return;
    win.set(questProgressKey, counts);
    Connection::save(save);
}

void UnreportedWin::applyQuestProgress(const std::string& network) {
    rt::Value save = Connection::load(network), win = winRecord(save);
    const rt::Value counts = win[std::string_view(questProgressKey)];
    if (!counts.isList()) return;
    win.remove(questProgressKey);
    if (!counts.empty()) save.set(QuestManager::WON_LEVEL_PROGRESS_KEY, counts);
    Connection::save(save, network);
    if (network == PellSocApi::network()) QuestManager::instance().applyWonLevelProgress();
}

void UnreportedWin::storeUnseenWin(rt::Value save) {
    const rt::Value win = winRecord(save);
    const int level = win["level"].integer();
    const bool isFirst =
        level == save["user"]["level"].integer() && Userlevels::getLevelById(level, save["levels"])["score"].integer() == 0;
    // After the player has seen the level's result, endGame() removes the quest progress from the record of the win. So if this
    // progress still exists, the player has not seen what the win has unlocked.
    if (isFirst && win.has(questProgressKey)) save.set(unseenWinKey, level);
}

int UnreportedWin::takeUnseenWinLevel() {
    rt::Value save = Connection::load();
    const int level = save[std::string_view(unseenWinKey)].integer();
    if (save.remove(unseenWinKey)) Connection::save(save);
    return level;
}

} // namespace hollyfen
