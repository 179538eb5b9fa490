#include "minesweeper/MinerManager.h"

#include "app/Display.h"
#include "base/BodyEvent.h"
#include "base/lang/Translit.h"
#include "base/log/Log.h"
#include "map/MainPanelMobile.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "minesweeper/dialogs/MinerRules.h"
#include "minesweeper/dialogs/MinerTopListWinner.h"
#include "minesweeper/dialogs/MinesweeperTopCash.h"
#include "server/Connection.h"
#include "social/FriendsLock.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int freeGamesPerDay = 5;
constexpr int tickInterval = 1000, profileTimeout = 3000; // milliseconds

struct NumberFromServer {
    std::string_view section, key;
    int* value;
};
constexpr NumberFromServer numbersFromServer[] = {
    {"statistic", "end_time", &MinerManager::timeLeft},
    {"statistic", "free_games_time", &MinerManager::timeBeforeNextGame},
    {"statistic", "stars", &MinerManager::totalStars},
    {"statistic", "free_games", &MinerManager::freeGames},
    {"statistic", "free_attempts", &MinerManager::freeAttempts},
    {"config", "easy_stars", &MinesweeperManager::starsDifficultyEasy},
    {"config", "medium_stars", &MinesweeperManager::starsDifficultyMedium},
    {"config", "hard_stars", &MinesweeperManager::starsDifficultyHard},
    {"config", "cost_help", &MinerManager::costTip},
    {"config", "cost_game", &MinerManager::costGame},
};

SocApiUser playerProfile() { return PellSocApi::socApiUser() ? *PellSocApi::socApiUser() : SocApiUser(); }

int oneSecondLess(int seconds) { return seconds > 0 ? seconds - 1 : 0; }

// Returns true if this entry of the top list belongs to the player. The server sends "{me}" instead of the player's own name.
bool isOwnEntry(const rt::Value& entry) { return entry["name"].text() == "{me}"; }

// The top list contains the best players of the minesweeper tournament. Called for the player's own entry in a new list.
// Completes the entry, and copies the player's rank and number of stars to MinerManager.
void updateOwnEntry(rt::Value& entry) {
    // Complete the entry. The server has sent "{me}" instead of the player's name.
    entry.set("name", playerProfile().first_name);
    entry.set("me", true); // so that other functions can find this entry

    MinerManager::playerRank = entry["place"].integer();
    MinerManager::totalStars = entry["stars"].integer();
}

} // namespace

MinerManager& MinerManager::instance() {
    static MinerManager manager;
    return manager;
}

void MinerManager::setEnabled(bool on) {
    enabled_ = on;
    if (auto* const panel = dynamic_cast<MainPanelMobile*>(MainPanel::instance); panel && MainPanelMobile::hasInited)
        panel->setBtnMinesweeperVisible(on);
}

void MinerManager::clearPlayerData() {
    freeGames = freeAttempts = totalStars = 0;
    playerRank = defaultRank;
    topList = rt::Value::list();
}

// Called after a game of minesweeper. Adds the stars that the player has won to the top list, which contains the best players of
// the tournament. The server sends a new list only later.
void MinerManager::addStars(int count) {
    totalStars += count;

    // Find the player's own entry. The list may not contain the player.
    rt::Value::Items& entries = topList.items();
    auto own = std::ranges::find_if(entries, [](const rt::Value& entry) { return entry["me"].boolean(); });
    if (own == entries.end()) return;
    own->set("stars", totalStars);

    // Move the player's entry up, past all entries with fewer stars. In each round, it swaps places with the entry above it.
    for (; own != entries.begin() && (*std::prev(own))["stars"].integer() < totalStars; --own) {
        rt::Value& overtaken = *std::prev(own);
        playerRank = overtaken["place"].integer();
        own->set("place", playerRank);
        overtaken.set("place", playerRank + 1);
        std::swap(*own, overtaken);
    }
}

bool MinerManager::onStartGame() {
    if (freeGames <= 0) return false;
    --freeGames;
    return true;
}

SocApiUsers MinerManager::friendsToAsk() {
    SocApiUsers friends = FriendsManager::instance().notInAppFriends();
    std::erase_if(friends, [](const SocApiUserPtr& user) {
        return FriendsLock::instance().isLocked(user->network_id, Connection::MINER_REQUEST_HELP);
    });
    return friends;
}

// -- the server's responses

// Called when the game server has sent new data about the minesweeper tournament. In a tournament, players collect stars in the
// minesweeper mini-game.
void MinerManager::setData(const rt::Value& minerData) {
    // Store the numbers, such as the player's stars and the remaining time.
    applyServerData(minerData);

    // If the player has won a prize in the last tournament, show it.
    if (minerData["reward"].isRecord()) {
        MinerTopListWinner::setPrize(minerData["reward"]);
        MinerTopListWinner::instance().show();
    }

    // Store the list of the best players. There are two kinds of this list: without photos ("names") and with photos ("top").
    if (minerData["names"].isList()) storeTopListWithoutPhotos(minerData["names"]);
    if (minerData["top"].isList()) storeTopListWithPhotos(minerData["top"]);
}

void MinerManager::updateFromServer(const rt::Value& data) {
    applyServerData(data);
    Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent(BodyEvent::MINESWEEPER_ACTION_UPDATE));
}

