#include "server/Connection.h"

#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "server/MobileNetworkingManager.h"
#include "server/OneTimeCallback.h"
#include "server/PlayerDataOnServer.h"
#include "server/SaveServerRequest.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "shop/billing/OrderBook.h"
#include "social/PellSocApi.h"

#include <algorithm>

// When a guest logs in, the account gets the guest's progress. This happens only at the guest's first login: a later account gets
// nothing.
//
// The save server transfers the progress (`offerGuestProgressToAccount`). If it does not answer, the game itself transfers the
// progress as soon as it knows the account's data (`mergeGuestProgress`).
namespace hollyfen {
namespace {

// The save server calls it an upgrade if a guest logs in to an account.
constexpr const char* guestLoginMethod = Connection::MOBILE_METHOD_CHECK_UPGRADE;

// When a guest logs in to an account, the account gets what the guest has won and bought. To find this out, the game compares the
// guest's save with the save that this function returns: what the guest would have without any progress.
//
// For example, a new player has 30 gold. If the guest has 100 gold, the returned save contains 30, and the account gets 70.
rt::Value guestSaveWithoutProgress(const rt::Value& guest) {
    const rt::Value newSave = Connection::createNewSave(), newUser = newSave["user"]; // what each new player has

    // Begin with a copy of the guest's data. The account does not get what stays the same in this copy, such as the lives.
    rt::Value user = guest["user"].copy();

    // The account gets only the gold that the guest has in addition to a new player's gold.
    user.set("coins", std::min(user["coins"].integer(), newUser["coins"].integer()));

    user.set("max_life", newUser["max_life"]);
    user.set("first_vip", newUser["first_vip"]); // whether the player has used the special offer for first-time buyers
    const rt::Value noBoosters = newSave["user_boosters"], noLevels = newSave["levels"];
    return rt::Value::record({{"user", user}, {"user_boosters", noBoosters}, {"levels", noLevels}});
}

// Returns true if the player has not logged in now, but was already logged in when the game was started.
bool wasLoggedInAtStart() {
    const bool hasSameNetworkAsAtStart = !MobileNetworkingManager::hasSwitchedNetwork;
    // If the save is temporary, the game server has never sent the account's progress, so the login has not ended yet.
    return hasSameNetworkAsAtStart && !TemporarySave::isTemporary(Connection::load());
}

// Returns the current account's network and id, for example "fbm/123". The member `linkedAccountKey` has this form,
// because accounts at different networks can have the same id.
std::string networkAndAccountId() { return PellSocApi::network() + "/" + PellSocApi::network_user_id(); }

// Adds to `target` everything that has changed between the two saves `before` and `after`.
void addChangesBetween(const rt::Value& before, const rt::Value& after, rt::Value target) {
    PlayerDataOnServer(before).addLocalChangesTo(target, after);
}

// If the server has left out some of the account's data, adds the data from the account's save on this device.
void addMissingAccountData(rt::Value account) {
    for (const std::string_view list : {"user_boosters", "levels"})
        if (!account.has(list)) account.set(list, Connection::load()[list].copy());
    rt::Value accountUser = account["user"];
    if (!accountUser.has("max_life")) accountUser.set("max_life", Connection::load()["user"]["max_life"]);
}

// Adds to the account what the player has won as a guest. `account` is the data that the game server has sent, and `guest` is the
// guest's save.
void addGuestProgress(rt::Value account, const rt::Value& guest) {
    addMissingAccountData(account);
    addChangesBetween(guestSaveWithoutProgress(guest), guest, account);
    rt::Value accountUser = account["user"];
    accountUser.set("level", std::max(accountUser["level"].integer(), guest["user"]["level"].integer()));
}

// Returns true if the account has received the guest's progress: the guest has logged in to it, and both have the same level.
bool containsGuestProgress(const rt::Value& accountUser, const rt::Value& guestUser) {
    const bool isGuestsAccount = guestUser["uid"].text() == Connection::getUserID();
    return isGuestsAccount && guestUser["level"].integer() == accountUser["level"].integer();
}

// Called when a guest, a player without a login, has logged in to an account. Returns the request that tells the save server
// which guest has logged in to which account. If `sendsProgress` is true, the request also contains the guest's progress, and the
// server can add it to the account.
rt::HttpRequest createLoginRequest(bool sendsProgress) {
    // The server expects a save in each request. If the account must not get the guest's progress, send the save of a new player,
    // which contains no progress.
    const rt::Value save = sendsProgress ? Connection::loadGuestSave() : Connection::createNewSave();

    // The request always names the guest, even if it does not contain the guest's progress. The guest's id is the id at the
    // device's game services (achievements and leaderboards).
    const std::string guestId = Connection::loadGuestSave()["gs_uid"].text();

    // Create the request. toHttpRequest() adds the account that is logged in now.
    return SaveServerRequest{.method = guestLoginMethod, // the server's name for a guest's login
                             .save = save,
                             .gameServiceId = guestId,
                             .socialNetwork = PellSocApi::network(),
                             .statisticsId = PellSocApi::KT_network_user_id()}
        .toHttpRequest();
}

// Reads the save server's answer to the request from `createLoginRequest`.
SaveServerRequest::Answer parseLoginAnswer(const std::string& text, int status) {
    return SaveServerRequest::parseAnswer(guestLoginMethod, text, status);
}

} // namespace

// -- the save server adds the guest's progress

// Somebody can play without a login, as a guest. For example, they win six levels, and then log in to an account. If this is
// their first account, it can get the six levels.
//
// Called at each login to an account. Tells the save server about the login, and sends the guest's progress if this is the first
// account. `callback` then continues the login.
void Connection::offerGuestProgressToAccount(OwnedCallback<> callback) {
    const OneTimeCallback continueLogin(callback); // does nothing if it is called a second time
    SaveServerRequest::logStart(guestLoginMethod); // only writes a line to the log

    // Open the save with the progress that the player has made as a guest.
    openGuestSaveOfCurrentPlayer();
    rt::Value guestSave = loadGuestSave(); // the save itself, not a copy

    // Only the first account to which the guest logs in can get the guest's progress.
    const GuestLogin login = findGuestLogin(guestSave);
    storeCurrentAccount(guestSave, login);

    reportLogin(/*sendsProgress=*/login == GuestLogin::First, continueLogin); // to the save server
}

// Called at each login to an account. Finds out whether a guest has logged in, and whether this is the guest's first login.
// `guest` is the guest's save.
Connection::GuestLogin Connection::findGuestLogin(const rt::Value& guest) {
    const bool hasLoggedInBefore = !guest["user"]["uid"].text().empty(); // `uid`: the account of the last login
    if (hasLoggedInBefore) return GuestLogin::Later;
    return wasLoggedInAtStart() ? GuestLogin::None : GuestLogin::First;
}

// Tells the save server that a guest, a player without a login, has logged in to an account. If `sendsProgress` is true, also
// sends the guest's progress, so that the server can add it to the account. Then calls `continueLogin`, unless the player must
// first install a newer version of the game.
void Connection::reportLogin(bool sendsProgress, const OneTimeCallback& continueLogin) {
    // Without a save server, the game itself adds the guest's progress, as soon as it knows the account's data.
    const bool hasSaveServer = !MOBILE_BACKEND.empty();
    if (!hasSaveServer) return continueLogin();

    // Called just before the request is sent.
    const auto buildRequest = [sendsProgress] { return createLoginRequest(sendsProgress); };

    // Called when the server has answered.
    const auto answered = [sendsProgress, continueLogin](const std::string& text, int status) {
        const auto [answer, isAccepted] = parseLoginAnswer(text, status);
        if (sendsProgress && isAccepted) markGuestProgressAsTransferred(); // otherwise the account could get it twice
        continueUnlessGameOutdated(answer, continueLogin);
    };

    // Called if there is no usable answer, and if the request is cancelled. The login continues without this server.
    const auto failed = [continueLogin] {
        Log::w("[Connection] onSendMobRequestError!");
        continueLogin();
    };

    ServerLoader::getInstance().enqueue(MOBILE_BACKEND, buildRequest, answered, failed, ServerLoader::OnCancel::CallErrorHandler);
}

// The save server has answered during a login. Continues the login, unless the player must first install a new version of the
// game.
void Connection::continueUnlessGameOutdated(const rt::Value& answer, const OneTimeCallback& continueLogin) {
    const bool mustInstallUpdate = checkUrgentDialog(answer); // the dialog then blocks the game
    if (mustInstallUpdate) return;
    continueLogin();
    Log::i("Try SendAdLinkData 1");
    sendAdLinkData(); // asks for the reward if the player has opened the game through an advertising link
}

// Called at each login. Stores in the guest's save to which account the guest has logged in.
void Connection::storeCurrentAccount(rt::Value& guest, GuestLogin login) {
    if (login == GuestLogin::None) return; // no guest has logged in

    const std::string account = PellSocApi::network_user_id(); // empty if the social network has not sent the player's id
    if (!account.empty()) {
        if (login == GuestLogin::First) allowGuestProgressTransfer(guest, account);
        guest["user"].set("uid", account);
    }
    Connection::save(guest, /*network=*/PellSocApi::NO); // writes the guest's save to the disk
}

// From now on, only the account with the id `account` may get the guest's progress.
void Connection::allowGuestProgressTransfer(rt::Value& guest, const std::string& account) {
    guest.set(linkedAccountKey, networkAndAccountId());
    // If the guest has paid for gold that has not arrived yet, this account also gets the gold.
    const OrderBook::Buyer guestBuyer{PellSocApi::NO, ownerIdOfSave(PellSocApi::NO)};
    OrderBook::reassignOrders(guestBuyer, {PellSocApi::network(), account});
}

// The save server has accepted the guest's progress for the account. Makes sure that the game does not add it again.
void Connection::markGuestProgressAsTransferred() {
    if (!mayAccountGetGuestProgress()) return;
    rt::Value guest = loadGuestSave();
    forbidLaterGuestProgressTransfer(guest);
    SaveTransaction::write();
}

// Returns true if the current account is the first one to which the guest has logged in, and neither the save server nor the game
// has decided yet whether this account gets the guest's progress.
//
// This function is called before each command. So it does not use `load`, which would write the guest's save to disk each
// time.
bool Connection::mayAccountGetGuestProgress() {
    return SharedManager::getStoreData(std::string("as/") + PellSocApi::NO)[linkedAccountKey].text() == networkAndAccountId();
}

// -- the game adds the guest's progress

// Called when the game server has sent the data of the player's account, `accountData`. The player may have played without a
// login before, as a guest. If the guest has reached a higher level than the account (`accountLevel`), adds the guest's progress
// to the account, and returns true.
bool Connection::mergeGuestProgress(rt::Value& accountData, int accountLevel) {
    // The progress is offered only to the first account to which the guest has logged in, and only once.
    if (!mayAccountGetGuestProgress()) return false;
    rt::Value guest = loadGuestSave();
    forbidLaterGuestProgressTransfer(guest); // even if the account does not get the progress

    const bool hasGuestHigherLevel = guest["user"]["level"].integer() > accountLevel;
    if (!hasGuestHigherLevel) return false;

    // The account gets the guest's gold, boosters and levels. If the server has sent no quests, it also gets the guest's quests.
    addGuestProgress(accountData, guest);
    copyGuestQuestsToSave(accountData);
    return true;
}

// Called when the game server has sent the account's data (`answer`). If this data contains the guest's progress, also adds the
// guest's quests to the account's save.
void Connection::copyGuestQuestsToSave(const rt::Value& answer) {
    const rt::Value guest = loadGuestSave(), guestQuests = guest["questsData"];
    const bool hasServerQuests = answer["quest_data"].exists();
    if (!IS_QUESTS_ENABLE || hasServerQuests || !guestQuests.isRecord()) return;
    if (!containsGuestProgress(answer["user"], guest["user"])) return;
    questStorage().syncFromSave(load(), guestQuests);              // keeps the quests that are already in the account's save
    load().set(QuestMobileLocalStorage::UNSENT_CHANGES_KEY, true); // the game will send the quests to the server
}

} // namespace hollyfen
