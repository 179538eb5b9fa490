#include "server/Connection.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "map/Map.h"
#include "runtime/data/Json.h"
#include "server/NetworkChecker.h"
#include "server/PlayerDataOnServer.h"
#include "server/TemporarySave.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"

#include <algorithm>

// The login to the game server, which the code calls "auth". The game server then sends the account's data. The player must first
// log in to a social network, see `MobileNetworkingManager`.
namespace hollyfen {

namespace {

constexpr const char* networkChangedMessage = "auth:: EMULATE is not actual anymore! have been logged to another network";

// Moves the map to the level that the account has reached, unless the player is playing.
void moveMapToNewLevel() {
    const bool isPlaying = Connection::startLevelBeenCalled || Map::IS_LEVEL_INFO_SHOWN;
    if (isPlaying || Main::player.currentLevel() == Main::player.level()) return;
    Main::player.setCurrentLevel(Main::player.level());
    if (Display::isMap()) Map::getInstance().mapGoToCurrentLevel();
}

// Returns what the game tells the game server about the player at a login.
rt::Value loginParameters() {
    // Find out which friend has invited the player. `user_id` is this friend, and `viewer_id` is the player. If both are the
    // same, nobody has invited the player.
    const rt::Value& startParams = PellSocApi::startParams();
    const std::string invitedBy = startParams["user_id"].text(), player = startParams["viewer_id"].text();

    // Read the player's profile at the social network.
    const SocApiUserPtr& me = PellSocApi::socApiUser();
    const rt::Value person = me ? rt::Value::record({{"sex", me->sex}, {"bdate", me->birthDate}}) : rt::Value::record();

    // The names that begin with "vk" are misleading: these members are sent for each social network. `hero` says whether the
    // player has played before.
    const rt::Value user = Connection::load()["user"];
    return rt::Value::record({{"ref_user", invitedBy == player ? "" : invitedBy},
                              {"friends_list", FriendsManager::instance().appFriendIds()},
                              {"vk_referrer", PellSocApi::getVkReferrer()},
                              {"vk_user", rt::json::write(person)},
                              {"login_data", PellSocApi::loginData()},
                              {"level", user["level"]},
                              {"hero", user["hero"]}});
}

// Returns false for a guest, and until the player's login to the social network has ended.
bool isLoggedInToSocialNetwork() { return !PellSocApi::isNO() && !PellSocApi::isApiNO(); }

// Stores in the save whether the player has ever played (`hero`). The game needs `hero` at its next start.
void storeWhetherPlayerIsNew() {
    rt::Value user = Connection::load()["user"].copy();
    user.set("hero", Main::player.hasPlayedBefore);
    Connection::save(rt::Value::record({{"user", user}}));
}

// Returns true if the player has made progress on this device that the game server does not know yet.
bool hasUnsentProgress() {
    // A temporary save must never be uploaded, because it would replace the account's real progress.
    return !TemporarySave::isTemporary(Connection::load()) && !PlayerDataOnServer::isSynchronized(Connection::load());
}

// Reads which parts of the game the server has switched on.
void readFeatureSettings() {
    const auto isOn = [](const char* setting) {
        return SharedManager::getSetting(SharedManager::KEY_COOKIES, setting).boolean();
    };
    Connection::IS_QUESTS_ENABLE = isOn(Connection::IS_QUESTS);
    Connection::IS_PACKS_ENABLE = isOn(Connection::IS_PACKS);
}

// Shows the won levels in `save`, and no boosters. Until now, the game may have shown the levels and boosters of another player.
void showLevelsIn(const rt::Value& save) {
    Userlevels::setLevels(save["levels"]);
    UserBoosters::setList(rt::Value::list());
    Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, rt::Value::list()));
}

// The player was waiting for a login, which has now ended. Lets them continue.
void letPlayerContinue() { Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent::AUTH_OK); }

