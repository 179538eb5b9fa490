#include "server/Connection.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/SharedManager.h"
#include "base/TimeoutUtil.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "data/SeedPacksList.h"
#include "map/MainPanelMobile.h"
#include "map/Map.h"
#include "minesweeper/MinerManager.h"
#include "notices/StartDialogManagerMobile.h"
#include "notices/SyncDialog.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Digest.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/GuestCommand.h"
#include "server/MobileNetworkingManager.h"
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "shop/ActionDialogMobile.h"
#include "shop/BuySeedsPopupMobile.h"
#include "shop/ReturnGoldPopup.h"
#include "shop/ShopDialogMobile.h"
#include "shop/billing/OrderBook.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <stdexcept>

namespace hollyfen {

// A request to the save server. Also handles the server's answer. Each request contains a save, but only the first two methods
// need it:
//
//   save            Uploads the save. If another device has uploaded a different save, the server answers with that save. The
//                   player then chooses one of the two saves.
//   check_upgrade   Sent at a login. Offers the guest's progress to the account.
//   money_back      Asks whether the player gets gold back.
//   get_stock       Asks for sales and settings.
//   get_loc_packs   Asks for the packs of gold that the player can buy.
//
// If the answer to a guest's command was lost, the guest's save on the server may contain changes that are missing on this
// device. The upload then consists of two requests: the first one (`guestDataCommand`) gets these changes from the server, and
// the second one uploads the save.
struct Connection::Upload {
    static void send(Upload upload);
    void bindToGameService() const;
    void offerGuestProgress();
    rt::HttpRequest buildRequest();
    void handleAnswer(const std::string& text, int status);
    ServerLoader::FormFields formFields(const rt::Value& save) const;
    void applyAnswer(const std::string& text, int status) const;
    void onSendComplete(const rt::Value& answer) const;
    void onSendMobRequestError() const;
    bool isGuestUpload() const { return method == MOBILE_METHOD_SAVE && saveNetwork == PellSocApi::NO; }
    bool isUpgradeCheck() const { return method == MOBILE_METHOD_CHECK_UPGRADE; }

