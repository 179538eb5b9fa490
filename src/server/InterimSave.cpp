#include "server/InterimSave.h"

#include "server/Connection.h"
#include "server/SaveRecord.h"

namespace hollyfen {
namespace {

constexpr std::string_view mark = "interim"; // member of the save's `user`; in older saves, a member of the save itself

// True if the answer shows what the server knows about the account. An answer without player data is valid: the account is new.
// An answer with damaged player data is not, because the account may have progress.
bool tellsOfAccount(const rt::Value& answer) {
    if (answer["error"].exists()) return false;
    const rt::Value checked = SaveRecord::some(answer, {"user", "user_boosters", "levels"}).copy();
    const bool sound = SaveRecord::check(checked) && checked["user"].members().size() == answer["user"].members().size();
    return sound || checked["user"].has("level");
}

} // namespace

void InterimSave::begin(const rt::Value save) { save["user"].set(mark, true); }
bool InterimSave::is(const rt::Value& save) { return save["user"][mark].boolean() || save[mark].boolean(); }

KnownSave InterimSave::end(rt::Value save, const rt::Value& answer) {
    if (!tellsOfAccount(answer)) return {};
    for (rt::Value record : {save, save["user"]}) record.remove(mark);
    // Removes the empty default entries, because the player has never owned these boosters.
    std::erase_if(save["user_boosters"].items(), [](const rt::Value& kind) { return kind["count"].integer() == 0; });
    rt::Value beginner = Connection::createNewSave();
    beginner.set("user_boosters", rt::Value::list());
    return KnownSave(beginner);
}

} // namespace hollyfen