// If the game server has never sent the account's progress to this device, tells the player that it is still missing.
void showMessageIfProgressIsMissing() {
    const bool isProgressMissing = NetworkChecker::isOnline() && TemporarySave::isTemporary(Connection::load());
    if (isProgressMissing) NetworkChecker::showAccountNotLoaded();
}

// The player may have opened the game through an advertising link that promises a reward. The game can ask for the reward as soon
// as a login has ended.
void allowRewardsFromLinks() { Connection::AuthSocReady = true; }

// Returns true if the previous login was also a login to `network`, and has failed. `save` stays temporary until the server has
// sent the account's progress.
bool hasPreviousLoginFailed(const std::string& networkOfPreviousLogin, const std::string& network, const rt::Value& save) {
    const bool hasServerEverSentProgress = !TemporarySave::isTemporary(save);
    return networkOfPreviousLogin == network && !hasServerEverSentProgress;
}

} // namespace

// Called when the game opens a player's save, for example at the start of the game. The save may lack something, because the game
// was closed too early or was updated. Each of these functions corrects one such case, and otherwise does nothing.
void Connection::applyPendingChanges() {
    // The player has won a level, but the game was closed before it has counted the win. Count the win now.
    applyUnreportedWin();

    // A guest (a player without a login) had won the last level of the game, and an update has added new levels. Unlock the next
    // level.
    unlockLevelAfterGameUpdate();

    // The player has received or spent gold, but the game was closed before the server has confirmed this. Change the gold now.
    applyPendingGoldChanges();
}

// The game has changed the save since `saveBefore`. The server may already have made the same changes before the game was closed.
// So that they do not count twice, the game stores what the server's data looks like in both cases. The server's next answer
// shows which case is right.
void Connection::storePossibleServerData(const rt::Value& saveBefore) {
    rt::Value save = load();
    // The save contains a copy of the server's data. Store a second version of this copy, in which the server knows the changes.
    const PlayerDataOnServer withoutChanges = PlayerDataOnServer::readFrom(save);
    if (withoutChanges)
        PlayerDataOnServer::combineGuesses(withoutChanges, withoutChanges.withChangesBetween(saveBefore, save)).writeTo(save);
}

void Connection::applyMissingChange(const std::function<void()>& change) {
    const rt::Value saveBefore = load().copy();
    change();
    storePossibleServerData(saveBefore);
}

// Called before each command and once a minute.
void Connection::retryFailedAuth() {
    // The save stays temporary until the game server has sent the account's data.
    const bool hasFailed = networkOfLastLogin == PellSocApi::network() && TemporarySave::isTemporary(load());
    if (hasFailed && isOnline() && getUserID() != "0") auth(LoginMode::Silent);
}

// Logs the player in to the game server, which then sends the player's progress. Called when the game starts, and when the player
// has logged in to a social network or has logged out.
//
// If the login fails, the game may later repeat it in the background. `mode` is then `Silent`, and the player does not notice if
// the login fails again.
void Connection::auth(LoginMode mode) {
    const std::string network = PellSocApi::network(), networkOfPreviousLogin = networkOfLastLogin;
    forbidAuthRetry(); // until this login has ended

    // Open the player's own save on this device, because somebody else may have played before.
    const rt::Value save = openSaveForLogin();
    readFeatureSettings(); // finds out whether the game has quests, for example

    // A guest (a player without a login) continues with the progress in this save, and so does a player without a connection.
    const bool canAskServer = isLoggedInToSocialNetwork() && isOnline();
    Main::player.socData = canAskServer ? PellSocApi::socApiUser() : std::make_shared<SocApiUser>(); // the player's profile
    if (!canAskServer) return continueWithStoredProgress(network, mode);

    // All other players get their progress from the server. Until the server answers, show the levels that are stored on this
    // device. After a failed login, the game already shows these levels.
    if (!hasPreviousLoginFailed(networkOfPreviousLogin, network, save)) showLevelsIn(save);
    requestPlayerProgress(network, mode);
}

// Opens the save of the player who is logging in, and returns it.
rt::Value Connection::openSaveForLogin() {
    openSaveOfCurrentAccount();
    applyPendingChanges(); // for example a win, if the game was closed just after it
    return load();
}

