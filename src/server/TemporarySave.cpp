#include "server/TemporarySave.h"

#include "server/Connection.h"
#include "server/SaveRecord.h"

namespace hollyfen {
namespace {

// Member of the record `user` that marks a temporary save. In older versions of the game, it was a member of the save itself.
constexpr std::string_view temporaryKey = "interim";

// Returns true if the answer shows how much progress the account has.
bool hasAccountData(const rt::Value& answer) {
    if (answer["error"].exists()) return false;
    const rt::Value validData = SaveRecord::selectMembers(answer, {"user", "user_boosters", "levels"}).copy();
    const bool areListsValid = SaveRecord::removeInvalidMembers(validData);
    const bool isUserValid = validData["user"].members().size() == answer["user"].members().size();
    // An answer without player data is valid too, because the account may be new. In damaged player data, at least the level must
    // be valid.
    return (areListsValid && isUserValid) || validData["user"].has("level");
}

} // namespace

void TemporarySave::markAsTemporary(const rt::Value save) { save["user"].set(temporaryKey, true); }
bool TemporarySave::isTemporary(const rt::Value& save) {
    return save["user"][temporaryKey].boolean() || save[temporaryKey].boolean();
}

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
