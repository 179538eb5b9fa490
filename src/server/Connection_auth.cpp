#include "server/Connection.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "map/Map.h"
#include "runtime/data/Json.h"
#include "server/KnownServerData.h"
#include "server/NetworkChecker.h"
#include "server/TemporarySave.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"

#include <algorithm>

// The login to the game server, which the code calls "auth". The game server then sends the account's data. The player must first
// log in to a social network, see `MobileNetworkingManager`.
namespace hollyfen {
namespace {

constexpr const char* outdatedLoginMessage = "auth:: EMULATE is not actual anymore! have been logged to another network";

// Moves the map to the level that the account has reached, unless the player is playing.
void moveMapToNewLevel() {
    const bool isPlaying = Connection::startLevelBeenCalled || Map::IS_LEVEL_INFO_SHOWN;
    if (isPlaying || Main::player.currentLevel() == Main::player.level()) return;
    Main::player.setCurrentLevel(Main::player.level());
    if (Display::isMap()) Map::getInstance().mapGoToCurrentLevel();
}

rt::Value loginParameters() {
    // In the start parameters, `viewer_id` is the player, and `user_id` is the friend who has invited the player.
    const rt::Value& startParams = PellSocApi::startParams();
    const std::string invitedBy = startParams["user_id"].text(), player = startParams["viewer_id"].text();
    const SocApiUserPtr& me = PellSocApi::socApiUser();
    // In spite of its name, `vk_user` is sent for each social network.
    const rt::Value person = me ? rt::Value::record({{"sex", me->sex}, {"bdate", me->birthDate}}) : rt::Value::record();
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

// Stores in the save whether the player has ever played. The save and the game server call this number `hero`.
void saveHasPlayedBefore() {
    rt::Value user = Connection::load()["user"].copy();
    user.set("hero", Main::player.hasPlayedBefore);
    Connection::save(rt::Value::record({{"user", user}}));
}

// Returns true if the player has made progress on this device that the game server does not know yet.
bool hasUnsentProgress() {
    // A temporary save must never be uploaded, because it would replace the account's real progress.
    return !TemporarySave::isTemporary(Connection::load()) && !KnownServerData::isSynchronized(Connection::load());
}

// Reads which parts of the game the server has switched on.
void readFeatureSettings() {
    const auto isOn = [](const char* setting) {
        return SharedManager::getSetting(SharedManager::KEY_COOKIES, setting).boolean();
    };
    Connection::IS_QUESTS_ENABLE = isOn(Connection::IS_QUESTS);
    Connection::IS_PACKS_ENABLE = isOn(Connection::IS_PACKS);
}

// Loads what is stored on this device: the settings, and the save of the player who is logging in. Returns the save.
rt::Value loadStoredData() {
    Connection::openOwnSave();             // another player may have used this device before
    Connection::applyUnconfirmedChanges(); // for example a win, if the game was closed just after it
    const rt::Value save = Connection::load();
    readFeatureSettings();
    return save;
}

// Shows the levels that the player has won, but no boosters, because the game server will send the boosters.
void showLevelsWithoutBoosters(const rt::Value& levels) {
    Userlevels::setLevels(levels);
    UserBoosters::setList(rt::Value::list());
    Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, rt::Value::list()));
}

// Ends the effect of `showLevelsWithoutBoosters`: the player has the boosters again that are stored on this device.
void restoreBoosters() { UserBoosters::setList(Connection::load()["user_boosters"]); }

} // namespace

// Called when the game opens a save. Adds what this save has missed.
void Connection::applyUnconfirmedChanges() {
    applyUnreportedWin();     // a win, if the game was closed just after it
    unlockLevelAfterUpdate(); // the next level, if it exists only since an update of the game
    applyUnconfirmedGold();   // a change of the player's gold, if the game was closed before the server has confirmed it
}

// The game has changed the save since `saveBefore`. The server may already have made the same changes before the game was closed.
// So that they do not count twice, the game stores what the server's data looks like in both cases. The server's next answer
// shows which case is right.
void Connection::markChangesAsPossiblyKnownToServer(const rt::Value& saveBefore) {
    rt::Value save = load();
    // The save contains a copy of the server's data. Store a second version of this copy, in which the server knows the changes.
    const KnownServerData withoutChanges = KnownServerData::readFrom(save);
    if (withoutChanges) KnownServerData::eitherOf(withoutChanges, withoutChanges.withSameChanges(saveBefore, save)).writeTo(save);
}

void Connection::changeSaveWithoutCountingTwice(const std::function<void()>& change) {
    const rt::Value saveBefore = load().copy();
    change();
    markChangesAsPossiblyKnownToServer(saveBefore);
}

// Called before each command and once a minute.
void Connection::retryFailedAuth() {
    // The save stays temporary until the game server has sent the account's data.
    const bool hasFailed = networkOfEndedAuth == PellSocApi::network() && TemporarySave::isTemporary(load());
    if (hasFailed && isOnline() && getUserID() != "0") auth(LoginAttempt::Retry);
}

