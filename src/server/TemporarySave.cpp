#include "server/TemporarySave.h"

#include "server/Connection.h"
#include "server/PlayerSave.h"

namespace hollyfen {
namespace {

// Member of the record `user` that marks a temporary save. In older versions of the game, it was a member of the save itself.
constexpr std::string_view temporaryFlagKey = "interim";

} // namespace

void TemporarySave::markAsTemporary(const rt::Value save) { save["user"].set(temporaryFlagKey, true); }
bool TemporarySave::isTemporary(const rt::Value& save) {
    return save["user"][temporaryFlagKey].boolean() || save[temporaryFlagKey].boolean();
}

void TemporarySave::makePermanent(rt::Value save) {
    save.remove(temporaryFlagKey);
    save["user"].remove(temporaryFlagKey);
    // A new save also lists boosters that the player has never had, with a count of 0. Remove them.
    std::erase_if(save["user_boosters"].items(), [](const rt::Value& booster) { return booster["count"].integer() == 0; });
}

PlayerDataOnServer TemporarySave::initialData() {
    rt::Value newSave = Connection::createNewSave();
    newSave.set("user_boosters", rt::Value::list()); // a new player has no boosters; the new save lists them with a count of 0
    return PlayerDataOnServer(newSave);
}

bool TemporarySave::isValidLoginAnswer(const rt::Value& answer) {
    if (answer["error"].exists()) return false;
    rt::Value validData = PlayerSave::selectMembers(answer, {"user", "user_boosters", "levels"}).copy();
    const bool areListsValid = PlayerSave::removeInvalidMembers(validData);
    const bool isUserValid = validData["user"].members().size() == answer["user"].members().size(); // nothing was removed
    const bool isDamaged = !areListsValid || !isUserValid;
    return !isDamaged || validData["user"].has("level");
}

} // namespace hollyfen
