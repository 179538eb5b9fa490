#include "server/TemporarySave.h"

#include "server/Connection.h"
#include "server/SaveRecord.h"

namespace hollyfen {
namespace {

// Member of the record `user` that marks a temporary save. In older versions of the game, it was a member of the save itself.
constexpr std::string_view temporaryKey = "interim";

// Returns false if the answer contains an error, or if its player data is so damaged that even the player's level is missing. An
// answer without player data is valid, because the account may be new.
bool hasAccountData(const rt::Value& answer) {
    if (answer["error"].exists()) return false;
    const rt::Value validData = SaveRecord::selectMembers(answer, {"user", "user_boosters", "levels"}).copy();
    const bool areListsValid = SaveRecord::removeInvalidMembers(validData);
    const bool isUserValid = validData["user"].members().size() == answer["user"].members().size(); // nothing was removed
    const bool isDamaged = !areListsValid || !isUserValid;
    return !isDamaged || validData["user"].has("level");
}

} // namespace

void TemporarySave::markAsTemporary(const rt::Value save) { save["user"].set(temporaryKey, true); }
bool TemporarySave::isTemporary(const rt::Value& save) {
    return save["user"][temporaryKey].boolean() || save[temporaryKey].boolean();
}

// A temporary save begins as the save of a new player. So this function returns the data of a new player. Everything that `save`
// contains in addition was won since then, and the caller adds it to the progress that the server has sent in `answer`.
KnownServerData TemporarySave::makePermanent(rt::Value save, const rt::Value& answer) {
    if (!hasAccountData(answer)) return {};
    save.remove(temporaryKey);
    save["user"].remove(temporaryKey);
    // Remove the boosters with a count of 0. A new save lists them although the player has never had them.
    std::erase_if(save["user_boosters"].items(), [](const rt::Value& booster) { return booster["count"].integer() == 0; });
    rt::Value newPlayer = Connection::createNewSave();
    newPlayer.set("user_boosters", rt::Value::list());
    return KnownServerData(newPlayer);
}

} // namespace hollyfen