    // The device has one save for each social network and one for the guest. `saveNetwork` selects the save that is sent.
    std::string method, saveNetwork, socialParameter;
    bool force = false; // true: the server must replace its save, even if another device has uploaded that save
    // True if the spinner must be hidden when this request ends. False if the next command or the login still needs the spinner.
    bool hidesSpinner = true;
    OneTimeCallback onDone{{}};
    // True: sends a newly created save without any progress instead of the stored save.
    bool sendsNewSave = false;
    // Asks for the guest's data before the upload overwrites this data. Null if the game is not waiting for this data.
    std::shared_ptr<Command> guestDataCommand;
    KnownServerData sentSave;
};

namespace {

using Networking = MobileNetworkingManager;

constexpr std::size_t maxLoggedLength = 3000;
constexpr int mapUpdateDelay = 30; // frames of 1/30 s
// Name of a member of the guest's save. This member contains the id of the account that may take over the guest's progress. The
// game removes the member as soon as the save server or the game has decided whether this account gets the progress.
constexpr const char* guestProgressReceiverKey = "open_offer";

// Returns the id that `guestProgressReceiverKey` contains if the current account may get the guest's progress.
std::string currentAccountId() { return PellSocApi::network() + "/" + PellSocApi::network_user_id(); }

std::weak_ptr<const void> queuedGuestUpload; // valid while an upload of the guest's save is in the queue
bool hasGuestSentCommand = false;            // true if the guest has sent a command since the last upload

bool isValidAmount(const rt::Value& value) { return value.number() >= 1 && value.number() <= SaveRecord::MAX_GOLD; }

// When a guest logs in, the account gets everything by which the guest's save differs from the save that this function returns.
// This is the save of a new player. But it already contains the guest's values of those members that the account must not get.
rt::Value saveToCompareGuestWith(const rt::Value& guestUser) {
    rt::Value save = Connection::createNewSave(), user = save["user"];
    // The account must not get the guest's lives. But `max_life` stays at 5, the number of a new player. If the guest has more
    // lives, because of the amulet of life, the account gets the additional lives.
    for (const std::string_view member : {"life", "life_time"}) user.set(member, guestUser[member]);
    // The guest has received free boosters for some levels, and the account must get these boosters too. With a lower level,
    // `addLocalChangesTo` would leave out the boosters for levels that the account has also reached.
    user.set("level", guestUser["level"]);
    // If the guest has spent some of a new player's gold, the account must not lose gold.
    user.set("coins", std::min(user["coins"].integer(), guestUser["coins"].integer()));
    return save;
}

void switchToGuestSave() {
    Connection::clearUserData(PellSocApi::NO);
    if (Connection::IS_QUESTS_ENABLE) Connection::questsSynchronize();
    // If the game was closed before it could report a level win, `applyUnconfirmedChanges` applies this win now. The win can add
    // progress to the quests, so the quests must already be loaded.
    Connection::applyUnconfirmedChanges();
}

// -- conflicts between the save on this device and the save server's copy, which another device has uploaded

void keepDeviceSave() {
    Log::i("onSendComplete:: onDevice1Callback() loc->server");
    constexpr bool force = true;
    Connection::sendSaveToMobServer(force, {}, Connection::MOBILE_METHOD_SAVE, {}, PellSocApi::NO);
}

// Replaces the guest's save on this device.
void takeServerSave(rt::Value serverSave) {
    Log::i("onSendComplete:: onDevice2Callback() server->loc");
    const Connection::SaveTransaction together;
    const rt::Value deviceSave = Connection::load(PellSocApi::NO);
    // Keep `gs_uid`, the id of the guest to whom this save belongs. With a different id, the next upload would treat the save as
    // another guest's save.
    serverSave.set("gs_uid", deviceSave["gs_uid"]);
    // Keep the id of the account that may still get the guest's progress.
    serverSave.set(guestProgressReceiverKey, deviceSave[std::string_view(guestProgressReceiverKey)]);
    // Keep the id of the account to which the guest has logged in. Without this id, the next account would get the guest's
    // progress too.
    if (deviceSave["user"]["uid"].exists()) serverSave["user"].set("uid", deviceSave["user"]["uid"]);
    Connection::replaceSave(serverSave, PellSocApi::NO);
    const bool isGuestPlaying = PellSocApi::isNO(); // false if the player has logged in since the dialog opened
    if (!isGuestPlaying) return;
    switchToGuestSave();
    if (!Map::hasInited) return;
    TimeoutUtil::callAfterFrames(rt::permanentOwner(), mapUpdateDelay, [] {
        Display::dispEvent(GuiEvent::UPDATE_MAP, rt::Value::record({{"updateMap", true}}));
        Display::dispEvent(GuiEvent::UI_UPDATE_USER);
    });
}

// Returns true if the server has kept the save of another device instead of the uploaded save.
bool isSaveConflict(const rt::Value& answer) { return answer["rewrite"].integer() == 1; }

// Lets a guest choose between the save on this device and `answer["save"]`, which another device has uploaded.
void offerSaveChoice(const rt::Value& answer) {
    Log::w("onSendComplete:: !!!rewrite!!!");
    const rt::Value serverSave =
        answer["save"].isText() ? rt::json::parse(answer["save"].text()).value_or(rt::Value()) : answer["save"];
    if (!SaveRecord::isComplete(serverSave)) return Log::w("onSendComplete:: the server's copy of the save is invalid");
    const std::string network = serverSave["user"]["sn"].text();
    const bool isSaveOfAccount = !network.empty() && network != PellSocApi::NO;
    if (isSaveOfAccount) { // the guest must not continue with an account's progress
        Log::w("onSendComplete:: Save is from SOC!!! It's bad... u_u  r.save.user.sn=" + network);
        return keepDeviceSave();
    }
    SyncDialog::onDevice1Callback = keepDeviceSave;
    SyncDialog::onDevice2Callback = [serverSave] { takeServerSave(serverSave); };
    SyncDialog::rewriteFromServer = rt::Value::record({{"save", serverSave}, {"device_is_tablet", answer["device_is_tablet"]}});
    // During a level, the dialog must wait. The game opens it as soon as the player returns to the map.
    const bool mustWaitForMap = Networking::isPlaying() || Connection::passingToMapScreen;
    if (!mustWaitForMap) SyncDialog::checkRewriteFromServer();
}

// -- answers about refunds, sales and gold packs

void onSendCompleteMoneyBack(const rt::Value& answer) {
    if (!isValidAmount(answer["money_back"])) return Log::i("no money refunded");
    Connection::refundMoneyAmount = answer["money_back"].integer();
    Log::i("moneyAmount", Connection::refundMoneyAmount);
    rt::runGuarded("notice of a refund", [] { ReturnGoldPopup::getInstance().show(); });
    Connection::onUseBtnCallback();
}

void onSendCompleteGetStock(const rt::Value& answer) {
    // The server sends an empty list instead of an empty record.
    if (const rt::Value coins = answer["coins"]; coins.isRecord() || coins.isList())
        BuySeedsPopupMobile::setSales(coins, answer["coins_time"]);
    if (answer["booster"].isList()) ShopDialogMobile::setSales(answer["booster"]);
    if (answer["settings"].exists()) MinerManager::setEnabled(answer["settings"]["miner"].integer() == 1);
    if (auto* const panel = dynamic_cast<MainPanelMobile*>(MainPanel::instance)) panel->updateActionLabels();
    StartDialogManagerMobile::startMainMenuWindows();
    ActionDialogMobile::openIfSalesExist();
}

// Removes packs with an invalid amount of gold, because they could not be credited after the payment.
void onSendCompleteGetLocPacks(rt::Value answer) {
    if (!answer.isList()) return;
    std::erase_if(answer.items(), [](const rt::Value& pack) { return !isValidAmount(pack["count"]); });
    SeedPacksList::updateList(answer);
}

} // namespace

// -- the request

// `social`: code of a social network, which is sent to the server; empty: none. `saveName`: code of the social network whose save
// is sent; empty: the current one.
void Connection::sendSaveToMobServer(bool force, const std::string& social, const std::string& method, OwnedCallback<> callback,
                                     const std::string& saveName) {
    const bool isPartOfLogin = method == MOBILE_METHOD_CHECK_UPGRADE; // the next step of the login still needs the spinner
    Upload::send({.method = method,
                  .saveNetwork = saveName.empty() ? PellSocApi::network() : saveName,
                  .socialParameter = social,
                  .force = force,
                  .hidesSpinner = !isPartOfLogin,
                  .onDone = OneTimeCallback(callback)});
}

void Connection::Upload::send(Upload upload) {
    Log::i("[Connection] sendSaveToMobServer ::", upload.method, "force", upload.force);
    // `offerGuestProgress` stores which account may take over the guest's progress. Call this function even if there is no save
    // server: the game itself then decides whether the account gets the progress, see `mergeGuestProgress`.
    if (upload.isUpgradeCheck()) upload.offerGuestProgress();
    const bool hasSaveServer = !MOBILE_BACKEND.empty();
    if (!hasSaveServer) return upload.onDone();
    // A temporary save must never be uploaded, because it would replace the player's real progress.
    if (upload.method == MOBILE_METHOD_SAVE && TemporarySave::isTemporary(load(upload.saveNetwork))) return upload.onDone();
    // Make sure that the save belongs to the player who is signed in to the device's game services. The requests for refunds and
    // sales leave the save as it is.
    const bool mustCheckOwner = upload.method != MOBILE_METHOD_MONEY_BACK && upload.method != GET_STOCK;
    if (mustCheckOwner) upload.bindToGameService();

    const auto request = std::make_shared<Upload>(std::move(upload));
    if (request->isGuestUpload()) {
        queuedGuestUpload = request;
        hasGuestSentCommand = false; // counts from now on: a later command makes this upload outdated
    }
    // The login waits for the end of the upgrade check, even if the queue is cancelled.
    const auto onCancel =
        request->isUpgradeCheck() ? ServerLoader::OnCancel::CallErrorHandler : ServerLoader::OnCancel::RemoveSilently;
    ServerLoader::getInstance().enqueue(
        MOBILE_BACKEND, [request] { return request->buildRequest(); },
        [request](const std::string& text, int status) { request->handleAnswer(text, status); },
        [request] { request->onSendMobRequestError(); }, onCancel);
}

rt::HttpRequest Connection::Upload::buildRequest() {
    if (isGuestUpload()) {
        // If the answer to a guest's command was lost, the server may have changed its copy of the save. The guest's save then
        // contains the member `known_to_server`. The upload would delete the server's changes, so first get them with the command
        // "up".
        const bool wasAnswerLost = PellSocApi::isNO() && KnownServerData::readFrom(load(saveNetwork));
        if (wasAnswerLost) {
            guestDataCommand = std::make_shared<GuestCommand>(COMMAND_UP);
            return guestDataCommand->buildRequest(); // after the answer, `handleAnswer` starts the upload itself
        }
        // The upload replaces the guest's save on the server. So delete what the game has stored about the server's old save.
        KnownServerData::removeFrom(load(saveNetwork));
    }
    const rt::Value save = sendsNewSave ? createNewSave() : load(saveNetwork).copy();
    // The save may also contain a copy of the server's last known data. The server does not need this copy.
    KnownServerData::removeFrom(save);
    sentSave = KnownServerData(save);
    return ServerLoader::createRequest(MOBILE_BACKEND, formFields(save));
}

void Connection::Upload::handleAnswer(const std::string& text, int status) {
    if (!guestDataCommand) return applyAnswer(text, status);

    // Before the upload, the game has asked for the guest's data on the server. If the answer contains this data, the command
    // adds it to the save, and removes the member `known_to_server` from the save.
    std::exchange(guestDataCommand, {})->handleAnswer(text, status);
    const rt::Value save = load(saveNetwork);
    const bool isGuestDataMissing = bool(KnownServerData::readFrom(save));
    if (isGuestDataMissing) {
        // Do not upload the save yet. But after several such answers in a row, upload the save anyway.
        const int missingAnswers = Command::countAnswerWithoutPlayerData();
        if (missingAnswers < Command::maxAnswersWithoutPlayerData)
            throw std::runtime_error("the response does not contain the guest's data");
    }
    KnownServerData::removeFrom(save);
    ServerLoader::getInstance().repeatRequest(); // calls `buildRequest` again, which now uploads the save
}

// Assigns the save to the account with which the player has signed in to the device's game services. If the guest's save already
// belongs to a different account, opens the save of the signed-in account instead.
void Connection::Upload::bindToGameService() const {
    const std::string signedInAccount = Networking::gameService ? Networking::gameService->playerId : "";
    const std::string owner = load(saveNetwork)["gs_uid"].text();
    if (signedInAccount.empty() || signedInAccount == owner) return;
    const bool isGuestSave = saveNetwork == PellSocApi::NO;
    const bool mustSwitchGuest = isGuestSave && !owner.empty();
    // During a level, do not switch to another guest, because the level belongs to the current guest.
    if (mustSwitchGuest && Networking::isPlaying()) return;
    if (mustSwitchGuest)
        Log::w("GS new gsuid! old:" + owner, "new:" + signedInAccount);
    else
        Log::i("GS pryvyazka:", signedInAccount); // the save is bound to this account
    if (!isGuestSave) {
        Connection::save(rt::Value::record({{"gs_uid", signedInAccount}}), saveNetwork);
        return;
    }
    openOrClaimSaveOf(signedInAccount, saveNetwork);
    const bool isGuestPlaying = PellSocApi::isNO(); // false: the player is logged in, so the game does not show the guest's save
    if (mustSwitchGuest && isGuestPlaying) {
        switchToGuestSave();
        getStock(); // loads the special offers for the new guest
    }
}

void Connection::bindGuestToGameService() { Upload{.saveNetwork = PellSocApi::NO}.bindToGameService(); }

// Only the first account to which the guest logs in can get the guest's progress. For all later accounts, a new save without
// progress is sent.
void Connection::Upload::offerGuestProgress() {
    bindToGameService();
    rt::Value guest = load(saveNetwork), user = guest["user"];
    // `uid` is the id of the account to which the guest has logged in last.
    const bool hasNeverLoggedIn = user["uid"].text().empty();
    if (hasNeverLoggedIn) {
        // If the player is still logged in from an earlier run of the game, and the account's progress was already loaded, do not
        // send the guest's progress. It could replace the account's progress on the save server. The progress can still be
        // offered when the guest logs in.
        const bool isOldLogin = !Networking::hasSwitchedNetwork && !TemporarySave::isTemporary(load());
        if (isOldLogin) {
            sendsNewSave = true;
            return;
        }
    }
    sendsNewSave = !hasNeverLoggedIn;

    if (const std::string account = PellSocApi::network_user_id(); !account.empty()) {
        if (hasNeverLoggedIn) {
            guest.set(guestProgressReceiverKey, currentAccountId());
            // If the guest's payment for gold is still being checked, the account gets this gold.
            OrderBook::reassignOrders({saveNetwork, saveOwnerId(saveNetwork)}, {PellSocApi::network(), account});
        }
        user.set("uid", account);
    }
    Connection::save(guest, saveNetwork);
}

// This function is called before each command. So it does not use `load`, which would write the guest's save to disk each
// time.
bool Connection::isGuestProgressOffered() {
    return SharedManager::getStoreData(std::string("as/") + PellSocApi::NO)[std::string_view(guestProgressReceiverKey)].text() ==
           currentAccountId();
}

bool Connection::mergeGuestProgress(rt::Value account, int accountLevel) {
    if (!isGuestProgressOffered()) return false;
    rt::Value guest = load(PellSocApi::NO);
    const int guestLevel = guest["user"]["level"].integer();
    guest.remove(guestProgressReceiverKey); // the game now decides, so the guest's progress is no longer offered
    if (guestLevel <= accountLevel) return false;
    // If the answer lacks some of the account's data, use the data from the account's save on this device.
    for (const std::string_view list : {"user_boosters", "levels"})
        if (!account.has(list)) account.set(list, load()[list].copy());
    rt::Value accountUser = account["user"];
    if (!accountUser.has("max_life")) accountUser.set("max_life", load()["user"]["max_life"]);

    // `addLocalChangesTo` compares two saves, and adds the difference to a third one. Here, it compares the guest's save with the
    // save of a new player, and adds what the guest has won to the account.
    const KnownServerData newPlayer(saveToCompareGuestWith(guest["user"]));
    newPlayer.addLocalChangesTo(account, guest);
    accountUser = account["user"];
    accountUser.set("level", std::max(accountUser["level"].integer(), guestLevel));
    mergeGuestQuests(account);
    return true;
}

ServerLoader::FormFields Connection::Upload::formFields(const rt::Value& save) const {
    rt::Value form = rt::Value::record({{"method", method},
                                        {"command", method},
                                        {"save", rt::json::write(save)},
                                        {"mob_version", VersionGame::getVersion()},
                                        {"isint", 1},
                                        {"user_id", getUserID()}});
    if (!socialParameter.empty()) form.set("social", socialParameter);
    if (force) form.set("rewrite", 1);
    // The id of the player at the device's game services. The server expects different names for this id.
    form.set(isUpgradeCheck() ? "from_gs" : "gs_uid", load(saveNetwork)["gs_uid"].text());
    form.set("device_is_tablet", Networking::device_is_tablet);
    form.set("device_name", Networking::device_name);
    setIDs(form);
    form.set("mob_platform", "android");
    // The server expects a hash that is computed without a secret key.
    form.set("sig", rt::md5(method + form["save"].text() + form["udid"].text("undefined")));
    // Only the requests about the player's progress ("check_upgrade" and "save") contain the id of the account.
    const bool needsAccountId = isUpgradeCheck() || method == MOBILE_METHOD_SAVE;
    if (needsAccountId && !PellSocApi::isNO()) form.set("third_party_id", PellSocApi::KT_network_user_id());

    ServerLoader::FormFields fields;
    for (const auto& [name, value] : form.members()) fields.emplace_back(name, value.text());
    return fields;
}

// -- the answer

// What the answer contains depends on `method`, see the comment of this struct.
void Connection::Upload::applyAnswer(const std::string& text, int status) const {
    Log::i("[Connection] save server ::", method, text.substr(0, maxLoggedLength));
    const std::optional<rt::Value> parsed = rt::json::parse(text);
    if (!parsed) Log::w("[Connection] save server :: parse error");
    const rt::Value answer = ServerLoader::checkedAnswer(parsed.value_or(rt::Value()), status);
    const bool isAccepted = answer.isRecord() && !answer["error"].exists() && SaveRecord::removeInvalidMembers(answer.copy());
    if (isGuestUpload()) {
        const bool keepsOtherSave = isSaveConflict(answer);
        guestSaveOnServer() = isAccepted && !keepsOtherSave ? sentSave : KnownServerData();
    }
    // The server has decided whether the account gets the guest's progress. So the game must not decide this too.
    const bool hasServerDecided = isUpgradeCheck() && isAccepted && !sendsNewSave;
    if (hasServerDecided && isGuestProgressOffered()) {
        load(saveNetwork).remove(guestProgressReceiverKey);
        SaveTransaction::write();
    }

    if (method == GET_LOC_PACKS) return onSendCompleteGetLocPacks(answer);
    if (force) return; // nobody waits for this answer
    if (checkUrgentDialog(answer)) return;
    if (method == MOBILE_METHOD_MONEY_BACK) return onSendCompleteMoneyBack(answer);
    if (method == GET_STOCK) return onSendCompleteGetStock(answer);
    onSendComplete(answer);
}

void Connection::Upload::onSendComplete(const rt::Value& answer) const {
    onDone();
    const bool isDialogOpen = SyncDialog::isSync;
    if (isSaveConflict(answer) && !isDialogOpen && PellSocApi::isNO()) offerSaveChoice(answer);
    Log::i("Try SendAdLinkData 1");
    sendAdLinkData();
    if (hidesSpinner) LevelLoadingPanel::getInstance().hideWithoutCook();
}

void Connection::Upload::onSendMobRequestError() const {
    Log::w("[Connection] onSendMobRequestError!");
    if (isGuestUpload()) guestSaveOnServer() = {};
    if (hidesSpinner) LevelLoadingPanel::getInstance().hideWithoutCook(LevelLoadingPanel::discardSuperImmortal);
    onDone();
}

// -- the server's copy of the guest's save

KnownServerData& Connection::guestSaveOnServer() {
    static KnownServerData copy;
    return copy;
}

void Connection::uploadGuestSave(const std::string& network) {
    if (network == PellSocApi::NO && PellSocApi::isNO()) sendSaveToMobServer();
}

// After each command of a guest, the guest's save on the server may differ from the save on this device. So the game uploads the
// save again before the next command.
void Connection::uploadGuestSaveIfOutdated() {
    const bool isUploadQueued = !queuedGuestUpload.expired();
    const bool mustUpload = hasGuestSentCommand || (!isUploadQueued && !guestSaveOnServer().matches(load()));
    if (mustUpload) Upload::send({.method = MOBILE_METHOD_SAVE, .saveNetwork = PellSocApi::NO, .hidesSpinner = false});
    hasGuestSentCommand = true;
}

void Connection::getStock() {
    Log::i("MobileNetworkingManager getStock::");
    constexpr bool force = false;
    for (const char* const method : {GET_STOCK, GET_LOC_PACKS}) sendSaveToMobServer(force, {}, method);
}

void Connection::onUseBtnCallback() { changeGold(PellSocApi::network(), std::exchange(refundMoneyAmount, 0)); }

int Connection::countBoosters(const rt::Value& list) {
    int count = 0;
    for (const rt::Value& entry : list.items()) count += entry["count"].integer();
    return count;
}

// Must be called after the player's data was loaded from the current save, because the player's level decides which quests start
// and end.
void Connection::questsSynchronize() { questStorage().syncWithCurrentSave(); }

} // namespace hollyfen
