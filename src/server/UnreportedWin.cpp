#include "server/UnreportedWin.h"

#include "data/Userlevels.h"
#include "quests/QuestManager.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {

constexpr const char *questProgressKey = "quests", *unseenWinKey = "untold_win";

rt::Value winRecord(const rt::Value& save) { return save[std::string_view(UnreportedWin::KEY_IN_SAVE)]; }
// As soon as the player has seen the level's result, `applyQuestProgress` removes the quest progress from the record of the win.
bool hasPlayerSeenResult(const rt::Value& win) { return !win.has(questProgressKey); }

} // namespace

// Called when the player has just won a level. The save already contains a record of this win. Adds what the player has done for
// their quests in this level to the record. Nothing is lost then if the game is closed before the win is reported to the server.
void UnreportedWin::setQuestProgress(const rt::Value& progress) {
    const rt::Value save = Connection::load();
    rt::Value win = winRecord(save); // a part of the save, not a copy
    if (!win.isRecord()) return;     // the player has switched to another account, whose save does not contain this win

    win.set(questProgressKey, progress);
    Connection::save(save); // writes the save to the disk
}

// Called when a won level has ended, or at the next start if the game was closed before that. Hands over to the player's quests
// what the player has done for them in this level. `network`: the social network on which the player has won the level.
void UnreportedWin::applyQuestProgress(const std::string& network) {
    // The save contains a record of the win. Read the progress from it.
    rt::Value save = Connection::load(network);
    const rt::Value progress = winRecord(save)[std::string_view(questProgressKey)];
    if (!progress.isList()) return; // the progress was already moved

    // Move the progress to the place in the save where the quests look for it when they are loaded.
    winRecord(save).remove(questProgressKey);
    if (!progress.empty()) save.set(QuestManager::PENDING_PROGRESS_KEY, progress);
    Connection::save(save, network);

    // Also update the loaded quests, which belong to the current social network.
    const bool isCurrentNetwork = network == PellSocApi::network();
    if (isCurrentNetwork) QuestManager::instance().applyPendingProgress();
}

// The player has won a level, but the game was closed directly after the win. So the player may not know yet what the win has
// unlocked. Stores the number of the won level in the save. The map then shows what is new.
void UnreportedWin::storeWonLevel(rt::Value& save) {
    const rt::Value win = winRecord(save);
    if (hasPlayerSeenResult(win)) return;

    // Only the first win of the player's highest level unlocks something. The list "levels" does not contain the new win yet.
    const int wonLevel = win["level"].integer(), highestLevel = save["user"]["level"].integer();
    const bool isFirstWin = Userlevels::getLevelById(wonLevel, save["levels"])["score"].integer() == 0;
    if (wonLevel == highestLevel && isFirstWin) save.set(unseenWinKey, wonLevel);
}

int UnreportedWin::takeWonLevel() {
    rt::Value save = Connection::load();
    const int level = save[std::string_view(unseenWinKey)].integer();
    if (save.remove(unseenWinKey)) Connection::save(save);
    return level;
}

} // namespace hollyfen
