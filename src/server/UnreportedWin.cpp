#include "server/UnreportedWin.h"

#include "data/Userlevels.h"
#include "quests/QuestManager.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {

constexpr const char *questProgressKey = "quests", *unseenWinKey = "untold_win";

rt::Value winRecord(const rt::Value& save) { return save[std::string_view(UnreportedWin::RECORD_KEY)]; }

// The quest progress stays in the record of the win until the player has seen the level's result. `applyQuestProgress` then
// removes it.
bool hasPlayerSeenResult(const rt::Value& win) { return !win.has(questProgressKey); }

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

// The player has won a level on the social network `network`. The save contains a record of this win, with the progress that the
// level has brought for the player's quests. Hands this progress over to the quests.
void UnreportedWin::applyQuestProgress(const std::string& network) {
    rt::Value save = Connection::load(network), win = winRecord(save); // `win` is a part of `save`, not a copy
    const rt::Value progress = win[std::string_view(questProgressKey)];
    if (!progress.isList()) return; // the quests have already got the progress

    // Move the progress to the place in the save where the quests look for it each time they are loaded.
    win.remove(questProgressKey);
    if (!progress.empty()) save.set(QuestManager::WON_LEVEL_PROGRESS_KEY, progress);
    Connection::save(save, network);

    // If the quests are already loaded, they must look for the progress now. Only the current network's quests can be loaded.
    const bool isCurrentNetwork = network == PellSocApi::network();
    if (isCurrentNetwork) QuestManager::instance().applyWonLevelProgress();
}

// The game was closed after a win, and the player may not know yet what the win has unlocked. Stores the number of the won level
// in the player's save. The map then shows what is new.
void UnreportedWin::storeLevelForMap(rt::Value& save) {
    const rt::Value win = winRecord(save);
    if (hasPlayerSeenResult(win)) return; // the dialog with the result has also shown what is new
    // Only the first win of the highest level unlocks something.
    const int level = win["level"].integer();
    const bool isHighestLevel = level == save["user"]["level"].integer();
    // `save["levels"]` does not contain the new win yet. So a score in this list comes from an earlier win.
    const bool wasWonBefore = Userlevels::getLevelById(level, save["levels"])["score"].integer() != 0;
    if (isHighestLevel && !wasWonBefore) save.set(unseenWinKey, level);
}

int UnreportedWin::takeUnseenWinLevel() {
    rt::Value save = Connection::load();
    const int level = save[std::string_view(unseenWinKey)].integer();
    if (save.remove(unseenWinKey)) Connection::save(save);
    return level;
}

} // namespace hollyfen