// Called when the game server has sent new data about the minesweeper tournament. Stores the numbers, for example how many free
// games the player has, and whether the mini-game is enabled.
void MinerManager::applyServerData(const rt::Value& data) {
    // Store the numbers. `numbersFromServer` is a table that says which variable belongs to which number in the data.
    for (const NumberFromServer& number : numbersFromServer) {
        const int oldValue = *number.value; // is kept if the server's response does not contain this number
        *number.value = data[number.section][number.key].integer(oldValue);
    }

    // Enable or disable the mini-game. The server sends a boolean or a text. Every text except the empty text means true, even
    // "0".
    const rt::Value on = data["config"]["enabled"];
    if (on.exists()) setEnabled(on.isText() ? !on.text().empty() : on.boolean());

    // Start the countdown to the end of the tournament, if it is not running yet.
    if (!countdownTimer_) countdownTimer_ = rt::timers().everyMilliseconds(tickInterval, this, [this] { tick(); });
}

void MinerManager::storeTopListWithoutPhotos(const rt::Value& list) {
    miner_type = SMALL_TOP;
    topList = list;
    for (rt::Value& entry : topList.items()) {
        if (isOwnEntry(entry)) updateOwnEntry(entry);
        if (PellSocApi::isFb()) entry.set("name", Translit::convertFromRu(entry["name"].text()));
    }
}

// Called when the game server has sent the list of the best players in the minesweeper tournament. Stores the list. The
// players' names and photos come from the social network.
void MinerManager::storeTopListWithPhotos(const rt::Value& list) {
    miner_type = BIG_TOP; // the kind of `topList`
    topList = list;

    // Add the names and photos that are already known. `profiles_` contains all profiles that were loaded before.
    std::vector<std::string> playersWithoutProfile; // ids
    for (rt::Value& entry : topList.items()) {
        if (isOwnEntry(entry)) {
            updateOwnEntry(entry);
            entry.set("photo", playerProfile().photo);
            profiles_[PellSocApi::network_user_id()] = {playerProfile().first_name, playerProfile().photo};
        }
        const std::string playerId = entry["id"].text();
        const auto profile = profiles_.find(playerId);
        if (profile == profiles_.end()) {
            playersWithoutProfile.push_back(playerId);
        } else {
            entry.set("name", profile->second.name);
            entry.set("photo", profile->second.photoUrl);
        }
    }

    // Load the missing names and photos from the social network.
    if (!playersWithoutProfile.empty()) loadProfiles(playersWithoutProfile);
}

// Loads the players' names and photos from the social network. Until they have arrived, new rows of the top list wait for them.
void MinerManager::loadProfiles(const std::vector<std::string>& playerIds) {
    areProfilesLoading_ = true;
    // If the social network does not respond in time, new rows no longer wait.
    rt::timers().cancel(profileTimeoutTimer_);
    profileTimeoutTimer_ = rt::timers().afterMilliseconds(profileTimeout, this, [this] { areProfilesLoading_ = false; });
    PellSocApi::getProfiles(playerIds, {this, [this](const SocApiUsers& users) { onProfilesLoaded(users); }});
}

// The top list shows the best players of the minesweeper tournament. Called when the social network has sent the names and photos
// of these players.
void MinerManager::onProfilesLoaded(const SocApiUsers& users) {
    // Store the profiles.
    for (const SocApiUserPtr& user : users) {
        MinesweeperTopCash::addToCashUserData(user);                   // for the rows of the top list that are on the screen
        profiles_[user->network_id] = {user->first_name, user->photo}; // for the next top list that the server sends
    }

    // The rows no longer have to wait for the profiles.
    areProfilesLoading_ = false;
    rt::timers().cancel(profileTimeoutTimer_); // this timer would end the waiting if the social network did not respond

    // Tell the rows that they can show the names and photos now.
    Connection::GLOBAL_DISPATCHER().dispatch(TopEventMinesweeper::FIRST_TOP_LOADING_COMPLETE);
}

// -- the countdown

// Called every second. Counts down the time until the minesweeper tournament ends, and the time until the player gets new free
// games.
void MinerManager::tick() {
    const bool isLastSecond = timeLeft == 1;
    timeLeft = oneSecondLess(timeLeft);
    timeBeforeNextGame = oneSecondLess(timeBeforeNextGame);
    Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent(BodyEvent::MINESWEEPER_ACTION_TICK)); // updates the open windows

    // The tournament has just ended.
    if (isLastSecond) endTournament();

    // Between two tournaments, close the lobby and the rules. Do this in every second, because the player may open them again.
    if (timeLeft == 0) {
        if (MinerDialog::hasInstance()) MinerDialog::instance().close();
        MinerRules::closeAtTournamentEnd();
    }

    // Once a day, the player gets new free games. Ask the server for the exact numbers, which then replace these numbers.
    if (timeBeforeNextGame > 0) return;
    freeGames += freeGamesPerDay;
    timeBeforeNextGame = TIME_TO_NEXT_GAME;
    Log::w("_timerNextGame <= 0. getLastDataFromServer");
    Connection::upMinerData();
}

void MinerManager::endTournament() {
    setEnabled(false);
    // During a game, do not request the data of the next tournament. The lobby requests this data after the game.
    if (!Display::isMinesweeperGame()) Connection::upMinerData();
}

} // namespace hollyfen
