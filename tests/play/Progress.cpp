#include "play/Progress.h"

#include "base/SharedManager.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Json.h"
#include "runtime/store/DataStores.h"
#include "runtime/store/Files.h"
#include "server/Connection.h"

#include <cmath>

namespace hollyfen {
namespace {

using rt::Value;

constexpr const char* guestSaveStore = "as/no"; // where the game stores the save of a player without a login
constexpr int levelOfMapLesson = 2, levelOfQuestLesson = 16, beyondAllLevels = 1000;
constexpr std::pair<const char*, const char*> boosterLessons[] = {{"2", "pickInGameHintWasShown"},
                                                                  {"3", "locustInGameHintWasShown"},
                                                                  {"4", "plusOneInGameHintWasShown"},
                                                                  {"5", "catInGameHintWasShown"}};

Value embeddedJson(const std::string& file) {
    return rt::json::parse(rt::programFiles().read("data/" + file).value_or("")).value_or(Value());
}

// Marks the lessons of all levels below `level` as seen. The class HelperHF reads these marks, so their names must be the same
// there.
void markLessonsSeenBelow(const std::string& playerId, int level) {
    Value seen = rt::dataStores().open("Helper" + playerId), cookies = rt::dataStores().open(SharedManager::KEY_COOKIES);
    for (int won = 1; won < level; ++won) seen.set(std::to_string(won) + "_t_", true);
    const Value boosters = embeddedJson("boosters.json");
    for (const auto& [id, lesson] : boosterLessons)
        if (boosters[std::string_view(id)]["need"].integer() < level) seen.set(lesson, true);
    if (level > levelOfMapLesson) cookies.set("tutorMap", true);
    if (level > levelOfQuestLesson) cookies.set("qst_", true);
    rt::dataStores().flush();
}

} // namespace

void storeGuestProgress(int level, int gold) {
    const Value fresh = Connection::createNewSave(), levels = embeddedJson("levels.json");
    Value save = rt::dataStores().open(guestSaveStore);
    save.clear();
    for (const auto& [name, value] : fresh.members()) save.set(name, value);
    save.set("timestamp", std::ceil(rt::wallClock()));
    save["user"].set("level", level);
    save["user"].set("coins", gold);
    for (int won = 1; won < level; ++won) {
        const int stars = 3 - (won - 1) % 3; // level 1 gets three stars, level 2 two, level 3 one, level 4 three, and so on
        const int score = levels[std::to_string(won)]["scoreTargets"][std::size_t(stars - 1)].integer(100);
        save["levels"].push(Value::record({{"level_id", won}, {"score", score}}));
    }
    storeLessonsSeen(guestPlayerId, level);
}

void storeLessonsSeen(const std::string& playerId, int level) {
    if (level > 1) {
        const std::string prefix = playerId == guestPlayerId ? "no" : playerId;
        rt::dataStores().open(SharedManager::KEY_COOKIES).set(prefix + "_firstRunComplete", true);
    }
    markLessonsSeenBelow(playerId, level);
}

void storeAllLessonsSeen(const std::string& playerId) { markLessonsSeenBelow(playerId, beyondAllLevels); }

void storeLastNetwork(const std::string& network) {
    rt::dataStores().open(SharedManager::KEY_LAST_SN_CONNECT).set("sn", network);
    rt::dataStores().flush();
}

} // namespace hollyfen
