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

void UserLoaderTop::load(const std::string& id, const OwnedCallback<const SocApiUser&>& callback) {
    if (const SocApiUserPtr known = MinesweeperTopCash::getFromCashUserDataByNeyworkID(id)) return callback(*known);
    const auto onLoaded = [callback](const SocApiUsers& users) {
        for (const SocApiUserPtr& user : users) {
            MinesweeperTopCash::addToCashUserData(user);
            callback(*user);
        }
    };
    PellSocApi::getProfiles({id}, {rt::permanentOwner(), onLoaded});
}

} // namespace hollyfen
