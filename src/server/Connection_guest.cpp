#include "server/Connection.h"

#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "server/KnownServerData.h"
#include "server/MobileNetworkingManager.h"
#include "server/OneTimeCallback.h"
#include "server/SaveServerRequest.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "shop/billing/OrderBook.h"
#include "social/PellSocApi.h"

#include <algorithm>

// When a guest logs in, the account gets the guest's progress. This happens only at the guest's first login: a later account gets
// nothing.
//
// The save server transfers the progress (`offerGuestProgress`). If it does not answer, the game itself transfers the progress as
// soon as it knows the account's data (`mergeGuestProgress`).
namespace hollyfen {
namespace {

// Returns the id that `guestProgressReceiverKey` contains if the current account may get the guest's progress.
std::string currentAccountId() { return PellSocApi::network() + "/" + PellSocApi::network_user_id(); }

// Returns the part of the guest's progress that the account does not get.
rt::Value untransferredProgress(const rt::Value& guestUser) {
    rt::Value progress = Connection::createNewSave(), user = progress["user"]; // what each new player has
    // The account gets the guest's gold above the first 30. If the guest has less than that, the account must not lose gold.
    user.set("coins", std::min(user["coins"].integer(), guestUser["coins"].integer()));
    // The account does not get the guest's lives. But `max_life` is still the number of a new player. So if the guest can have
    // more lives, because of the amulet of life, the account can have more lives, too.
    for (const std::string_view member : {"life", "life_time"}) user.set(member, guestUser[member]);
    // The guest has received free boosters for some levels. With a lower level here, the account would not get those for levels
    // that it has also reached.
    user.set("level", guestUser["level"]);
    return progress;
}

// Returns a request that offers the progress in `save` to the current account.
rt::HttpRequest createOfferRequest(const rt::Value& save) {
    return SaveServerRequest{.method = Connection::MOBILE_METHOD_CHECK_UPGRADE,
                             .save = save,
                             .gameServiceId = Connection::load(PellSocApi::NO)["gs_uid"].text(),
                             .socialNetwork = PellSocApi::network(),
                             .accountId = PellSocApi::KT_network_user_id()}
        .toHttpRequest();
}

} // namespace

// -- the save server decides

// Called when the player has logged in to a social network. Asks the save server whether the account gets the guest's progress.
void Connection::offerGuestProgress(OwnedCallback<> callback) {
    Log::i("[Connection] sendSaveToMobServer ::", MOBILE_METHOD_CHECK_UPGRADE, "force false");
    bindToGameService(PellSocApi::NO);
    const bool isOffered = claimGuestProgress();
    const OneTimeCallback continueLogin(callback);
    const bool hasSaveServer = !MOBILE_BACKEND.empty();
    if (!hasSaveServer) return continueLogin();

    // If the account must not get the guest's progress, send a new save, which contains no progress.
    const auto buildRequest = [isOffered] { return createOfferRequest(isOffered ? load(PellSocApi::NO) : createNewSave()); };
    const auto answered = [isOffered, continueLogin](const std::string& text, int status) {
        const rt::Value answer = SaveServerRequest::parseAnswer(MOBILE_METHOD_CHECK_UPGRADE, text, status);
        const bool hasServerDecided = SaveServerRequest::isAccepted(answer) && isOffered;
        if (hasServerDecided && isGuestProgressOffered()) {
            load(PellSocApi::NO).remove(guestProgressReceiverKey); // the game must not decide this again
            SaveTransaction::write();
        }
        if (checkUrgentDialog(answer)) return; // the player must first install a newer version of the game
        continueLogin();
        Log::i("Try SendAdLinkData 1");
        sendAdLinkData(); // asks for the reward if the player has opened the game through an advertising link
    };
    const auto failed = [continueLogin] {
        onSendMobRequestError(SpinnerAfterwards::Keep); // the next step of the login needs the spinner
        continueLogin();
    };
    // The login waits for the end of this request, even if the queue is cancelled.
    ServerLoader::getInstance().enqueue(MOBILE_BACKEND, buildRequest, answered, failed, ServerLoader::OnCancel::CallErrorHandler);
}

// Stores in the guest's save to which account the guest has logged in. Returns true if this is the guest's first account, which
// may get the guest's progress.
bool Connection::claimGuestProgress() {
    rt::Value guest = load(PellSocApi::NO), guestUser = guest["user"];
    const bool isFirstLogin = guestUser["uid"].text().empty(); // `uid`: the account to which the guest has logged in last
    // The player may still be logged in from an earlier run of the game. If the account's progress is already loaded, do not
    // offer the guest's progress, because it could replace the account's progress on the save server. It can still be offered
    // later, when the guest logs in.
    const bool wasLoggedInAtStart = !MobileNetworkingManager::hasSwitchedNetwork;
    if (isFirstLogin && wasLoggedInAtStart && !TemporarySave::isTemporary(load())) return false;

    const std::string account = PellSocApi::network_user_id();
    if (isFirstLogin && !account.empty()) {
        guest.set(guestProgressReceiverKey, currentAccountId());
        // If the guest's payment for gold is still being checked, the account gets this gold.
        OrderBook::reassignOrders({PellSocApi::NO, saveOwnerId(PellSocApi::NO)}, {PellSocApi::network(), account});
    }
    if (!account.empty()) guestUser.set("uid", account);
    Connection::save(guest, PellSocApi::NO);
    return isFirstLogin;
}

// Returns true if the current account is the first one to which the guest has logged in, and neither the save server nor the game
// has decided yet whether this account gets the guest's progress.
//
// This function is called before each command. So it does not use `load`, which would write the guest's save to disk each time.
bool Connection::isGuestProgressOffered() {
    return SharedManager::getStoreData(std::string("as/") + PellSocApi::NO)[guestProgressReceiverKey].text() ==
           currentAccountId();
}

// -- the game decides

bool Connection::mergeGuestProgress(rt::Value account, int accountLevel) {
    if (!isGuestProgressOffered()) return false;
    rt::Value guest = load(PellSocApi::NO);
    guest.remove(guestProgressReceiverKey); // this function decides now, so the progress is no longer offered
    const int guestLevel = guest["user"]["level"].integer();
    if (guestLevel <= accountLevel) return false;

    // If the answer lacks some of the account's data, use the data from the account's save on this device.
    for (const std::string_view list : {"user_boosters", "levels"})
        if (!account.has(list)) account.set(list, load()[list].copy());
    rt::Value accountUser = account["user"];
    if (!accountUser.has("max_life")) accountUser.set("max_life", load()["user"]["max_life"]);

    // `addLocalChangesTo` adds to `account` everything that `guest` contains in addition to `untransferred`.
    const KnownServerData untransferred(untransferredProgress(guest["user"]));
    untransferred.addLocalChangesTo(account, guest);
    accountUser.set("level", std::max(accountUser["level"].integer(), guestLevel));
    mergeGuestQuests(account);
    return true;
}

// If the account has received the guest's progress, also adds the guest's quests to the account. `answer` is the account's data
// from the game server.
void Connection::mergeGuestQuests(const rt::Value& answer) {
    const rt::Value guest = load(PellSocApi::NO), guestUser = guest["user"];
    const bool hasServerQuests = answer["quest_data"].exists();
    if (!IS_QUESTS_ENABLE || hasServerQuests || !guest["questsData"].isRecord()) return;
    // If the guest has logged in to this account, and both have the same level, the account has received the guest's progress.
    const bool isGuestsAccount = guestUser["uid"].text() == getUserID();
    const bool hasSameLevel = guestUser["level"].integer() == answer["user"]["level"].integer();
    if (!isGuestsAccount || !hasSameLevel) return;
    // Merge the quests instead of replacing them, because the account's save on this device may contain quests, too.
    questStorage().syncFromSave(load(), guest["questsData"]);
    load().set(QuestMobileLocalStorage::UNSENT_CHANGES_KEY, true);
}

} // namespace hollyfen