// Loads the player's progress from the game server. A guest, or a player without a connection, continues with the progress that
// is stored on this device.
void Connection::auth(LoginAttempt attempt) {
    const std::string network = PellSocApi::network();
    const bool isRepeatedLogin = networkOfEndedAuth == network;
    forbidAuthRetry(); // commands must not start a second login while this one is running
    const rt::Value save = loadStoredData();

    const bool canAskServer = isLoggedInToSocialNetwork() && isOnline();
    Main::player.socData = canAskServer ? PellSocApi::socApiUser() : std::make_shared<SocApiUser>(); // the player's profile
    if (!canAskServer) return authLocally(network, attempt);

    // After a failed login, the player plays with a temporary save and its boosters. Otherwise, hide the boosters until the
    // server has sent them.
    const bool isPlayingWithTemporarySave = isRepeatedLogin && TemporarySave::isTemporary(save);
    if (!isPlayingWithTemporarySave) showLevelsWithoutBoosters(save["levels"]);

    const auto answered = [network, attempt](const rt::Value& answer) { onAuthAnswer(network, attempt, answer); };
    const auto failed = [network, attempt] { authLocally(network, attempt); };
    sendCommand(COMMAND_AUTH, loginParameters(), {.onAnswer = answered, .onFailed = failed});
}

// The game server has answered a login, and has sent the account's progress. If the answer is not usable, the player continues
// with the progress that is stored on this device.
void Connection::onAuthAnswer(const std::string& network, LoginAttempt attempt, const rt::Value& answer) {
    // If the game has repeated the login by itself, the player must not see an error message.
    const bool mustHideError = attempt == LoginAttempt::Retry && answer["error"].isRecord();
    if (mustHideError) return authLocally(network, attempt);

    const bool isUsable = applyAccountProgress(network, answer); // shows the error message if the answer contains one
    if (!isUsable) authLocally(network, attempt);
}

// Copies the account's progress from the game server's answer to this device, and ends the login. Returns false if the answer is
// not usable.
bool Connection::applyAccountProgress(const std::string& network, const rt::Value& answer) {
    restoreBoosters(); // the game may have hidden them until the answer arrives
    // The player may have won more levels on another device, or as a guest before the login.
    const bool hasNewLevels = answer["user"]["level"].integer() > load()["user"]["level"].integer();
    if (hasNewLevels) copyGuestQuestsToSave(answer); // first, because the levels in the answer can complete these quests
    const bool isUsable = applyLoginResponse(answer).exists();
    if (!isUsable) return false;
    GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, UserBoosters::list()));
    onAccountLoaded(network, hasNewLevels); // moves the map to the new levels
    return true;
}

// The account's progress has arrived from the game server, and is stored on this device.
void Connection::onAccountLoaded(const std::string& network, bool hasNewLevels) {
    GLOBAL_DISPATCHER().dispatch(NetworkEvent::AUTH_OK);
    saveHasPlayedBefore();
    AuthSocReady = true;
    if (hasNewLevels) moveMapToNewLevel();
    if (hasUnsentProgress()) syncPlayerData(); // uploads this progress
    allowAuthRetry(network);
}

// The game server was not asked for the player's progress, or has sent no usable answer. The player continues with the progress
// that is stored on this device.
void Connection::authLocally(const std::string& network, LoginAttempt attempt) {
    const bool hasNextLoginStarted = network != PellSocApi::network();
    if (hasNextLoginStarted) return Log::w(outdatedLoginMessage, network, PellSocApi::network());
    applyLocalAnswer(network, load()); // uses the stored progress like an answer from the server
    AuthSocReady = true;               // tells the rest of the game that the login has ended

    const bool mustNotifyPlayer = attempt == LoginAttempt::First; // the player does not notice it if the game repeats the login
    if (mustNotifyPlayer) {
        GLOBAL_DISPATCHER().dispatch(NetworkEvent::AUTH_OK); // lets the player continue
        // The save is temporary if the server has never sent the account's progress to this device.
        const bool isProgressMissing = isOnline() && TemporarySave::isTemporary(load());
        if (isProgressMissing) NetworkChecker::showAccountNotLoaded();
    }
    allowAuthRetry(network); // if the account's progress is missing, the game will repeat the login
}

// Asks the game server which levels the player's friends have reached. The server sends these levels when a player logs in. So
// this function repeats the login request, but uses only the data about the friends.
void Connection::loadFriendLevels() {
    const auto isUnknown = [](const SocApiUserPtr& user) { return user->level < 0; };
    if (std::ranges::none_of(FriendsManager::instance().appFriends(), isUnknown)) return;
    const auto answered = [](const rt::Value& news) {
        parseResponse(news);
        if (Map::hasInited) Map::getInstance().buildFriendChips();
    };
    sendCommand(COMMAND_AUTH, loginParameters(), {.onAnswer = answered, .onlyFriendsData = true});
}

} // namespace hollyfen
