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

struct ServerNumber {
    std::string_view section, key;
    int* value;
};
constexpr ServerNumber serverNumbers[] = {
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

// Writes the player's name to the entry, and copies the player's rank and number of stars to MinerManager.
void updateOwnEntry(rt::Value& entry) {
    entry.set("name", playerProfile().first_name);
    entry.set("me", true);
    MinerManager::playerPlace = entry["place"].integer();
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
    playerPlace = defaultPlace;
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
        playerPlace = overtaken["place"].integer();
        own->set("place", playerPlace);
        overtaken.set("place", playerPlace + 1);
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
    if (minerData["names"].isList()) setSmallTopList(minerData["names"]);
    if (minerData["top"].isList()) setBigTopList(minerData["top"]);
}

void MinerManager::updateFromServer(const rt::Value& data) {
    applyServerData(data);
    Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent(BodyEvent::MINESWEEPER_ACTION_UPDATE));
}

void MinerManager::applyServerData(const rt::Value& data) {
    for (const ServerNumber& number : serverNumbers) {
        const int oldValue = *number.value; // is kept if the server's response does not contain this number
        *number.value = data[number.section][number.key].integer(oldValue);
    }
    const rt::Value on = data["config"]["enabled"];
    // Every text except the empty text means true, even "0".
    if (on.exists()) setEnabled(on.isText() ? !on.text().empty() : on.boolean());
    if (!countdownTimer_) countdownTimer_ = rt::timers().everyMilliseconds(tickInterval, this, [this] { tick(); });
}

void MinerManager::setSmallTopList(const rt::Value& list) {
    miner_type = SMALL_TOP;
    topList = list;
    for (rt::Value& entry : topList.items()) {
        if (isOwnEntry(entry)) updateOwnEntry(entry);
        if (PellSocApi::isFb()) entry.set("name", Translit::convertFromRu(entry["name"].text()));
    }
}

// Stores the list of the best players in the minesweeper tournament. There are two kinds of this list. The big list also shows
// the players' photos, which come from the social network.
void MinerManager::setBigTopList(const rt::Value& list) {
    miner_type = BIG_TOP; // the kind of `topList`
    topList = list;
    std::vector<std::string> playersWithoutProfile; // ids
    for (rt::Value& entry : topList.items()) {
        if (isOwnEntry(entry)) {
            updateOwnEntry(entry);
            entry.set("photo", playerProfile().photo);
            // The player's own profile is already known, so the code below does not need to load it.
            profiles_[PellSocApi::network_user_id()] = {playerProfile().first_name, playerProfile().photo};
        }
        const std::string playerId = entry["id"].text();
        const auto profile = profiles_.find(playerId);
        if (profile == profiles_.end()) {
            playersWithoutProfile.push_back(playerId);
        } else {
            entry.set("name", profile->second.name);
            entry.set("photo", profile->second.photo);
        }
    }
    if (!playersWithoutProfile.empty()) loadProfiles(playersWithoutProfile);
}

// Loads the players' names and photos from the social network. Until they have arrived, new rows of the top list wait for them.
void MinerManager::loadProfiles(const std::vector<std::string>& playerIds) {
    areProfilesLoading_ = true;
    // If the social network does not respond in time, new rows no longer wait.
    rt::timers().cancel(profileTimer_);
    profileTimer_ = rt::timers().afterMilliseconds(profileTimeout, this, [this] { areProfilesLoading_ = false; });
    PellSocApi::getProfiles(playerIds, {this, [this](const SocApiUsers& users) { onProfilesLoaded(users); }});
}

void MinerManager::onProfilesLoaded(const SocApiUsers& users) {
    for (const SocApiUserPtr& user : users) {
        MinesweeperTopCash::addToCashUserData(user);
        profiles_[user->network_id] = {user->first_name, user->photo};
    }
    areProfilesLoading_ = false;
    rt::timers().cancel(profileTimer_);
    Connection::GLOBAL_DISPATCHER().dispatch(TopEventMinesweeper::FIRST_TOP_LOADING_COMPLETE);
}

// -- the countdown

// Called every second.
void MinerManager::tick() {
    const bool isLastSecond = timeLeft == 1;
    timeLeft = oneSecondLess(timeLeft);
    timeBeforeNextGame = oneSecondLess(timeBeforeNextGame);
    Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent(BodyEvent::MINESWEEPER_ACTION_TICK));
    if (isLastSecond) endTournament();
    if (timeLeft == 0) { // between two tournaments, close these windows in every second, because the player may open them again
        if (MinerDialog::hasInstance()) MinerDialog::instance().close();
        MinerRules::closeAtTournamentEnd();
    }
    if (timeBeforeNextGame > 0) return;
    // The player gets new free games. The server's response then replaces these numbers.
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