// Asks the game server for the player's progress. If there is no answer, the player continues with the progress that is stored on
// this device.
void Connection::requestPlayerProgress(const std::string& network, LoginMode mode) {
    const auto answered = [network, mode](const rt::Value& answer) { onAuthAnswer(network, mode, answer); };
    const auto failed = [network, mode] { continueWithStoredProgress(network, mode); };
    sendCommand(COMMAND_AUTH, loginParameters(), {.onAnswer = answered, .onFailed = failed});
}

// The game server has answered a login. Usually, `answer` contains the account's progress.
void Connection::onAuthAnswer(const std::string& network, LoginMode mode, const rt::Value& answer) {
    // `answer` can also be an error message. If the game has repeated the login by itself, the player must not see the message.
    const bool isError = answer["error"].isRecord();
    if (isError && mode == LoginMode::Silent) return continueWithStoredProgress(network, mode);

    // The game may have shown no boosters during the login. Load them from the save again.
    UserBoosters::setList(load()["user_boosters"]);

    const bool hasNewLevels = answer["user"]["level"].integer() > load()["user"]["level"].integer();
    if (hasNewLevels) copyGuestQuestsToSave(answer); // copies nothing if the player has not won these levels as a guest

    // Write the account's progress into the save, or show the error message.
    applyLoginResponse(answer);

    // Let the player continue. If the server demands a newer version of the game, it has sent no progress.
    if (isGameOutdated(answer))
        continueWithStoredProgress(network, mode);
    else
        finishLogin(network, hasNewLevels);
}

// Ends a login after the game server has answered.
void Connection::finishLogin(const std::string& network, bool hasNewLevels) {
    // Show the player's boosters. Then let the player continue, who was waiting for the login.
    GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, UserBoosters::list()));
    letPlayerContinue();

    storeWhetherPlayerIsNew(); // the game needs this at its next start
    allowRewardsFromLinks();   // for players who have opened the game through an advertising link
    if (hasNewLevels) moveMapToNewLevel();

    // If the player has made progress without a connection, send it to the server.
    if (hasUnsentProgress()) syncPlayerData();

    markLoginAsEnded(network);
}

// Ends a login for which the game server has sent no progress, for example because there is no connection. The player continues
// with the progress that is stored on this device.
void Connection::continueWithStoredProgress(const std::string& network, LoginMode mode) {
    // Do nothing if the player has changed to another social network in the meantime. The login to that network ends by itself.
    const bool hasChangedNetwork = network != PellSocApi::network();
    if (hasChangedNetwork) return Log::w(networkChangedMessage, network, PellSocApi::network());

    // Show the stored progress. The game uses it like an answer from the server.
    updateGameFromSave(network, load());
    allowRewardsFromLinks(); // for players who have opened the game through an advertising link

    // Let the player continue, who was waiting for the login. Nobody waits for a silent login, which runs in the background.
    if (mode != LoginMode::Silent) {
        letPlayerContinue();
        showMessageIfProgressIsMissing();
    }

    markLoginAsEnded(network);
}

// Asks the game server which levels the player's friends have reached. The map shows the friends at these levels.
void Connection::loadFriendLevels() {
    // Do nothing if the game already knows the levels of all friends.
    const auto isUnknown = [](const SocApiUserPtr& user) { return user->level < 0; };
    if (std::ranges::none_of(FriendsManager::instance().appFriends(), isUnknown)) return;

    // When the answer has arrived, store the levels and move the friends' pictures on the map.
    const auto answered = [](const rt::Value& news) {
        parseResponse(news);
        if (Map::hasInited) Map::getInstance().buildFriendPictures();
    };

    // The server sends these levels when a player logs in. So repeat the login, but use only the data about the friends.
    sendCommand(COMMAND_AUTH, loginParameters(), {.onAnswer = answered, .onlyFriendsData = true});
}

} // namespace hollyfen
