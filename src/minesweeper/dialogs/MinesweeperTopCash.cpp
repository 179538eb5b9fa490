#include "minesweeper/dialogs/MinesweeperTopCash.h"

#include "social/PellSocApi.h"

namespace hollyfen {

void MinesweeperTopCash::addToCashUserData(const SocApiUserPtr& user) {
    if (user) users_.emplace(user->network_id, user);
}

SocApiUserPtr MinesweeperTopCash::getFromCashUserDataByNeyworkID(const std::string& id) {
    const auto found = users_.find(id);
    return found == users_.end() ? nullptr : found->second;
}

// Loads the name and the photo of a player in the top list of the minesweeper mini-game, and passes them to `callback`. `id` is
// the player's id in the social network.
void UserLoaderTop::load(const std::string& id, const OwnedCallback<const SocApiUser&>& callback) {
    // If the player's data was loaded before, use it again. It is in a cache, which is called "cash" in these names.
    if (const SocApiUserPtr known = MinesweeperTopCash::getFromCashUserDataByNeyworkID(id)) return callback(*known);

    // Otherwise, ask the social network. Its response is a list, which contains only this player. Keep the data for the next
    // time.
    const auto onLoaded = [callback](const SocApiUsers& users) {
        for (const SocApiUserPtr& user : users) {
            MinesweeperTopCash::addToCashUserData(user);
            callback(*user); // does nothing if the row of the top list no longer exists
        }
    };
    PellSocApi::getProfiles({id}, {rt::permanentCallbackOwner(), onLoaded});
}

} // namespace hollyfen
