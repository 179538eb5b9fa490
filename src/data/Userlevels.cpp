#include "data/Userlevels.h"

#include "app/Main.h"
#include "level/Game.h"
#include "map/Map.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"

namespace hollyfen {

namespace {

rt::Value passedLevels = rt::Value::list();

// Adds an entry for the level to `list`, and returns this entry.
rt::Value addEntry(rt::Value& list, int number) {
    const rt::Value entry = rt::Value::record({{"level_id", number}});
    list.push(entry);
    return entry;
}

} // namespace

void Userlevels::setLevels(const rt::Value& list) { passedLevels = list.isList() ? list : rt::Value::list(); }

const rt::Value& Userlevels::list() { return passedLevels; }

rt::Value Userlevels::getLevelById(int number) { return getLevelById(number, passedLevels); }

// Searches a list for the entry of a level. An entry contains for example the player's best score. Returns an absent value if the
// list contains no entry for this level.
rt::Value Userlevels::getLevelById(int number, const rt::Value& list) {
    for (const rt::Value& entry : list.items())
        if (entry["level_id"].integer(-1) == number) return entry;
    return {};
}

int Userlevels::starsOfLevel(int number) {
    const int score = getLevelById(number)["score"].integer();
    if (score == 0) return 0;
    const rt::Value scoreTargets = Game::getLevelById(number)["scoreTargets"];
    std::vector<int> targets;
    for (const rt::Value& target : scoreTargets.items()) targets.push_back(target.integer());
    return Map::getStar(score, targets);
}

void Userlevels::saveLevelRecord(int number, int score) {
    const bool isFirstWin = !getLevelById(number).exists();
    const bool isNextLevel = number == Main::player.level() + 1;
    if (isFirstWin && isNextLevel) Main::player.setLevel(number);
    saveLevelRecord(number, score, passedLevels);
}

void Userlevels::saveLevelRecord(int number, int score, rt::Value list) {
    rt::Value entry = getLevelById(number, list);
    if (!entry.exists()) entry = addEntry(list, number);
    const int bestScore = entry["score"].integer(); // 0: none
    if (score > bestScore || bestScore == 0) entry.set("score", score);
}

void Userlevels::savePackRecord(int number, const rt::Value& data) {
    rt::Value entry = getLevelById(number);
    if (!entry.exists()) entry = addEntry(passedLevels, number);
    entry.set("pack_data", rt::json::write(data));
}

// The save is the player's stored progress. It also contains statistics about each level. This function adds new numbers to them.
// For example, `statistics` is {"boostersUsed": 1} when the player has used a booster.
void Userlevels::saveLevelStats(int number, const rt::Value& statistics) {
    // Find the statistics of this level in the save. Create them if they are missing. `levels` and `entry` are not copies, so all
    // changes go into the save.
    rt::Value save = Connection::load();
    if (!save["levelsStats"].isList()) save.set("levelsStats", rt::Value::list());
    rt::Value levels = save["levelsStats"];
    rt::Value entry = getLevelById(number, levels);
    if (!entry.exists()) entry = addEntry(levels, number);

    // Add each new number to the old number with the same name. A missing number counts as 0.
    for (const auto& [name, value] : statistics.members()) {
        const double oldValue = entry[std::string_view(name)].number();
        entry.set(name, oldValue + value.number());
    }
    Connection::save(save);
}

} // namespace hollyfen
