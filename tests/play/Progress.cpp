#include "play/Progress.h"

#include "base/SharedManager.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Json.h"
#include "runtime/store/Files.h"
#include "runtime/store/Stores.h"
#include "server/Connection.h"

#include <cmath>

namespace hollyfen {
namespace {

using rt::Value;

constexpr int levelOfMapLesson = 2, levelOfQuestLesson = 16, beyondAllLevels = 1000;
constexpr std::pair<const char*, const char*> boosterLessons[] = {{"2", "pickInGameHintWasShown"},
                                                                  {"3", "locustInGameHintWasShown"},
                                                                  {"4", "plusOneInGameHintWasShown"},
                                                                  {"5", "catInGameHintWasShown"}};

Value embeddedJson(const std::string& file) {
    return rt::json::parse(rt::programFiles().read("data/" + file).value_or("")).value_or(Value());
}

void markLessonsSeenBelow(const std::string& playerId, int level) {
    Value seen = rt::stores().open("Helper" + playerId), cookies = rt::stores().open(SharedManager::KEY_COOKIES);
    for (int won = 1; won < level; ++won) seen.set(std::to_string(won) + "_t_", true);
    const Value boosters = embeddedJson("boosters.json");
    for (const auto& [id, lesson] : boosterLessons)
        if (boosters[std::string_view(id)]["need"].integer() < level) seen.set(lesson, true);
    if (level > levelOfMapLesson) cookies.set("tutorMap", true);
    if (level > levelOfQuestLesson) cookies.set("qst_", true);
    rt::stores().flush();
}

} // namespace

void storeGuestProgress(int level, int gold) {
    const Value fresh = Connection::createNewSave(), levels = embeddedJson("levels.json");
    Value save = rt::stores().open("as/no");
    save.clear();
    for (const auto& [name, value] : fresh.members()) save.set(name, value);
    save.set("timestamp", std::ceil(rt::wallClock()));
    save["user"].set("level", level);
    save["user"].set("coins", gold);
    // Level 1 gets three stars, level 2 two stars, level 3 one star, level 4 three stars, and so on.
    for (int won = 1; won < level; ++won) {
        const int score = levels[std::to_string(won)]["scoreTargets"][std::size_t(2 - (won - 1) % 3)].integer(100);
        save["levels"].push(Value::record({{"level_id", won}, {"score", score}}));
    }
    storeLessonsSeen("1", level);
}

void storeLessonsSeen(const std::string& playerId, int level) {
    if (level > 1)
        rt::stores().open(SharedManager::KEY_COOKIES).set((playerId == "1" ? "no" : playerId) + "_firstRunComplete", true);
    markLessonsSeenBelow(playerId, level);
}

void storeAllLessonsSeen(const std::string& playerId) { markLessonsSeenBelow(playerId, beyondAllLevels); }

void storeLastNetwork(const std::string& network) {
    rt::stores().open(SharedManager::KEY_LAST_SN_CONNECT).set("sn", network);
    rt::stores().flush();
}

} // namespace hollyfen
