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

// The player has just won a level, and the save already contains a record of this win. Adds the quest progress from the level to
// the record.
void UnreportedWin::setQuestProgress(const rt::Value& progress) {
    rt::Value save = Connection::load(), win = winRecord(save);
    // If the player has switched to another account, the current save does not contain the win.
    if (!win.isRecord()) return;
    win.set(questProgressKey, progress);
    save.set(RECORD_KEY, win);
    Connection::save(save);
}

// The player has won a level. Moves the quest progress from the record of this win to the player's quests.
void UnreportedWin::applyQuestProgress(const std::string& network) {
    rt::Value save = Connection::load(network), win = winRecord(save);
    const rt::Value progress = win[std::string_view(questProgressKey)];
    if (!progress.isList()) return;
    // The record of the win will soon be deleted, but the quests may not be loaded yet. So store the progress where
    // `QuestManager` looks for it after it has loaded the quests.
    win.remove(questProgressKey);
    save.set(RECORD_KEY, win);
    if (!progress.empty()) save.set(QuestManager::WON_LEVEL_PROGRESS_KEY, progress);
    Connection::save(save, network);
    if (network == PellSocApi::network()) QuestManager::instance().applyWonLevelProgress();
}

// The game was closed after a win. If the player has not seen the level's result, notes this in `save`, which is the player's
// save itself and not a copy. The map then shows what the win has unlocked.
void UnreportedWin::storeLevelForMap(rt::Value save) {
    const rt::Value win = winRecord(save);
    const int level = win["level"].integer();
    // Only the first win of the highest level unlocks something.
    const bool isHighestLevel = level == save["user"]["level"].integer();
    const bool isFirstWin = Userlevels::getLevelById(level, save["levels"])["score"].integer() == 0;
    // `applyQuestProgress` removes this member as soon as the player has seen the level's result.
    const bool isResultUnseen = win.has(questProgressKey);
    if (isHighestLevel && isFirstWin && isResultUnseen) save.set(unseenWinKey, level);
}

int UnreportedWin::takeUnseenWinLevel() {
    rt::Value save = Connection::load();
    const int level = save[std::string_view(unseenWinKey)].integer();
    if (save.remove(unseenWinKey)) Connection::save(save);
    return level;
}

} // namespace hollyfen
